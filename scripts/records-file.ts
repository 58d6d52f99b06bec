import { join } from 'node:path';

/** Real streets have records of their own: whoever drove on invented ones was never at those places. */
export const recordsFile = (dataDir: string, { STREETS: streets }: NodeJS.ProcessEnv): string =>
  join(dataDir, streets === 'real' ? 'real-streets.sqlite' : 'backend.sqlite');
