/*
 * Reads the settings from the process environment and waits for the gateway to start.
 */
import { startGateway } from './server.ts';
import { readSettings } from './settings.ts';

await startGateway(readSettings(process.env));
