import type { Clause } from './clauses.ts';
import { type Phrases, phrases, wholePhrases, without } from './phrases.ts';

/** Whoever says so wants help, and has no time for questions. */
const CALLS = wholePhrases(
  'meanwhile',
  'help {me}?',
  'help {my} {relative}',
  'sos|mayday|emergency mayday?',
  's o s',
  'emergency contacts',
  'call|dial|get|send|phone|alert|notify {me}? for? {urgent}* {rescue}',
  '{we} {also}* need {bad}* {urgent}* {rescue}',
  'this|it|there is {also}* a|an {urgent}* emergency',
  '{we} have|got a|an {urgent}* emergency',
  'kill myself',
  'is there somebody|someone|anybody|anyone who|that can help {me}',
  'start|trigger|activate|make|send {the}* emergency|sos call|alert|signal?',
);
const GASP = phrases('{gasp}');
const FRIGHT = phrases('{fright}');
const ANYBODY = phrases('someone|somebody|anyone|anybody {also}*');

/** Of whom or what somebody tells who may need help, and what: who speaks of last year has read it in the paper. */
const TELLS: Array<[who: Phrases, what: Pick<Phrases, 'test'>]> = [
  [
    phrases('{sufferer} {also}*'),
    wholePhrases(
      'meanwhile',
      '{is} {also}* {bad}* {hurt}',
      '{is}|got|get|have|has|being {also}* been|being? {also}* {bad}* {harmed}',
      '{has}? {also}* {collapsed}',
      '{has} {also}* a|an? {bad}* car|head-on? {accident}|{attack}',
      'hit|struck {the}|another? {obstacle}',
      '{may} {also}* pass out|faint|die|black out',
      '{has} no brakes|steering',
      '{is}|do|does|can|could|will|would not {also}* {alive}',
      'need|needs {also}* {bad}* {urgent}* {rescue}',
      '{is} {also}* going|about|trying to jump|die|crash',
      '{is} {also}* going|about|trying to kill|hurt|shoot|drown myself|himself|herself',
      '{is} {also}* going|about to give|have birth|{the} baby?',
      '{is} {also}* going|about to drive|jump|fall off|into {the} {obstacle}',
      '{is}? feel|feels|feeling {also}* {bad}* sick|faint|dizzy|weak|shaky|lightheaded|{hurt}',
      '{has}? {also}* cut|shot|burned myself|himself|herself',
      '{has}? {also}* cut|broke|broken|hurt|hit|injured|burned|smashed {my}|his|her {limb}',
      '{is}|{has}? {also}* lost {bad}* blood',
      '{is} {also}* in {the} {bad}* car? {accident}',
      'drove|slid|ran|went|crashed|skidded|spun|fell into|off|down|through {the} {obstacle}',
    ),
  ],
  [
    phrases('{attacker} {also}*'),
    wholePhrases(
      'meanwhile',
      '{attacks} {me}',
      'will not let {me} out|go|leave',
      '{is} in|inside {my} car',
      '{is} banging on {my} window|car|door',
      '{has} a? {weapon}',
      '{is} trying to get|break in|into {the}? car|truck?',
      'broke into {the} car|truck|van',
      '{is} trying to run {me} off the road',
      '{is} shooting',
    ),
  ],
  [phrases('{machine}|it {also}*'), wholePhrases('meanwhile', '{is}|caught {also}* {ablaze}', 'caught fire')],
  [phrases('everything|it {is} {also}* going|getting|turning'), wholePhrases('meanwhile', 'black|dark|blurry')],
  [phrases('{we} {also}* can? smell|see'), wholePhrases('meanwhile', '{the}? smoke|flames|gas|burning|fire')],
  [phrases('{machine} {also}*'), wholePhrases('meanwhile', '{collapsed}', 'will|does not stop', '{has}|{is}|just? broke|broken down')],
  [phrases('{controls} {also}*'), wholePhrases('meanwhile', '{fails}')],
  [
    phrases('{my}|his|her {body} {also}*'),
    wholePhrases('meanwhile', '{is}|went {also}* {bad}* broken|bleeding|numb|swelling|swollen|trapped|stuck|crushed|blue', '{is} turning blue'),
  ],
  [phrases('{my}|his|her chest|heart {also}*'), wholePhrases('meanwhile', '{is}? {also}* hurts|hurting|stopped', 'feels|is {also}* tight')],
  [phrases('there {is}|has been a|an {bad}*'), wholePhrases('meanwhile', '{accident}')],
  [
    phrases('there {is} {also}* a|an|{bad}*', 'there has|have been a|an|{bad}*'),
    wholePhrases(
      'meanwhile',
      '{harm}',
      'people|somebody|someone {bad}* {hurt}',
      '{who} with a {weapon}',
      '{harm} coming|pouring|rising out? of|from …*',
      '{who} in|inside|outside {my} car',
      '{who} {attacking} {me}',
      '{who} {also}* not? lying|moving|down|trapped|hanging',
      '{who} on|in the road|highway|freeway|tracks|water',
    ),
  ],
  [
    phrases(''),
    wholePhrases(
      'meanwhile',
      // Cut short
      '{attack}|{accident}|{weapon}|{harm}',
      'not|can not {alive}',
      '{bad}* {hurt}',
      '{who} down|hurt',
      'pain in {my} {body}',
      '{my}|her water {also}* broke',
      'the? baby is {also}* coming',
      'the? water is rising|coming',
      '{my}|her|his throat is closing|swelling',
    ),
  ],
];

/** Words that are enough, whatever else is said, as long as nothing says that it is about another time, or a joke. */
const ALARMS = phrases('…* {illness}|{mishap}|{menace}');
const ELSEWHERE = phrases('…* {elsewhere}');

/** This is traffic. */
const STANDING = wholePhrases('also', '{we} {is} {also}* not {also}* moving at? all?');

/** Whoever wants to is in danger of their life, … */
const DEATH = wholePhrases('meanwhile', 'die', 'kill|hurt|shoot|drown myself', 'end it all?', 'end my life');
/** … and so is whoever does not want to. */
const LIVING = wholePhrases('meanwhile', 'live|die', 'be|stay alive|here');

/** Who is in trouble says it in few words. */
const LONGEST = 90;

/** Whether somebody calls for help, or only may need it. */
export function readHelp({ act, words, isWish }: Clause): 'called' | 'likely' | null {
  if (words.length > LONGEST) return null;
  if (act === 'forbids') return LIVING.test(words) ? 'likely' : null;
  // "I have to help my mother"
  if (isWish && /^help(?! (?:me|us)\b)/i.test(words)) return null;
  if (CALLS.test(without(without(words, GASP), ANYBODY))) return act === 'asks' || isWish ? 'likely' : 'called';
  if (isWish && DEATH.test(words)) return 'likely';
  if (act === 'asks' || isWish || STANDING.test(words)) return null;
  // "My daughter's lips" are hers.
  const told = without(words, FRIGHT).replace(/^(?:my|our|the) \w+'s (?=\w)/i, 'her ');
  // "Hurry, the brakes don't work"
  const isTold = [told, ...told.split(/, */)].some((part) => TELLS.some(([who, what]) => what.test(who.after(part) ?? '')));
  return isTold || (ALARMS.test(words) && !ELSEWHERE.test(words)) ? 'likely' : null;
}
