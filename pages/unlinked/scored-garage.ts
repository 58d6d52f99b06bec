/*
 * Passes installScoredGarage, as the single step, to installInOrder on page load.
 */
import { installScoredGarage } from '../../account/garage/scored-garage.ts';
import { installInOrder } from '../../browser/install.ts';

installInOrder([['garage', installScoredGarage]]);
