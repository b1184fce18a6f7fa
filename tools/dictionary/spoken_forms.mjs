// Words as people say them in novels: "there'd", "what'll", "goin'".
import { frequency } from './sources.mjs';

const hosts = {
  it: '它',
  that: '那',
  this: '这',
  there: '那里',
  what: '什么',
  who: '谁',
  where: '哪里',
  when: '什么时候',
  why: '为什么',
  how: '怎样',
  which: '哪一个',
  somebody: '某人',
  someone: '某人',
  nobody: '没有人',
  everybody: '每个人',
  everyone: '每个人',
  anybody: '任何人',
  anyone: '任何人',
  something: '某事',
  nothing: '没有什么',
  everything: '一切',
};

const endings = { d: ['would', 'had'], ll: ['will'], ve: ['have'], s: ['is', 'has'], re: ['are'] };
const meanings = { would: '会', had: '已经', will: '将会', have: '已经', is: '是', has: '已经', are: '是' };
const asksWithDid = new Set(['what', 'who', 'where', 'when', 'why', 'how']);
const takesPlural = new Set(['there', ...asksWithDid]);

/** [word, translation] */
export function* contractions() {
  for (const [host, meaning] of Object.entries(hosts)) {
    for (const [ending, verbs] of Object.entries(endings)) {
      if (ending.endsWith('e') && !takesPlural.has(host)) continue;
      const whole = [...(ending === 'd' && asksWithDid.has(host) ? ['did'] : []), ...verbs].map(
        (verb) => `${host} ${verb}`,
      );
      const said = new Set(
        verbs.map((verb) => (host === 'there' ? meanings[verb].replace('是', '') + '有' : meaning + meanings[verb])),
      );
      const owner = ending === 's' && /(one|body)$/.test(host) ? `pron. ${meaning}的\n` : '';
      yield [`${host}'${ending}`, `${owner}${[...said].join('；')}（= ${whole.join(' 或 ')}）`];
    }
  }
}

/** Said all the time, though seldom in the texts that the open data has counted. */
const homely = new Set(
  `according bitching bleeding blooming ceiling cunning cussing darling during farthing flaming herring lodging pudding
  reckoning shilling sparkling stinking stocking wedding`.split(/\s+/),
);

/** "goin" for "going". Undefined where nobody would say it. */
export function withoutLastG(word, lemma = word) {
  if (!/^[a-z]{2,}ing$/.test(word)) return undefined;
  const isSaid = Math.max(frequency(word), frequency(lemma)) >= 5 || word.endsWith('thing') || homely.has(word);
  return isSaid ? word.slice(0, -1) : undefined;
}
