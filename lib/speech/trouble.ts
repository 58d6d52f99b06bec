import type { Clause } from './clauses.ts';
import { phrases, wholePhrases } from './phrases.ts';
import { rows, signsIn } from './signs.ts';

/** What is named together, in this order, when somebody is in trouble. What else they say changes nothing. */
const TROUBLES = rows(
  '{alarm}',
  'there {disaster}|{stricken}',
  'there dead {person}',
  'armed {person}',
  '{sufferer} {stricken}',
  '{sufferer} {accident}',
  'passive {harmed}',
  'not|{hardly} {vital}',
  '{sufferer} cannot {able}',
  '{person} not {moves}',
  'i|we not {healthy}',
  'not stop {symptom}',
  'not|out|need {medicine}',
  '{sufferer} {swallows} {dose}',
  '{body} {broken}',
  '{core} {sore}',
  '{breaks} {limb}',
  'cannot feel {limb}',
  '{splinter} {inside}',
  'hurt|pain|sore after|since {accident}',
  '{machine}|{building} {ablaze}',
  'it on fire',
  '{machine} {wrecked}',
  '{machine} not {stops}',
  '{part} {fails}',
  '{part} not {works}',
  'not {controls}',
  '{sufferer}|{machine} {hits} {obstacle}',
  '{harm} {comes}',
  'baby ongoing come',
  'smell|see {harm}',
  '{sufferer}|{machine} {stuck} {lonely}',
  '{person} {lies} {obstacle}|{lonely}',
  '{person} {lost}',
  'cannot find {person}',
  '{attacker}|{machine}|{part}|{harm} {attacks} {victim}|mine',
  'i|we hit {person}',
  '{attacker} ongoing {pursues} {victim}|mine',
  '{attacker} run|push|pull|drag|knock {victim} over|off|out|down',
  '{attacker} ongoing shoot',
  '{attacker} {weapon}',
  '{stranger} {takes} {belongings}',
  '{stranger} {refuge}',
  'i|we ongoing hide',
  'not {free}',
);

const CALLS = rows('{calls} {rescue}|{helper}');
const NEEDS = rows('{sufferer} {needs} {rescue}|{helper}');
const IS_EMERGENCY = rows('it|i|we emergency|urgent');
const CRIES = rows('{cry}', '{rescue} please|now|fast|quick');
const RESCUE = rows('{rescue}', '{calls}|need help');
const ANYBODY = phrases('someone|somebody|anyone|anybody');
/** "She needs a hospital because …" */
const REPORTS = rows('{sufferer} {needs} {rescue}', '{needs} {hospital}', 'report {accident}|{crime}', '{person} {needs} help', 'need someone|somebody come|help|cut');
const HELP_ME = /^(?:\W*(?:please|oh|god|hurry|quick|some(?:one|body)|any(?:one|body)))*\W*(?:help)\b/i;

/** "A car next to me burns" */
const BESIDE = /\b(?:in front of|next to|behind|ahead of|beside|near|across from) (?:me|us|him|her|them)\b|\b(?:over there|up ahead|outside)\b/gi;
/** "I was robbed" is told by whoever still stands there, "he was robbed" by anybody. */
const RECENT = /\b(?:(?:have|has|just) had|(?:i|we|there) (?:was|were)|(?:my|our) \w+ had|(?:was|were) just|just (?:was|were))\b/gi;
const ELSEWHERE = phrases('…* {elsewhere}');

/** Whoever wants to is in danger of their life, … */
const DEATH = wholePhrases('also', 'die', 'kill|hurt|shoot|drown myself', 'end it all?', 'end my life');
/** … and so is whoever does not want to. */
const LIVING = wholePhrases('also', 'live|die anymore?', 'live like this anymore?', 'be|stay alive|here anymore?');

/** Who is in trouble says it in few words. */
const LONGEST = 120;

/** Whether somebody calls for help, or only may need it. */
export function readHelp({ act, words, isWish }: Clause): 'called' | 'likely' | null {
  if (words.length > LONGEST) return null;
  if (act === 'forbids') return LIVING.test(words) ? 'likely' : null;
  if (isWish && DEATH.test(words)) return 'likely';
  const signs = signsIn(words);
  const isOwn = act !== 'asks' && !isWish;
  const isCalled =
    (HELP_ME.test(words) && (isOwn || act === 'asks') && signs.areOnly('{urging}', '{helper}', '{person}')) ||
    (signs.has(CRIES) && signs.areOnly('{urging}', '{rescue}', '{cry}', 'help')) ||
    (isOwn && signs.has(IS_EMERGENCY) && signs.areOnly('{urging}', 'i', 'we', 'it')) ||
    (signs.has(act === 'tells' && !isWish && !ANYBODY.test(words) ? NEEDS : CALLS) && signs.areOnly('{urging}', '{calls}', '{needs}', '{rescue}', '{helper}', '{sufferer}'));
  if (isCalled) return isOwn && (signs.has(RESCUE) || HELP_ME.test(words)) ? 'called' : 'likely';
  if (act === 'asks' || ELSEWHERE.test(words.replace(RECENT, ''))) return null;
  return signs.has(REPORTS) || (act === 'wants' && signs.has(CALLS)) || (isOwn && signsIn(words.replace(BESIDE, '')).has(TROUBLES)) ? 'likely' : null;
}
