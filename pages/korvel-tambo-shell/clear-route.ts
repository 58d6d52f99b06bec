/*
 * Clears the route as soon as the page loads this module, with no install steps around it.
 */
import { clearRoute } from '../../search/picker/clear-route.ts';

clearRoute();
