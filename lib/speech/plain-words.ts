/** Short forms as they are written out, so that whoever reads on meets one form alone. */
const SHORT_FORMS: ReadonlyArray<[short: RegExp, long: string]> = [
  // Some engines write no apostrophes.
  [
    /\b(?:(?:he|she|who|that|there|what|where|how|let)(?=s\b)|(?:ca|wo|do|does|did|is|are|was|would|could|should|has|have|had)n(?=t\b)|(?:they|you)(?=re\b)|(?:i|they|you|we)(?=ve\b))/gi,
    "$&'",
  ],
  [/\b(?:can't|cannot)\b/gi, 'can not'],
  [/\bwon't\b/gi, 'will not'],
  [/(?<=^|[.,!?] )were(?= \w+ing\b)/gi, 'we are'],
  [/n't\b/gi, ' not'],
  [/\blet's\b/gi, 'let us'],
  [/'s(?= been\b)/gi, ' has'],
  [/\b(it|that|there|here|what|where|who|how|when|he|she|someone|somebody|nobody|everyone|everybody|everything)'s\b/gi, '$1 is'],
  // "My wife's not breathing", and not "my wife's car".
  [/'s(?= (?!(?:building|clothing|evening|meeting|morning|painting|parking|wedding)\b)\w{2,}ing\b)/gi, ' is'],
  [/\bi'?m\b/gi, 'I am'],
  [/'re\b/gi, ' are'],
  [/'ve\b/gi, ' have'],
  [/'ll\b/gi, ' will'],
  [/'d\b/gi, ' would'],
  [/(?<=\b(?:can|could|would|will|do|if|are) )u\b/gi, 'you'],
  [/\bgonna\b/gi, 'going to'],
  [/\bwanna\b/gi, 'want to'],
  [/\bgotta\b/gi, 'got to'],
  [/\blemme\b/gi, 'let me'],
  [/\bgimme\b/gi, 'give me'],
  [/\b(?:nine[ -]one[ -]one|9[ -]1[ -]1)\b/gi, '911'],
  [/\bnine[ -]nine[ -]nine\b|\btriple nine\b/gi, '999'],
  [/\bone[ -]one[ -]two\b/gi, '112'],
  [/\bhit and run\b/gi, 'hit-and-run'],
  [/\bs[. ]*o[. ]*s\b\.?/gi, 'sos'],
];

/** What was said, with one form of each word. Apostrophes come in two shapes, and with a space behind them. */
export function plainWords(said: string): string {
  const text = said.replaceAll('’', "'").replace(/["“”()]/g, ' ').replace(/' ?(?=(?:s|d|m|t|ll|re|ve)\b)/gi, "'");
  return SHORT_FORMS.reduce((words, [short, long]) => words.replace(short, long), text).replace(/\s+/g, ' ').trim();
}
