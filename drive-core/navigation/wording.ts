import { arrowOf, type Arrows } from '../../lib/route/route-step.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { type Maneuver, streetFromInstruction } from './waypoint.ts';

/** The page's own, a little less than a foot. */
const FEET_PER_METRE = 3.281;
const SHORT_FT = 1000;

const feetIn = (metres: number): number => Math.round(Math.max(0, metres || 0) * FEET_PER_METRE);
const miles = (metres: number, decimals = 1) => (metres / METRES_PER_MILE).toFixed(decimals);

/** "656 ft", "1.2 mi". */
export const distanceText = (metres: number): string => (feetIn(metres) < SHORT_FT ? `${feetIn(metres)} ft` : `${miles(metres)} mi`);
/** The same, with two decimals below a mile. */
export const fineDistanceText = (metres: number): string =>
  feetIn(metres) < SHORT_FT ? `${feetIn(metres)} ft` : `${miles(metres, metres > 1609 ? 1 : 2)} mi`;
/** As it is said: "500 feet", "1.2 miles". */
export const spokenDistance = (metres: number): string => (feetIn(metres) < SHORT_FT ? `${feetIn(metres)} feet` : `${miles(metres)} miles`);

const COMPASS = 'northeast|northwest|southeast|southwest|north|south|east|west';
const HEAD_ON = new RegExp(`^head\\s+(${COMPASS})\\s+on\\s+`, 'i');
const HEAD = new RegExp(`^head\\s+(${COMPASS})\\b`, 'i');
const HEAD_ANYWHERE = new RegExp(`\\bhead\\s+(${COMPASS}|ne|nw|se|sw)\\b`, 'gi');
const STARTS_BY_COMPASS = new RegExp(`^\\s*head\\s+(${COMPASS}|ne|nw|se|sw)\\b`, 'i');

/** Nobody drives by points of the compass. */
export const isCompassDeparture = (text: string): boolean => STARTS_BY_COMPASS.test(text);

/** Whether an instruction says where it leads. The service may write a road otherwise than its name and number do. */
export const tellsRoad = (text: string, street: string): boolean =>
  text.toLowerCase().includes(street.toLowerCase()) || streetFromInstruction(text) !== '';

/** An instruction as it is shown and said, with its street and without points of the compass. */
export function cleanInstruction(instruction?: string, street?: string): string {
  const text = (instruction ?? '')
    .trim()
    .replace(/\.$/, '')
    .replace(HEAD_ON, 'Continue on ')
    .replace(HEAD, () => (street ? `Continue on ${street}` : ''))
    .replace(HEAD_ANYWHERE, () => (street ? `continue on ${street}` : 'continue forward'))
    .trim();
  const whole = street && !tellsRoad(text, street) && /turn (left|right)/i.test(text) ? `${text} onto ${street}` : text;
  return whole || street || 'Continue';
}

export const maneuverText = ({ instruction, street }: Maneuver): string => cleanInstruction(instruction, street);

/** The side alone counts on this page, where the arrow over the road shows how sharp a turn is. */
const ICONS: Arrows = {
  uturn: '↩',
  'sharp left': '↰',
  left: '↰',
  'slight left': '↰',
  straight: '↑',
  'slight right': '↱',
  right: '↱',
  'sharp right': '↱',
};

export const iconOf = ({ step }: Maneuver): string => arrowOf(step, ICONS);

/** "Route 9, NH 101": states and numbers only make a line long. */
export const withoutStateRoads = (text: string): string =>
  text
    .replace(/,\s*[A-Z]{2}\s+\d+[A-Z]?(,|$)/g, '')
    .replace(/,$/, '')
    .trim();
