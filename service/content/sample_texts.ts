/** How the sample catalogue's books begin; enough to open and turn them. */
export const sampleTexts: Readonly<Record<string, readonly string[]>> = {
  101: [
    'Alice was beginning to get very tired of sitting by her sister on the bank, and of having nothing to do.',
    'Once or twice she had peeped into the book her sister was reading, but it had no pictures or conversations in it.',
  ],
  102: ['High above the city, on a tall column, stood the statue of the Happy Prince.'],
  103: [
    'It is a truth universally acknowledged, that a single man in possession of a good fortune, must be in want of ' +
      'a wife.',
  ],
  104: ['The Time Traveller (for so it will be convenient to speak of him) was expounding a recondite matter to us.'],
  105: ['En l’année 1872, la maison portant le numéro 7 de Saville-row était habitée par Phileas Fogg, esq.'],
  106: ['Platero es pequeño, peludo, suave; tan blando por fuera, que se diría todo de algodón, que no lleva huesos.'],
};
