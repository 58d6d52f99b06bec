import { instructionAhead } from '../navigation/nav-tick.ts';
import { drive } from '../state/drive.ts';

/** The answer to a driver who asks what to do. */
export function whereNow(): string {
  const name = drive.route?.dest.name;
  return instructionAhead() ?? (name ? `Route is active toward ${name}` : 'I do not have a current instruction yet.');
}
