import { expect, test } from 'vitest';
import { explainCompound } from './german_compounds.ts';

const entries: Readonly<Record<string, string>> = {
  Abend: 'n. m. 晚上',
  Angriff: 'n. m. 进攻',
  Arbeit: 'n. f. 工作',
  artig: 'adj. 乖的',
  '-artig': 'adj. 像……一样的',
  Bahnhof: 'n. m. 车站',
  Berg: 'n. m. 山',
  '-chen': 'n. n. 小',
  Eingang: 'n. m. 入口',
  Fass: 'n. n. 桶',
  fassen: 'v. 抓住',
  '-bar': 'adj. 可以……的',
  Haupt: 'n. n. 头',
  'haupt-': 'pref. 主要的',
  Haus: 'n. n. 房子',
  Hausabend: 'n. m. 家庭聚会',
  Rat: 'n. m. 建议',
  her: 'adv. 过来',
  'her-': 'adv. 过来',
  herum: 'adv. 到处',
  Hut: 'n. m. 帽子',
  Klo: 'n. n. 厕所',
  Krone: 'n. f. 王冠',
  Marmor: 'n. m. 大理石',
  Griff: 'n. m. 把手',
  Orkan: 'n. m. 飓风',
  Ork: 'n. m. 兽人',
  Port: 'n. m. 避风港',
  Rathaus: 'n. n. 市政厅',
  Rose: 'n. f. 玫瑰',
  Schule: 'n. f. 学校',
  schwarz: 'adj. 黑色的',
  Seide: 'n. f. 丝绸',
  seiden: 'adj. 丝绸的',
  Sport: 'n. m. 体育',
  springen: 'v. 跳；裂开；（nach etw. ~）扑向；跃；涌出',
  Tilde: 'n. f. 波浪号',
  umspringen: 'v. 对待',
  '-ung': 'n. f. 行为',
  Volk: 'n. n. 民族',
  Weg: 'n. m. 路',
};

const forms: Readonly<Record<string, string>> = {
  Abende: 'Abend',
  Angriffe: 'Angriff',
  '-ungen': '-ung',
  gefassten: 'fassen',
  gesprungen: 'springen',
  Rosen: 'Rose',
  seidenen: 'seiden',
  Volks: 'Volk',
  Wege: 'Weg',
};

function explain(word: string) {
  return explainCompound(word, (text) => {
    const base = forms[text] ?? text;
    return entries[base] ? { word: base, lines: entries[base].split('\n') } : undefined;
  });
}

test.each([
  ['Rathauseingang', 'n. m. Rathaus 市政厅 + Eingang 入口'],
  ['Rathausabend', 'n. m. Rathaus 市政厅 + Abend 晚上'],
  ['Hauptbahnhof', 'n. m. haupt- 主要的 + Bahnhof 车站'],
  ['Arbeitsabende', 'n. m. Arbeit 工作 + Abend 晚上'],
  ['Schulwege', 'n. m. Schule 学校 + Weg 路'],
  ['Volkssport', 'n. m. Volk 民族 + Sport 体育'],
  ['Marmorhauseingang', 'n. m. Marmor 大理石 + Haus 房子 + Eingang 入口'],
  ['Hütchen', 'n. n. Hut 帽子 + -chen 小'],
  ['Röschens', 'n. n. Rose 玫瑰 + -chen 小'],
  ['schwarzseidenen', 'adj. schwarz 黑色的 + seiden 丝绸的'],
  ['rosenartig', 'adj. Rose 玫瑰 + -artig 像……一样的'],
  ['fassbar', 'adj. fassen 抓住 + -bar 可以……的'],
  ['Fassungen', 'n. f. fassen 抓住 + -ung 行为'],
  ['herumgesprungen', 'v. herum 到处 + springen 跳；裂开；跃'],
  ['herzuspringen', 'v. her- 过来 + springen 跳；裂开；跃'],
  ['Herumspringens', 'n. n. herum 到处 + springen 跳；裂开；跃'],
  ['Orkangriffe', 'n. m. Ork 兽人 + Angriff 进攻'],
  ['Kronberg', undefined],
  ['Klotilde', undefined],
])('%s is told by its parts', (word, translation) => {
  expect(explain(word)?.translation).toBe(translation);
});

test.each([
  ['Arbeitsabende', 'Arbeitsabend'],
  ['herumgesprungen', 'herumspringen'],
  ['schwarzseidenen', 'schwarzseiden'],
  ['Röschens', 'Röschen'],
  ['Fassungen', 'Fassung'],
  ['schwarzgefassten', 'schwarzgefasst'],
])('the entry for %s is %s', (word, entry) => {
  expect(explain(word)?.word).toBe(entry);
});
