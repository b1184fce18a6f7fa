// What a translation says, sense by sense.

/** The senses of a line; what stands in brackets belongs to one of them. */
export const sensesIn = (line) => line.split(/；(?![^（]*）)/);

/** Whether the dictionary itself warns of a word, as in "屁股（粗俗）" or "（旧，冒犯）". */
export const isCoarse = (translation = '') =>
  /（[^（）]*(粗俗|骂人|脏话|冒犯|侮辱|歧视语|蔑称|禁忌|贬)[^（）]*）/.test(translation);

/** What is left of a translation without coarse words and slang; maybe nothing. */
export const decentSenses = (translation) =>
  translation
    .split('\n')
    .flatMap((line) => {
      const [, label, text] = /^((?:[a-z]+\. (?:& )?)*)(.*)$/.exec(line);
      const decent = sensesIn(text).filter((sense) => !isCoarse(sense) && !/（[^（]*俚/.test(sense));
      return decent.length > 0 ? label + decent.join('；') : [];
    })
    .join('\n');
