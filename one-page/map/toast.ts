import './toast.css';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';

/* Differs from the toast of the other pages: modules of every concern reach it as a member of `KT2`. */

const SHOWN_MS = 3000;

let hiding: ReturnType<typeof setTimeout> | undefined;

function addToast(): HTMLElement {
  const toast = document.createElement('div');
  toast.id = 'kt-toast';
  toast.role = 'status';
  document.body.append(toast);
  return toast;
}

export function installToast(): void {
  kt2().hudShowToast = (text) => {
    const toast = byId('kt-toast') ?? addToast();
    toast.textContent = text;
    toast.hidden = false;
    clearTimeout(hiding);
    hiding = setTimeout(() => (toast.hidden = true), SHOWN_MS);
  };
}
