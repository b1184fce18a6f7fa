export interface Credit {
  readonly name: string;
  readonly description: readonly [chinese: string, english: string];
  readonly license: string;
  readonly address: string;
  /** Its name among the `licenseTexts`. What the service delivers, the dictionary packs, has none there. */
  readonly text?: string;
}

export const credits: readonly Credit[] = [
  {
    name: 'CC-CEDICT',
    description: [
      '本地英汉词典的部分释义，经过改编',
      'Some definitions of the offline English–Chinese dictionary, adapted',
    ],
    license: 'CC BY-SA 4.0',
    address: 'https://cc-cedict.org',
    text: 'dictionary',
  },
  {
    name: 'WordNet',
    description: ['英语词汇的常用程度与词形关系', 'Which English words are common, alike, or forms of another'],
    license: 'WordNet License',
    address: 'https://wordnet.princeton.edu',
    text: 'dictionary',
  },
  {
    name: 'CMU Pronouncing Dictionary',
    description: ['英语单词的音标', 'Pronunciation of English words'],
    license: 'BSD 2-Clause',
    address: 'http://www.speech.cs.cmu.edu/cgi-bin/cmudict',
    text: 'dictionary',
  },
  {
    name: 'jieba',
    description: ['中文词语的常用程度', 'Which Chinese words are common'],
    license: 'MIT License',
    address: 'https://github.com/napi-rs/node-rs',
    text: 'dictionary',
  },
  {
    name: 'Wiktionary',
    description: [
      '西 / 法 / 德语词包的释义与词形，由 kaikki.org 从维基词典提取',
      'Definitions and inflections of the Spanish, French and German packs, extracted from Wiktionary by kaikki.org',
    ],
    license: 'CC BY-SA 4.0',
    address: 'https://www.wiktionary.org',
  },
  {
    name: 'Tatoeba',
    description: [
      '本地例句（英/西/法/德与中文句对），来自 Tatoeba Project 及其贡献者',
      'Offline example sentences paired with Chinese, from the Tatoeba Project and its contributors',
    ],
    license: 'CC BY 2.0 FR',
    address: 'https://tatoeba.org',
  },
  {
    name: 'Lefff',
    description: [
      '法语词包的词形（Benoît Sagot、Lionel Clément），有删减',
      'Word forms of the French pack (Benoît Sagot, Lionel Clément), abridged',
    ],
    license: 'LGPL-LR',
    address: 'http://www.labri.fr/perso/clement/lefff',
  },
  {
    name: 'german-pos-dict',
    description: ['德语词包的词形（LanguageTool），有增删', 'Word forms of the German pack (LanguageTool), adapted'],
    license: 'CC BY-SA 4.0',
    address: 'https://github.com/languagetool-org/german-pos-dict',
  },
  {
    name: 'spanish-verbs',
    description: ['西班牙语词包的部分动词变位', 'Some verb forms of the Spanish pack'],
    license: 'Apache License 2.0',
    address: 'https://github.com/RosaeNLG/rosaenlg',
  },
  {
    name: 'Noto, Charis SIL, Source Serif, Frank Ruhl Libre',
    description: ['书页的字体', 'Typefaces of the book pages'],
    license: 'SIL Open Font License 1.1',
    address: 'https://openfontlicense.org',
    text: 'fonts',
  },
  {
    name: 'DejaVu',
    description: ['等宽字体与符号', 'Monospaced letters and symbols'],
    license: 'DejaVu Fonts License',
    address: 'https://dejavu-fonts.github.io',
    text: 'fonts',
  },
  {
    name: 'CanvasKit',
    description: ['书页的排版与绘制：Skia', 'Lays out and draws the pages: Skia'],
    license: 'BSD 3-Clause',
    address: 'https://skia.org',
    text: 'canvaskit-wasm',
  },
  {
    name: 'FreeType, HarfBuzz, ICU',
    description: ['CanvasKit 内含的字体、文字与图片库', 'The font, text and picture libraries inside CanvasKit'],
    license: 'FTL, MIT, BSD, zlib',
    address: 'https://freetype.org',
    text: 'canvasKitParts',
  },
  {
    name: 'SQLite',
    description: ['离线词典的数据库', 'Database of the offline dictionaries'],
    license: 'Apache License 2.0',
    address: 'https://sqlite.org/wasm',
    text: '@sqlite.org/sqlite-wasm',
  },
  {
    name: 'React',
    description: ['应用的界面', "The app's screens"],
    license: 'MIT License',
    address: 'https://react.dev',
    text: 'react',
  },
  {
    name: 'css-tree',
    description: ['解析书籍的样式表', 'Reads the style sheets of books'],
    license: 'MIT License',
    address: 'https://github.com/csstree/csstree',
    text: 'css-tree',
  },
  {
    name: 'mdn-data',
    description: ['css-tree 所用的样式数据', 'Style data for css-tree'],
    license: 'CC0 1.0',
    address: 'https://github.com/mdn/data',
    text: 'mdn-data',
  },
  {
    name: 'source-map-js',
    description: ['css-tree 的组成部分', 'A part of css-tree'],
    license: 'BSD 3-Clause',
    address: 'https://github.com/7rulnik/source-map-js',
    text: 'source-map-js',
  },
  {
    name: 'css-what',
    description: ['解析样式选择器', 'Reads style selectors'],
    license: 'BSD 2-Clause',
    address: 'https://github.com/fb55/css-what',
    text: 'css-what',
  },
  {
    name: 'parse5',
    description: ['解析 HTML', 'Reads HTML'],
    license: 'MIT License',
    address: 'https://github.com/inikulin/parse5',
    text: 'parse5',
  },
  {
    name: 'entities',
    description: ['解析字符引用', 'Reads character references'],
    license: 'BSD 2-Clause',
    address: 'https://github.com/fb55/entities',
    text: 'entities',
  },
  {
    name: 'saxes',
    description: ['解析 XML', 'Reads XML'],
    license: 'ISC License',
    address: 'https://github.com/lddubeau/saxes',
    text: 'saxes',
  },
  {
    name: 'xmlchars',
    description: ['saxes 所用的字符表', 'Character tables for saxes'],
    license: 'MIT License',
    address: 'https://github.com/lddubeau/xmlchars',
    text: 'xmlchars',
  },
  {
    name: 'fflate',
    description: ['书籍文件的压缩与解压', 'Packs and unpacks book files'],
    license: 'MIT License',
    address: 'https://github.com/101arrowz/fflate',
    text: 'fflate',
  },
  {
    name: 'idb',
    description: ['本机存储', 'Storage on the device'],
    license: 'ISC License',
    address: 'https://github.com/jakearchibald/idb',
    text: 'idb',
  },
];
