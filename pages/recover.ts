/*
 * Starts installRecover on page load, without waiting for what it returns.
 */
import { installRecover } from '../shell/operator/recover.ts';

void installRecover();
