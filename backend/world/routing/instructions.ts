/*
 * Words a maneuver and the street signs of its step as one English sentence. Types with a phrase
 * of their own return from the switch; the others, such as turn, continue and end of road, drop
 * out of it and are worded by modifier alone.
 */
import type { Maneuver, Step } from '../../routing/route-option.ts';

const COMPASS = ['north', 'northeast', 'east', 'southeast', 'south', 'southwest', 'west', 'northwest'];
const ORDINALS = ['first', 'second', 'third', 'fourth', 'fifth', 'sixth'];

/** The ready text that some route services put into a step. */
export function instructionFor(
  maneuver: Maneuver,
  { name, ref, destinations, exits }: Pick<Step, 'name' | 'ref' | 'destinations' | 'exits'>,
): string {
  const { type, modifier = '', exit = 1, bearing_after: bearing } = maneuver;
  const label = name && ref ? `${name} (${ref})` : name;
  const onto = label ? ` onto ${label}` : '';
  // The last word carries the side: 'slight left' gives 'left'. Without a modifier this is an
  // empty text, which counts as no side on arrival.
  const side = modifier.split(' ').at(-1);
  switch (type) {
    case 'depart':
      // A bearing of 350 divided by 45 rounds to 8, and the remainder brings that back to north.
      return `Head ${COMPASS[Math.round(bearing / 45) % 8]}${label ? ` on ${label}` : ''}`;
    case 'arrive':
      return side ? `Your destination is on the ${side}` : 'You have arrived';
    case 'roundabout':
      // The list ends at sixth, so exit 7 becomes '7th'.
      return `At the roundabout, take the ${ORDINALS[exit - 1] ?? `${exit}th`} exit`;
    case 'exit roundabout':
      return `Exit the roundabout${onto}`;
    case 'off ramp':
      return `Take exit ${exits} toward ${destinations}`;
    case 'on ramp':
      return `Take the ramp toward ${destinations}`;
    case 'merge':
      return `Merge${onto}`;
    case 'fork':
      return `Keep ${side}${onto}`;
    case 'new name':
      return `Continue${onto}`;
  }
  if (modifier === 'uturn') return `Make a U-turn${onto}`;
  if (modifier === 'straight') return `Continue${onto}`;
  return `${modifier.startsWith('slight') ? 'Bear' : modifier.startsWith('sharp') ? 'Turn sharp' : 'Turn'} ${side}${onto}`;
}
