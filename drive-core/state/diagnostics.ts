import { own } from './drive.ts';

const MOST_ENTRIES = 600;
const mine = own('diag');

/** Notes what a module did, for whoever looks into a drive afterwards. */
export function note(mod: string, msg: string, data: object = {}): void {
  mine.diag.push({ t: new Date().toISOString(), mod, msg, data });
  if (mine.diag.length > MOST_ENTRIES) mine.diag.shift();
}

export function installDiagnostics(): void {
  window.KTDiag = { log: note };
  window.ktDiag = () => {
    console.table(mine.diag);
    return mine.diag;
  };
}
