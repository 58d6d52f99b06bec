/*
 * Runs installRecoverCore once, as soon as the page loads this script.
 */
import { installRecoverCore } from '../shell/operator/recover-core.ts';

installRecoverCore();
