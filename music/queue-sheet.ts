/*
 * Shows the play queue in a sheet, drawn afresh at each opening and not updated while open, where
 * the driver can jump to a song or clear everything.
 */
import { render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { emptyText } from '../ui/empty-text.ts';
import { openSheet } from '../ui/sheet.ts';
import { showToast } from '../ui/toast.ts';
import { sweepAudio } from './audio-sweep.ts';
import { clearQueue, player, setQueue } from './player.ts';
import { songRow } from './song-row.ts';

export function installQueueSheet(): void {
  const sheet = byId<HTMLDialogElement>('queueSheet')!;
  byId('openQueue')!.addEventListener('click', () => {
    const { queue, index } = player;
    const rows = queue.map(({ title, artist, duration }, i) =>
      songRow({
        title,
        meta: artist,
        duration,
        isCurrent: i === index,
        onPlay() {
          setQueue(queue, i);
          sheet.close();
        },
      }),
    );
    render(queue.length ? rows : emptyText('Queue is empty'), byId('queueList')!);
    openSheet(sheet);
  });
  byId('clearQueue')!.addEventListener('click', () => {
    clearQueue();
    // Has to come after clearQueue: the sweep reads the queue as it starts, and would still count
    // those songs as held.
    void sweepAudio();
    sheet.close();
    showToast('Queue cleared', { ms: 2500 });
  });
}
