import { kt2 } from '../../browser/kt2.ts';
import { chatPanel } from './chat.ts';
import type { List } from './list.ts';
import { driverPictures } from './pictures.ts';
import { threadsList } from './threads-list.ts';

const LOAD_AGAIN_MS = 15_000;

/** The driver's conversations for a page that shows them in a place of its own, and only while it is unlocked. */
export function installMessagesInCenter(): void {
  let chat: ReturnType<typeof chatPanel> | undefined;
  let shown: { threads: List<unknown>; element: HTMLElement } | undefined;
  const pictures = driverPictures(() => shown?.threads.redraw());
  const load = () => {
    if (shown?.element.isConnected && !document.hidden) void shown.threads.load();
  };

  kt2().messagesShow = (element) => {
    const openChat = (id: string, name: string) => chat!.openChat(id, name);
    shown = { element, threads: threadsList({ element, pictures, openChat }) };
    chat ??= chatPanel(load);
    load();
  };
  kt2().messagesHide = () => {
    shown = undefined;
    chat?.closeChat();
  };
  setInterval(load, LOAD_AGAIN_MS);
}
