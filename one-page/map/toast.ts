import './toast.css';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';

/* Differs from the toast of the other pages: modules of every concern reach it as a member of `KT2`. */

const SHOWN_MS = 3000;

interface Notice {
  text: string;
  mustBeRead: boolean;
}

let hiding: ReturnType<typeof setTimeout> | undefined;
let shown: Notice | undefined;
let waiting: Notice[] = [];

function addToast(): HTMLElement {
  const toast = document.createElement('div');
  toast.id = 'kt-toast';
  toast.role = 'status';
  document.body.append(toast);
  return toast;
}

function showNext(): void {
  const toast = byId('kt-toast') ?? addToast();
  shown = waiting.shift();
  toast.textContent = shown?.text ?? toast.textContent;
  toast.hidden = !shown;
  clearTimeout(hiding);
  if (shown) hiding = setTimeout(showNext, SHOWN_MS);
}

/** A newer notice takes the place of the one before, unless that has to be read; an empty one only ends that. */
export function installToast(): void {
  kt2().hudShowToast = (text, mustBeRead = false) => {
    waiting = [...waiting.filter((notice) => notice.mustBeRead), ...(text ? [{ text, mustBeRead }] : [])];
    if (!shown?.mustBeRead) showNext();
  };
}
