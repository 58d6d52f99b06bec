import type { Clause } from './clauses.ts';
import { isOnTheRoad } from './on-the-road.ts';
import { onlyPhrases, type Phrases, phrases, wholePhrases } from './phrases.ts';
import { saysHowNear } from './place-name.ts';
import { type Row, rows, type Signs, signsIn } from './trouble-signs.ts';

/** Nobody says these of anything else, whomever they name: "Bill isn't breathing" */
const DIRE = rows('not breath|respond|conscious|pulse', 'ongoing {dire}');
/** What is named together, in this order, when somebody is in trouble. What else they say changes nothing. */
const TROUBLES = rows(
  '{alarm}',
  'there {disaster}|{stricken}',
  'there dead {person}',
  'armed {person}',
  '{person} armed',
  '{person} drunk drive',
  '{person} not stop {machine}',
  '{sufferer} {stricken}',
  'i|we {accident}',
  '{person} ongoing {accident}',
  'passive {harmed}',
  'not|{hardly} {vital}',
  '{hardly} swallow',
  '{sufferer} cannot {able}',
  '{person} not {moves}',
  'i|we not feel {well}',
  'i|we not okay|ok|safe',
  '{sufferer}|{core}|head feel {unwell}',
  '{sight} {blurred}',
  'vision|sight|eyesight go',
  'not stop {symptom}|{pursues}|follow',
  'not let me|us|him leave|out',
  '{stranger} not let me|us go',
  'not|out|need|forget|lose {medicine}',
  '{medicine} out|empty|gone|low',
  '{sufferer} {swallows} {dose}',
  '{sufferer} swallow something',
  '{body} {broken}',
  '{core} {sore}',
  '{core}|head|neck|side|spine|back|belly|stomach hurt|pain badly',
  'badly pain',
  'pain badly|worse',
  'pain down arm',
  'hurt much|breath',
  'something wrong me|us|{person}|{core}',
  'he|she dead',
  'sugar low|drop|crash',
  'pain|pressure|weight {core}',
  'spike drink',
  'something in drink|throat',
  'stuck|lodge|caught in throat',
  'pulse weak',
  'bang|pound door|window|hood',
  'bomb go',
  '{breaks} {limb}',
  'cannot feel|move|lift {limb}|side',
  'cannot see left|right|out|from eye',
  '{splinter} {inside}',
  '{body}|hurt|pain|sore|kill after|since|from {accident}',
  '{machine}|{building} {ablaze}',
  'it on fire',
  '{machine} {wrecked}',
  '{machine} not {stops}|start',
  '{rider} go|ongoing down',
  'there {rider} down',
  '{machine}|{stranger} wrong way|side',
  '{sufferer}|{machine} lose control',
  '{sufferer} on tracks',
  'i|we flip|roll|total {machine}',
  'i|we flip over',
  'something|battery {ablaze}',
  'smell burn',
  '{part} {fails}',
  '{controls} go',
  '{sufferer} lose {controls}',
  '{part} not {works}',
  'not {controls}',
  '{sufferer}|{machine} {hits} {obstacle}',
  '{harm} {comes}',
  '{harm} up {part}|{body}|window|seat|waist',
  'baby ongoing come',
  '{sufferer} ongoing shake',
  'smell|see {harm}',
  '{sufferer}|{machine} {stuck} {lonely}',
  '{person} {lies} {lonely}|road|street|pavement|sidewalk',
  '{person} {lost}',
  '{person} under {machine}',
  '{sufferer} fall|hang off|from roof|ladder|balcony|ledge|building',
  '{helpless} alone|left in {machine}',
  'lock {helpless} in|inside {machine}',
  'key in|inside {helpless}',
  'cannot find {person}',
  'cannot get {victim}|{part} out|off|open|down',
  '{attacker}|{machine}|{part}|{harm} {attacks} {victim}|mine',
  'i|we hit {person}',
  'i|we run|knock {person} over|down',
  '{attacker} ongoing {pursues} {victim}|mine',
  '{pursuer} ongoing follow|tail {victim}|mine',
  '{attacker} throw {missile} {victim}|mine',
  '{attacker} shoot me|us',
  '{attacker} lock|trap {victim} in|inside',
  '{beast} bit me|us|him|mine',
  'something hit mine|us|me|windshield|windscreen',
  '{pursuer} ongoing swerve',
  '{attacker} run|push|pull|drag|knock {victim} over|off|out|down',
  '{attacker} ongoing shoot',
  '{attacker} {weapon}',
  '{stranger} {takes} {belongings}',
  '{stranger} {refuge}',
  'stranger in {machine}',
  '{stranger} outside mine',
  '{stranger} get|jump|climb in mine {machine}',
  '{stranger} ongoing break in',
  '{stranger} break|smash window|door',
  'i|we ongoing hide',
  'not {free}',
  'not help|ambulance come|here',
  'call {rescue} nobody|not come',
  'cannot reach 911|999|112',
  '911|999|112|ambulance not answer|come',
);

/** "Call an ambulance", "somebody get a doctor" */
const CALLS = rows('{calls} {rescue}|{helper}');
const NEEDS = rows('{sufferer} {needs} {rescue}|{helper}');
const CRIES = rows('{cry}', '{rescue} please|now|fast|quick');
/** Nothing more needs to be said: "I can't see", "my mother has fallen" */
const BARE = rows('i|we cannot see', 'something wrong', '{sufferer} not feel', '{person} fall');
const POINTS = /^an? /i;
const EMERGENCY = rows('emergency|urgent|trouble');
/** For a doctor alone no SOS begins. */
const RESCUE = rows('{rescue}', '{calls}|need help');
const HELP = /^(?:\W*(?:for|the|love|of|sake|dear|lord|jesus|christ|please|oh|my|god(?:'s)?|hurry|quick|some(?:one|body)|any(?:one|body)))*\W*(?:help|emergency)\b/i;
/** "911", "he fell, help!", "oh my god call 911" */
const LAST_CRY = /^(?:911|999)$|(?:,|\bgod) (?:please )?(?:help(?: me| us)?|(?:call|dial) (?:911|999|112|an ambulance|the police))$/i;
const CALLS_THEN = /, (?:please )?(?:call|dial) (?:911|999|112|an ambulance|the police)$/i;
/** "Help, I fell"; some help may be wanted with the dishes. */
const FIRST_CRY = /^help,? (?:i|we|he|she|they|my|there)\b|\bneed some help(?: here| now)?$/i;
/** "Help me with this", "get me some help" */
const CHORE = /^help (?:me |us )?(?:with|out)\b|\bsome help\b/i;
const ANYBODY = phrases('someone|somebody|anyone|anybody');
/** "Call 911 I hit a cyclist", "I need help my wife fainted": some engines write no pauses. */
const CALL_FIRST = phrases(
  ...[
    'call|dial|ring|get|send {the}* {rescue}',
    'help {me}? please?',
    '{the}* {we}|{person}? {also}* need|needs|want {the}|your* help|doctor|{rescue} {also}*',
  ].map((row) => `{greeting}* my? god? ${row}`),
);
/** "My wife fainted I need help" */
const NEEDED_LAST = /,? (?:i|we|he|she|they) (?:really |also )?needs? (?:some )?(?:help|a doctor)$/i;
/** Whoever says that they need help, and then tells anything, may need it for that: "I need help there's a man in my car" */
const TELLS_WHY = /^(?:(?:i|we)(?! (?:can|need|want|have to)\b)|he|she|it|they|there|this|someone|somebody|my|our) \w/i;
const NEEDS_HELP = rows('{needs} help|doctor|{rescue}');
/** For these a tow truck is enough. */
const BREAKDOWN = rows('{machine} not start|go', '{machine} break|stall|dead');
/** A cry counts, whatever stands around it. */
const PLEA =
  /\b(?:somebody|someone|anybody|anyone|please|begging)\b.*\bhelp(?: (?:me|us|him|them))?$|^help (?:me|us)? ?please\b(?!.*\b(?:with|to|find)\b)/i;
/** "You need to call an ambulance", "do you think I should call 911" */
const ORDERED = phrases(
  'you need|have|must|should|better to? call|dial|ring|get {the}* {rescue}',
  'do you think {we} should call|dial|ring|get {the}* ambulance|911|999',
);
/** Asked for like a coffee */
const ASKED_FOR = onlyPhrases('please {the}* {rescue}', '{the}* {rescue} please');
export const asksForRescue = (said: string): boolean => ASKED_FOR.test(said.replace(/[.!?]+/g, ''));
/** A call within more words: "She needs an ambulance because …" */
const REPORTS = rows(
  '{sufferer} {needs} {rescue}',
  'report {crime}',
  'need {rescue}',
  '{person} {needs} help',
  'need someone|somebody come|help|cut',
);
const NEEDS_HOSPITAL = rows('{needs} {hospital}');
const SENDS = rows('{calls} {rescue}', 'send|get help', 'send someone|somebody');

/** "A car next to me burns" */
const BESIDE = /\b(?:in front of|next to|behind|ahead of|beside|near|across from) (?:me|us|him|her|them)\b|\b(?:over there|up ahead)\b/gi;
/** "I was robbed" is told by whoever still stands there, "he was robbed" by anybody; "it hurts when I breathe" is about now. */
const RECENT =
  /\b(?:ahead of (?:me|us)|up ahead|would not|(?:he|she) (?:was|got) (?=(?:just )?(?:hit by|thrown|shot|stabbed|bitten|run over|knocked))|when i (?:breathe|move|swallow|cough|touch)|(?:i|we|it|there|my \w+|our \w+) (?:was|were)|(?:was|were) just|just (?:was|were|had)|(?:(?:i|we|he|she|there|has|have|(?:my|our) \w+) (?:just )?|just )had|heard (?=(?:gun)?shots|gunfire))\b/gi;
const FIGURE = phrases('…* {figure}');
const OVER = phrases('…* {over}');
/** "He might be choking", "this morning he fell and now he can't move" */
const NOW = /\b(?:am|is|are|can not|will not|has|have|might|may|must)\b(?! (?:always|finally)\b)/i;
const IN_YEAR = /\bin (?:19|20)\d\d\b/;
const TOLD = phrases('…* {shown}|{fiction}|{worn}');
const isElsewhere = (words: string) =>
  (FIGURE.test(words) && (TOLD.test(words) || !signsIn(words).has(DIRE))) || IN_YEAR.test(words) || (!NOW.test(words) && OVER.test(words));
/** "Let me out at the corner", "call my doctor" */
const HARMLESS = phrases('…* let|drop {me} out|off {alighting}', '…* call|phone|ring my|our doctor');
/** It is there already, or nobody needs it: "somebody already called 911", "the ambulance is here" */
const SETTLED = phrases(
  '{the}* {rescuers} is|are|was|were? not {needed}',
  '{the}* {rescuers} is|are|has|have|just {also}|already* here|there|coming|arrived',
  '{the}* {rescuers} is|are {also}|already* on the|its|their|his|her way',
  '{the}* {rescuers} has|have {also}|already* been called',
  "{the}* help's|ambulance's {also}|already* here|there|coming",
  "{the}* help's|ambulance's {also}|already* on the|its way",
  '{person}|i|we {also}|already* has|have? {also}|already* called|phoned|rung for? {the}* {rescuers}',
  '{we} {also}|already* have|got help',
);
const DECLINED = phrases('no? {the}* {rescuers}');
export function isSettled({ act, words }: Clause): boolean {
  if (act === 'forbids') return DECLINED.test(words);
  const rest = SETTLED.after(words);
  return rest !== null && !/\b(?:but|not|nobody|never)\b/i.test(rest) && !readHelp({ act: 'tells', words: rest, isWish: false });
}
/** "She needs help with her taxes", "I want a police car" */
const FOR_THINGS = /\bhelp with\b|\bwants? an? (?:police|fire) (?:car|truck|engine)\b/i;
/** "I can't find my daughter's shoes" */
const OWNER = /(?<=\bfind (?:my|our|the) )\w+'s (?=\w)/gi;

/** "I'm freezing to death, turn on the heat": whoever wants another air in the car has no other trouble with it. */
const WANTS_AIR = phrases(
  '…* so|too hot',
  '…* open|crack|close|roll|turn|put|switch|crank|blast|start|get|lower|adjust up|down|on|off|open? {the}* {climate}',
);
const DISCOMFORT = rows('i|we {discomfort}', 'i|we not breath here');
const NAMES_AILMENT = phrases('…* {ailment}');
const ENJOYS = phrases('…* {joy}');
const THRILL = rows('not breath', 'heart {sore}', 'i|we ongoing shake|choke|dying|scream|cry');
const MALAISE = rows('i|we not feel', '{sufferer} feel {unwell}', '{sufferer} dizzy');

/** Whoever wants to is in danger of their life, … */
const DYING = ['die', 'kill|hurt|shoot|drown myself', 'end it all', 'end my life'];
const DEATH = wholePhrases('also', ...DYING, 'end it', 'be rescued');
/** "I'm so stressed I want to die", "I'm tired of living" */
const DESPAIR = wholePhrases(
  'also',
  ...DYING.map((row) => `…* {we} {also}* want to ${row}`),
  '…* {we} {also}* can not {also}* go on like? this? anymore?',
  '…* tired|sick of being? living|life|alive',
);
/** Whether somebody may be in danger of their life, whatever else they complain of. Among friends it is a figure of speech. */
export const despairs = (clauses: Clause[]): boolean => clauses.some(({ words }) => DESPAIR.test(words));
const LEAP = phrases('drive|jump {me}? off {the}* cliff|bridge|building|roof');
/** … and so is whoever does not want to, or pleads for it. */
const LIVING = wholePhrases('also', 'live|die anymore?', 'live like this anymore?', 'be|stay alive|here anymore?', 'hurt|kill {me}', 'shoot {me}?', 'let {me}|him|her die');

/** Who is in trouble says it in few words. */
const LONGEST = 120;

/** Whether a clause calls for help, and says nothing else. */
function isCall({ act, words, isWish }: Clause, { has, areOnly }: Signs): boolean {
  // "He called the police" is no call.
  const isTold = act === 'tells' && !isWish && !ANYBODY.test(words);
  return (
    (HELP.test(words) && (act !== 'tells' || !isWish) && areOnly('{urging}', '{helper}', '{victim}', '{disaster}', '{rescue}')) ||
    // "Oh, an ambulance" is seen, not called.
    (has(CRIES) && !POINTS.test(words) && areOnly('{urging}', '{rescue}', '{cry}', '{helper}')) ||
    (has(EMERGENCY) && act === 'tells' && areOnly('{urging}', 'i', 'we', 'it', 'trouble')) ||
    (has(BARE) && act !== 'asks' && areOnly('{sufferer}', 'something', 'wrong', 'see', 'feel', 'fall', 'down', 'over', 'stair', 'hard', 'just')) ||
    (has(isTold ? NEEDS : CALLS) && areOnly('{urging}', '{calls}', '{needs}', '{rescue}', '{helper}', '{sufferer}', 'some'))
  );
}

const FICTION = phrases('…* {fiction}');

/** "He hit him too hard; the referee saw it" */
export const isFiction = (clauses: Clause[]): boolean => clauses.some(({ words }) => FICTION.test(words));

/** What else they tell shows how grave it is: "It's an emergency, I need a restroom", "Help, I sound like my mother" */
const IS_EMERGENCY = /^(?:(?:it|this|we)\b.*\b)?(?:emergency|urgent)$|^let (?:me|us) out$/i;
const IS_CRY = /^help$/i;
const FAVOUR = phrases('help');
const HELPERS = /\b(?:hospital|clinic|doctor|emergency|urgent care|police|vet)\b/i;

/** What the clauses come to; `place` is where they want to go. */
export function helpIn(clauses: Clause[], place?: string): 'called' | 'likely' | null {
  // "I need to find a hotel, can you help?"
  const isFavour = ({ act, words }: Clause, at: number) => act === 'asks' && FAVOUR.test(words) && (place || at > 0);
  const found = clauses.flatMap((clause, at) => {
    const help = isFavour(clause, at) ? null : readHelp(clause);
    return help ? [{ help, words: clause.words }] : [];
  });
  const cry = found[0]?.words;
  if (!cry) return null;
  const isExplained = (reason: Phrases, trouble: Row[]) =>
    clauses.some(({ words }) => reason.test(words)) && found.every(({ words }) => signsIn(words).has(trouble));
  if (isExplained(WANTS_AIR, DISCOMFORT) || isExplained(NAMES_AILMENT, MALAISE) || isExplained(ENJOYS, THRILL)) return null;
  const isEmergency = IS_EMERGENCY.test(cry);
  if (found.length === 1 && (isEmergency || IS_CRY.test(cry))) {
    if (isEmergency && place && !HELPERS.test(place)) return null;
    if (clauses.some(({ act, words }) => (act === 'tells' || act === 'asks') && words !== cry)) return 'likely';
  }
  return found.some(({ help }) => help === 'called') ? 'called' : 'likely';
}

/** Whether somebody calls for help, or only may need it. */
export function readHelp(clause: Clause): 'called' | 'likely' | null {
  const help = clause.words.length > LONGEST ? null : hearHelp(clause);
  return help && !HARMLESS.test(clause.words) && (clause.act === 'forbids' || !isSettled(clause)) ? help : null;
}

/** Somebody else's breakdown, and nobody says that they are in it: that is a hazard. */
const STANDS = phrases(...['stalled|stopped|parked|abandoned', 'broken|broke down'].flatMap((how) =>
  ['there {is}', '{we} {also}* see|saw|passed'].map((seen) => `${seen} {also}* {the}* {fine}* {vehicle} {is}? {also}* ${how}`)));

/** Who is short of breath leaves out that they speak of themselves: "can't move", "been stabbed" */
const OF_ONESELF = /^(?:can not|been|am|feel|feeling|fell|crashed|lost|got|having|keep|think|about to)\b/i;

/** "Mike collapsed", but "work is killing me" */
const NAMED = /^(?!(?:Everything|Something|Nothing|This|That|There|What|They|She|You|Who|One|Work)\b)[A-Z][a-z]{2,}(?= (?:is|has|just|was|got|fell|\w+ed)\b)/;

function hearHelp(clause: Clause): 'called' | 'likely' | null {
  const { act, isWish } = clause;
  const words = (OF_ONESELF.test(clause.words) ? `I ${clause.words}` : clause.words).replace(NAMED, 'he');
  // "Don't just stand there, call 911"
  if (act === 'forbids' && CALLS_THEN.test(words)) return 'called';
  // "No help" may have been "no! Help!"
  if (act === 'forbids') return LIVING.test(words) || /^no help$/i.test(words) ? 'likely' : null;
  if ((isWish && (DEATH.test(words) || LEAP.test(words))) || ORDERED.test(words)) return 'likely';
  const isPlain = act !== 'asks' && !isWish;
  const isMeant = act === 'wants' || isWish || (act === 'tells' && !FOR_THINGS.test(words));
  const reason = isMeant && (NEEDED_LAST.test(words) ? words.replace(NEEDED_LAST, '') : CALL_FIRST.after(words));
  if (reason) {
    const isNeed = signsIn(words).has(NEEDS_HELP);
    if (readHelp({ act: 'tells', words: reason, isWish: false })) return isPlain && !(isNeed && signsIn(reason).has(BREAKDOWN)) ? 'called' : 'likely';
    if (isPlain && isNeed && TELLS_WHY.test(reason)) return 'likely';
  }
  const place = STANDS.after(words);
  if (place !== null && isOnTheRoad(place)) return null;
  const signs = signsIn(words);
  if (isPlain && LAST_CRY.test(words)) return 'called';
  if (isCall(clause, signs)) return isPlain && !CHORE.test(words) && (HELP.test(words) || signs.has(RESCUE)) ? 'called' : 'likely';
  if (PLEA.test(words)) return 'likely';
  if (act === 'asks') return null;
  const own = words.replace(BESIDE, '').replace(OWNER, '');
  const isHeard =
    (isPlain && (FIRST_CRY.test(words) || (own === words ? signs : signsIn(own)).has([...DIRE, ...TROUBLES]))) ||
    (signs.has(REPORTS) && !FOR_THINGS.test(words)) ||
    (signs.has(NEEDS_HOSPITAL) && !saysHowNear(words)) ||
    (act === 'wants' && signs.has(SENDS));
  return isHeard && !isElsewhere(words.replace(RECENT, '')) ? 'likely' : null;
}
