import { phrases, wholePhrases } from './phrases.ts';
import type { Clause, Sentence } from './sentence.ts';
import { readHelp } from './trouble.ts';

const ROWS = [
  '{we}? am|are|at|in|this|is|{the}|{also}* traffic stop',
  'start|begin|activate|enter|turn|on* {the}* safety mode',
  '{we}? am|are? {also}* being|getting|got pulled over?',
  '{we} have {also}* been pulled over',
  '{we} was|were just pulled over',
  '{we} am|are {also}* about to get|be pulled over',
  'am|are {we} {also}* being|getting pulled over?',
  '{we}? am|are? {also}* being|getting stopped by {the}* {officer}',
  '{we} am|are being stopped',
  '{we} am|are|was|were|got {also}* pulled|stopped over? by {the}* {officer}',
  '{the}* {officer}|he|she|they is|are|has|have? {also}* pulling|pulled {me} over',
  '{the}* {officer}|he|she|they is|are? {also}* going|trying|about to pull {me} over',
  '{the}* {officer}|he|she|they is|are? {also}* wants|want|told|telling|signaling|waving|asking|asked {me}|for* to pull over',
  '{the}* {officer} is|are {also}* stopping {me}?',
  '{the}* {officer} has|have|{also}* stopped {me}',
  '{we}? {also}* have|got|see? {the}* flashing|blue|red? {officer}|{signal} is|are? {also}* right? behind|following {me}?',
  'there is|are {also}* {the}* flashing|blue|red? {officer}|{signal} right? behind|following {me}',
  '{the}* {officer} right? behind {me} is|has|have|just|turned|put|switched* {the}|his|her|their|its* {signal} on',
  '{we}|there? see|have|is|are? {the}* flashing|blue|red|police flashing|blue|red|police* lights in {the}* rearview|rear|view|side* mirror|mirrors',
].map((row) => `{gasp}* ${row}`);

const STOPPED = wholePhrases('stopped', ...ROWS);
/** Where it happens may be told in any words: "on Route 9", "by the old mill". */
const WHERE = '{stopped}* in|on|at|by|near|off|outside|past|before|after|between|along|under|across|beside|around|next|close|for|with|into|heading|because …';
const STOPPED_SOMEWHERE = phrases(...ROWS.map((row) => `${row} ${WHERE}`));
/** What is over is told with its place, too: "I got pulled over on my way to work". Now somebody is being stopped, or just was. */
const IS_OVER = /^(?!.*\b(?:am|is|are|has|have|just|now)\b).*\b(?:(?:got|was|were) (?:\w+ )?(?:pulled|stopped)|(?:pulled|stopped|told|asked|wanted) (?:me|us))\b/i;
/** "I'm always getting pulled over in this town", "getting pulled over on the highway is no fun" */
const IS_GENERAL =
  /\b(?:always|often|usually|never|every|whenever|ago|yesterday|last (?:time|night|week|month|year|summer|winter|\w+day))\b|^(?:being|getting) .*\b(?:is|was|can|could|would|sucks|makes|scares|costs)\b/i;
const isStory = (words: string) => IS_OVER.test(words) || IS_GENERAL.test(words);

const tellsOfStop = ({ act, words }: Clause) => act !== 'forbids' && (STOPPED.test(words) || (STOPPED_SOMEWHERE.test(words) && !isStory(words)));

/** Whether a driver is being stopped by the police now, and doesn't tell of another time, or of somebody else. */
export const isBeingStopped = ({ clauses }: Sentence): boolean => clauses.some(tellsOfStop);

/** "I'm being pulled over and my chest hurts": the stop is the smaller trouble. */
export const needsMoreHelp = ({ clauses }: Sentence): boolean => clauses.some((clause) => !tellsOfStop(clause) && readHelp(clause));
