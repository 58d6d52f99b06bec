/*
 * Lets the driver choose a profile picture, keeps it in the phone's storage and shows it. A click
 * on the picture or its pencil opens a hidden file input, whose change leads to shrinking, saving
 * and showing. Wiring runs several times to catch elements drawn late, and marks on the elements
 * keep it from doubling.
 */
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { readPhoto } from '../../browser/media/photo-file.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { deviceStore } from '../../browser/storage.ts';
import { showToast } from '../../ui/toast.ts';

const KEY = 'kt_user_profile_settings_v1';
const LOOK_AGAIN_MS = [500, 1500];
const LONGEST_SIDE = 512;
const SHAPE = 'width:100%;height:100%;object-fit:cover;border-radius:50%';

const stored = () => deviceStore.readJson<{ avatar?: string }>(KEY) ?? {};

function show(avatar: string): void {
  const place = byId('ktProfAvatar');
  if (place) render(html`<img src=${avatar} alt="Profile avatar" style=${SHAPE} />`, place);
}

/** Keeps the chosen picture, made small enough for the phone's storage, as the driver's. */
async function pick({ files }: HTMLInputElement): Promise<void> {
  const file = files?.[0];
  if (!file) return;
  const avatar = await readPhoto(file, LONGEST_SIDE).catch(() => null);
  // The other settings under this key are written back with the picture, or they would be lost.
  // Nothing is shown as changed unless saving worked.
  if (!avatar || !deviceStore.writeJson(KEY, { ...stored(), avatar })) {
    showToast("That picture can't be saved.", { isWarning: true });
    return;
  }
  show(avatar);
  const status = byId('ktEyeStatus');
  if (status) status.textContent = 'Avatar updated.';
}

/** Whatever opens the chooser, the same file can be chosen again. */
function wire(element: HTMLElement | null, mark: string, input: HTMLInputElement): boolean {
  // False for a missing element as well as for one wired earlier.
  if (!element || element.dataset[mark]) return false;
  element.dataset[mark] = '1';
  element.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    // Browsers report a change only if the choice differs from the last, so it is emptied before
    // opening.
    input.value = '';
    input.click();
  });
  return true;
}

function wireAll(): void {
  const input = byId<HTMLInputElement>('ktAvatarInput');
  if (!input) return;
  wire(byId('ktAvatarEditPencil'), 'wired', input);
  // The input gets its listener only when the picture is first wired; otherwise each further look
  // would add one, and a choice would be saved repeatedly.
  if (!wire(byId('ktProfAvatar'), 'avatarWired', input)) return;
  input.addEventListener('change', () => void pick(input));
  const { avatar } = stored();
  if (avatar) show(avatar);
}

/** For pages that show the driver's picture; some draw it late. */
export function installAvatarPicker(): void {
  window.KT_pickProfileAvatar = pick;
  whenReady(wireAll);
  for (const ms of LOOK_AGAIN_MS) setTimeout(wireAll, ms);
}
