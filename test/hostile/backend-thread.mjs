// The backend as it always runs, which first says which thread it has.
import { register } from 'tsx/esm/api';

register();
const { threadName } = await import('../kit/own-time.ts');
console.log(`thread ${threadName()}`);
await import('../../scripts/backend-thread.mjs');
