import { wholePhrases } from './phrases.ts';
import type { Sentence } from './sentence.ts';

const STOPPED = wholePhrases(
  'onward',
  '{also}* traffic stop',
  '{we}? am|are? {also}* being|getting|got pulled over?',
  'am|are {we} {also}* being|getting pulled over?',
  '{we}? am|are? {also}* being|getting stopped by {the}* {officer}',
  '{we} am|are being stopped',
  '{the}* {officer}|he|she|they is|are? {also}* pulling|pulled {me} over',
  '{the}* {officer}|he|she|they is|are? {also}* going|trying|about to pull {me} over',
  '{the}* {officer}|he|she|they wants|want {me} to pull over',
  '{the}* {officer} is|are {also}* stopping {me}?',
  '{we}? {also}* have|got|see? {the}* flashing|blue|red? {officer}|lights|cherries is|are? {also}* right? behind {me}?',
  'there is|are {also}* {the}* flashing|blue|red? {officer}|lights|cherries right? behind {me}',
);

/** Whether a driver is being stopped by the police now, and doesn't tell of another time, or of somebody else. */
export const isBeingStopped = ({ clauses }: Sentence): boolean => clauses.some(({ act, words }) => act !== 'forbids' && STOPPED.test(words));
