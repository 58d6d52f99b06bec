import './toast.css';
import { byId } from '../browser/dom.ts';

const ID = 'ktToast';

interface Manner {
  ms?: number;
  /** Something the driver asked for can't be done. */
  isWarning?: boolean;
  /** It asks for a touch, so that one on itself mustn't reach what lies below. */
  takesTouch?: boolean;
}

let hiding: ReturnType<typeof setTimeout> | undefined;

/** A short notice at the foot of any page, the map's too; a newer one takes its place. */
export function showToast(text: string, { ms = 2000, isWarning = false, takesTouch = false }: Manner = {}): void {
  const toast = byId(ID) ?? createToast();
  // Nothing shows above an open sheet but what lies in it.
  const place = [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body;
  if (toast.parentElement !== place) place.append(toast);
  toast.textContent = text;
  toast.classList.toggle('warning', isWarning);
  toast.classList.toggle('takes-touch', takesTouch);
  toast.classList.add('show');
  clearTimeout(hiding);
  hiding = setTimeout(() => toast.classList.remove('show'), ms);
}

/** Long enough to read why something the driver asked for wasn't done. */
export const showFailure = (text: string) => showToast(text, { ms: 4000, isWarning: true });

function createToast(): HTMLElement {
  const toast = document.createElement('div');
  toast.id = ID;
  toast.role = 'status';
  toast.addEventListener('click', () => toast.classList.remove('show'));
  return toast;
}
