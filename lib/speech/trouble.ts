import type { Clause } from './clauses.ts';
import { phrases, wholePhrases, without } from './phrases.ts';

/** Whoever says so wants help, and has no time for questions. */
const CALLS = wholePhrases(
  'meanwhile',
  'help {me}?',
  'sos|mayday|emergency',
  'emergency contacts',
  'call|dial|get|send|phone|alert|notify {me}? for? {rescue}',
  '{we} {also}* need {bad}* {rescue}',
  'this|it|there is {also}* an emergency',
  '{we} have|got an emergency',
  'kill myself',
);

/** What somebody tells of who may need help, and may have read it in the paper. */
const TELLS = wholePhrases(
  'meanwhile',
  '{sufferer} {also}* {is} {also}* {bad}* {hurt}',
  '{sufferer} {also}* {is}|got|get|have|has|being {also}* been|being? {also}* {bad}* {harmed}',
  '{sufferer} {also}* {has}? {also}* {collapsed}',
  '{sufferer} {also}* {has} {also}* a|an? {bad}* car|head-on? {accident}|{attack}',
  '{sufferer} {also}* hit|struck {the}? {obstacle}',
  '{sufferer} {also}* {is}|do|does|can|could not {also}* {alive}',
  '{sufferer} feel|feels|feeling {also}* {bad}* sick|faint|dizzy|{hurt}',
  '{sufferer} {has}? {also}* cut|shot|burned myself|himself|herself',
  '{my}|his|her {body} {is} {also}* {bad}* broken|bleeding|numb',
  '{my}|his|her chest|heart {is}? {also}* hurts|hurting|stopped',
  '{my}|her water {also}* broke',
  'the baby is coming',
  'pain in {my} {body}',
  '{attacker} {also}* {attacks} {me}',
  '{attacker} {has} a {weapon}',
  '{attacker} {is} trying to get|break in|into {the}? car|truck?',
  '{machine}|it {is}|caught {also}* {ablaze}',
  '{machine} {also}* {fails}|{collapsed}',
  'the? water is rising',
  'people|someone|somebody {is} shooting',
  'there {is} {also}* a|an|{bad}* {harm}',
  'there {is} people|somebody|someone {bad}* {hurt}',
);
const ANYBODY = phrases('someone|somebody|anyone|anybody {also}*');

/** Whether somebody calls for help, or only may need it. */
export function readHelp({ act, words, isWish }: Clause): 'called' | 'likely' | null {
  if (act === 'forbids') return null;
  if (CALLS.test(without(words, ANYBODY))) return act === 'asks' || isWish ? 'likely' : 'called';
  return act === 'tells' && !isWish && TELLS.test(words) ? 'likely' : null;
}
