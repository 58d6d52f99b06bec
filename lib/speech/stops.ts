import type { Sentence } from './sentence.ts';

const STOPS = [
  // "No traffic on the way" and "I'm on my way to the bank" ask for none.
  /(?<!\b(?:traffic|tolls?|am|are) )\b(?:on|along) (?:the|my|our|this) (?:way|route)\b(?! to (?!work\b|school\b))/i,
  /^add\b|\b(?:make|take) (?:an?|another|one) (?:\w+ )?(?:stop|detour)\b|\bwaypoint\b/i,
  /\bback (?:on|to) (?:the|my|our) (?:route|way|road|trip|drive)\b/i,
  /\b(?:then|before|and) (?:\w+ ){0,3}?(?:continue|go on|keep going|carry on|resume|home$)\b/i,
  // "To a gas station, then to work", "get gas first"
  /\b(?:then|after that) (?:\w+ ){0,3}?(?:to|home)\b/i,
  /(?<!\b(?:on|at|and|to|the|of) )\bfirst$/i,
];

/** Whether somebody wants to go to a place and then on with the way that they are on. */
export const wantsStop = ({ route, clauses }: Sentence): boolean => route !== null && STOPS.some((stop) => clauses.some(({ words }) => stop.test(words)));

/** A way has one end: whoever agrees loses theirs. */
export const stopQuestion = (place: string, destination?: string | null): string =>
  `I can't add stops. Should I go to ${place} instead of ${destination?.split(',')[0] || 'your destination'}?`;
