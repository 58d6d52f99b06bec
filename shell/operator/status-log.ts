import { byId } from '../../browser/dom.ts';

export type Kind = 'success' | 'error' | 'info';

/** Writes a line into the page's status, below those that are there. */
export function report(kind: Kind, text: string): void {
  const line = document.createElement('div');
  line.className = kind;
  line.textContent = text;
  byId('status')!.append(line);
}

export const clearStatus = () => byId('status')!.replaceChildren();
