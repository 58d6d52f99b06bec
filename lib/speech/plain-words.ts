/** Short forms as they are written out, so that whoever reads on meets one form alone. */
const SHORT_FORMS: ReadonlyArray<[short: RegExp, long: string]> = [
  [/\b(?:can't|cannot)\b/gi, 'can not'],
  [/\bwon't\b/gi, 'will not'],
  // Some engines and fingers leave out apostrophes.
  [/\bcant\b/gi, 'can not'],
  [/\bwont\b/gi, 'will not'],
  [/\b(he|she|who|that)s\b/gi, "$1's"],
  [/\b(they|you)re\b/gi, '$1 are'],
  [/\b(i|we|they|you)ve\b/gi, '$1 have'],
  [/(?<=^|[.,!?] )were(?= \w+ing\b)/gi, 'we are'],
  [/n't\b/gi, ' not'],
  [/\blet's\b/gi, 'let us'],
  [/\b(there|what|where|how)s\b/gi, '$1 is'],
  [/\b(do|does|did|is|are|was|would|could|should|has|have|had)nt\b/gi, '$1 not'],
  [/'s(?= been\b)/gi, ' has'],
  [/\b(it|that|there|here|what|where|who|how|when|he|she|someone|somebody|nobody|everyone|everybody|everything)'s\b/gi, '$1 is'],
  // "My wife's not breathing", and not "my wife's car".
  [/'s(?= (?!(?:building|clothing|evening|meeting|morning|painting|parking|wedding)\b)\w{2,}ing\b)/gi, ' is'],
  [/\bi'?m\b/gi, 'I am'],
  [/'re\b/gi, ' are'],
  [/'ve\b/gi, ' have'],
  [/'ll\b/gi, ' will'],
  [/'d\b/gi, ' would'],
  [/\bgonna\b/gi, 'going to'],
  [/\bwanna\b/gi, 'want to'],
  [/\bgotta\b/gi, 'got to'],
  [/\blemme\b/gi, 'let me'],
  [/\bgimme\b/gi, 'give me'],
  [/\b(?:nine[ -]one[ -]one|9[ -]1[ -]1)\b/gi, '911'],
  [/\bnine[ -]nine[ -]nine\b/gi, '999'],
  [/\bhit and run\b/gi, 'hit-and-run'],
  [/\bs[. ]*o[. ]*s\b\.?/gi, 'sos'],
];

/** What was said, with one form of each word. Apostrophes come in two shapes, and with a space behind them. */
export function plainWords(said: string): string {
  const text = said.replaceAll('’', "'").replace(/["“”()]/g, ' ').replace(/' ?(?=(?:s|d|m|t|ll|re|ve)\b)/gi, "'");
  return SHORT_FORMS.reduce((words, [short, long]) => words.replace(short, long), text).replace(/\s+/g, ' ').trim();
}
