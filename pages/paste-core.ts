/*
 * Runs installPasteCore once, as soon as the page loads this script.
 */
import { installPasteCore } from '../shell/operator/paste-core.ts';

installPasteCore();
