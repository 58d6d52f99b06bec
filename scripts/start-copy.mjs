import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { installPackages, projectDir } from './prepare.mjs';

// After an update the app that runs goes on with the packages that it has.
if (!existsSync(join(projectDir, 'node_modules'))) installPackages();

const { register } = await import('tsx/esm/api');
register();
await import('./copy.ts');
