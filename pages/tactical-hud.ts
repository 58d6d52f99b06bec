/*
 * Starts installTacticalHud on page load, without waiting for what it returns.
 */
import { installTacticalHud } from '../shell/operator/tactical-hud.ts';

void installTacticalHud();
