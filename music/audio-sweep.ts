import { removeAudio, savedAudioIds } from '../browser/media/audio-files.ts';
import { musicLibrary, musicPlaylists, recentSongs } from '../browser/records/music-lists.ts';
import { player } from './player.ts';

/** An import keeps the bytes before it lists the song, perhaps in another tab. */
const ARRIVES_WITHIN_MS = 5 * 60_000;

/** Frees the phone of songs that no list holds any more: those just dropped, and what earlier visits have left. */
export async function sweepAudio(dropped: string[] = []): Promise<void> {
  const lists = [musicLibrary.read(), recentSongs.read(), player.queue, ...musicPlaylists.read().map(({ tracks }) => tracks)];
  const held = new Set(lists.flat().map(({ id }) => id));
  const isLeftOver = (id: string) => held.size > 0 && importedAt(id) < Date.now() - ARRIVES_WITHIN_MS;
  try {
    const unheld = (await savedAudioIds()).filter((id) => !held.has(id) && (dropped.includes(id) || isLeftOver(id)));
    if (unheld.length) await removeAudio(unheld);
  } catch (error) {
    console.warn('[Music] sweep', error);
  }
}

const importedAt = (id: string) => Number(id.split('_')[1]);
