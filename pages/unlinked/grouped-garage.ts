/*
 * Passes installGroupedGarage, as the single step, to installInOrder on page load.
 */
import { installGroupedGarage } from '../../account/garage/grouped-garage.ts';
import { installInOrder } from '../../browser/install.ts';

installInOrder([['garage', installGroupedGarage]]);
