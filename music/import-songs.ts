import { keepStorage, loadAudioFromIDB, removeAudio, saveAudioToIDB } from '../browser/media/audio-files.ts';
import { byId } from '../browser/dom.ts';
import { likedSongs, musicLibrary } from '../browser/records/music-lists.ts';
import { importedTrack, isSameSong, withImported } from '../lib/media/music.ts';
import { randomDigits } from '../lib/random-digits.ts';
import { showToast } from '../ui/toast.ts';
import { sweepAudio } from './audio-sweep.ts';
import { saySaveFailed } from './playlists.ts';

/** Whole files lie in memory meanwhile, and a web view that holds too many is killed. */
const AT_ONCE = 2;
/** Some web views never tell the length of a file that they can't play. */
const LONGEST_PROBE_MS = 5000;

const tracks = (count: number) => `${count} ${count === 1 ? 'track' : 'tracks'}`;

export function installImport(): void {
  const button = byId<HTMLButtonElement>('importMusic')!;
  const chooser = byId<HTMLInputElement>('musicFiles')!;
  const label = button.textContent;
  button.addEventListener('click', () => chooser.click());
  chooser.addEventListener('change', async () => {
    const chosen = [...(chooser.files ?? [])];
    // The same files can be chosen again.
    chooser.value = '';
    if (!chosen.length) return;
    button.disabled = true;
    await importSongs(chosen, (done, all) => void (button.textContent = `Importing ${done} / ${all}`));
    button.disabled = false;
    button.textContent = label;
  });
}

async function importSongs(chosen: File[], onProgress: (done: number, all: number) => void): Promise<void> {
  const files = chosen.filter(({ type }) => type.startsWith('audio/'));
  if (!files.length) return showToast('No audio files selected', { ms: 2500 });
  showToast(`Importing ${tracks(files.length)}...`, { ms: 2500 });
  void keepStorage();

  const left = files.values();
  let done = 0;
  let saved = 0;
  onProgress(done, files.length);
  const importInTurn = async () => {
    for (const file of left) {
      if (await importSong(file)) saved++;
      onProgress(++done, files.length);
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, importInTurn));

  const failed = files.length - saved;
  void sweepAudio();
  if (!failed) showToast(`${tracks(saved)} saved to library`, { ms: 2500 });
  else if (files.length > 1) showToast(`${tracks(saved)} saved to library, ${failed} not`, { ms: 5000, isWarning: true });
}

/** Answers whether the song is in the library, and says why it isn't. */
async function importSong(file: File): Promise<boolean> {
  const bytes = await file.arrayBuffer().catch(() => null);
  if (!bytes) {
    showToast(`Read error: ${file.name}`, { ms: 2500, isWarning: true });
    return false;
  }
  const track = importedTrack(file.name, `local_${Date.now()}_${randomDigits(4)}`, 0);
  const before = musicLibrary.read().find(isSameSong(track));
  // Playlists know a song by its id, too, and one whose bytes were lost is imported again for their sake.
  if (before && !(await loadAudioFromIDB(before.id))) track.id = before.id;
  if (await saveAudioToIDB(track.id, bytes, file.type)) {
    track.duration = await durationOf(file);
    if (musicLibrary.write(withImported(musicLibrary.read(), track))) {
      const liked = likedSongs.read();
      if (before && liked.includes(before.id)) likedSongs.write(liked.map((id) => (id === before.id ? track.id : id)));
      return true;
    }
    await removeAudio([track.id]).catch(() => {});
  }
  saySaveFailed(track.title);
  return false;
}

/** Seconds, or 0 when nobody can tell. */
async function durationOf(file: File): Promise<number> {
  const address = URL.createObjectURL(file);
  const probe = new Audio();
  probe.preload = 'metadata';
  const duration = await new Promise<number>((resolve) => {
    probe.addEventListener('loadedmetadata', () => resolve(Number.isFinite(probe.duration) ? probe.duration : 0));
    probe.addEventListener('error', () => resolve(0));
    setTimeout(() => resolve(0), LONGEST_PROBE_MS);
    probe.src = address;
  });
  probe.removeAttribute('src');
  URL.revokeObjectURL(address);
  return duration;
}
