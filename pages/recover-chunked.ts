/*
 * Runs installRecoverChunked once, as soon as the page loads this script.
 */
import { installRecoverChunked } from '../shell/operator/recover-chunked.ts';

installRecoverChunked();
