import { installPackages, run } from './prepare.mjs';

installPackages();
run(process.execPath, ['--import', 'tsx', 'scripts/serve.ts']);
