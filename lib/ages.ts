const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const WEEK = 7 * DAY;

/** A label counts its unit; it holds while the age, in seconds, is below its end. */
type Label = [end: number, unit: number, text: string];

const minutesAndHours = (ago: string): Label[] => [
  [HOUR, MINUTE, `m${ago}`],
  [DAY, HOUR, `h${ago}`],
];

const upToDays: Label[] = [[MINUTE, 0, 'just now'], ...minutesAndHours(' ago'), [Infinity, DAY, 'd ago']];

/** Each place tells ages in its own words. */
const AGES = {
  post: [
    [MINUTE, 1, 's ago'],
    ...minutesAndHours(' ago'),
    [WEEK, DAY, 'd ago'],
    [5 * WEEK, WEEK, 'w ago'],
    [360 * DAY, 30 * DAY, 'mo ago'],
    [Infinity, 365 * DAY, 'y ago'],
  ],
  comment: [[MINUTE, 0, 'just now'], ...minutesAndHours(' ago'), [WEEK, DAY, 'd ago'], [Infinity, WEEK, 'w ago']],
  notice: upToDays,
  roadCard: upToDays,
  demo: [[MINUTE, 0, 'now'], ...minutesAndHours(''), [Infinity, DAY, 'd']],
} satisfies Record<string, Label[]>;

/** How long ago something was, given as time or date text; an empty text when nobody knows. What lies ahead is now. */
export function ageLabel(place: keyof typeof AGES, time: unknown): string {
  const isTime = typeof time === 'string' || typeof time === 'number';
  const since = Date.now() - new Date((isTime && time) || Number.NaN).getTime();
  if (Number.isNaN(since)) return '';
  const seconds = Math.max(0, Math.floor(since / 1000));
  const [, unit, text] = AGES[place].find(([end]) => seconds < end)!;
  // Twelve months of thirty days are over before the year is.
  return unit ? `${Math.max(unit === 1 ? 0 : 1, Math.floor(seconds / unit))}${text}` : text;
}
