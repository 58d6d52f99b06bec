import { mkdirSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { startBackend } from '../backend/server.ts';
import { ensureSelfSigned } from '../gateway/self-signed.ts';
import { startGateway } from '../gateway/server.ts';
import { readSettings } from '../gateway/settings.ts';
import { projectDir } from './prepare.mjs';

/** What a machine keeps for itself: the TLS pair and the embedded backend's records. */
const localDir = join(projectDir, '.local');
