import { expect, test } from 'vitest';
import { spanishSounds } from './spanish_sounds.ts';

test.each([
  ['calles', 'ˈkaʎes'],
  ['guitarras', 'ɡiˈtaras'],
  ['vergüenzas', 'beɾˈɡwenθas'],
  ['hizo', 'ˈiθo'],
  ['dígamelo', 'ˈdiɡamelo'],
  ['enviaron', 'emˈbjaɾon'],
  ['muchachos', 'muˈtʃatʃos'],
  ['rápidamente', 'rapidaˈmente'],
  ['oyó', 'oˈʝo'],
  ['caían', 'kaˈian'],
  ['bailabais', 'baiˈlabais'],
  ['exámenes', 'ekˈsamenes'],
  ['doctoras', 'dokˈtoɾas'],
  ['fue', 'fwe'],
])('%s is said %s', (word, sounds) => expect(spanishSounds(word)).toBe(sounds));
