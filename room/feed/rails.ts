import { byId } from '../../browser/dom.ts';
import { modeLook } from './mode-looks.ts';
import { clipEntryHref, type FeedPost } from './post.ts';
import { filteredClips, filteredPins, state } from './state.ts';
import { makeOriginalClipTile, makeOriginalPinTile } from './tiles.ts';

type RailKind = 'pins' | 'clips';

const SECTIONS = { pins: 'pinnedSection', clips: 'clipsSection' };
const ROWS = { pins: 'pinsRow', clips: 'clipsRow' };
const MODE_CLASSES = ['mode-all', 'mode-social', 'mode-friends', 'mode-work'];

/** How far into the first or last copy of the clips one may scroll before the row moves on by a copy, in copies. */
const WRAP_BELOW = 0.45;
const WRAP_ABOVE = 1.55;

function setMode(section: HTMLElement, mode: string): void {
  section.classList.remove(...MODE_CLASSES);
  section.classList.add(`mode-${modeLook('section', mode)}`);
}

/** The look of the page's own sections follows the chosen tab. */
export function applySectionMode(): void {
  const tab = document.querySelector<HTMLElement>('.moonItem.active');
  const mode = tab?.dataset.mode || state.mode;
  for (const id of Object.values(SECTIONS)) {
    const section = byId(id);
    if (section) setMode(section, mode);
  }
}

export function renderPins(): void {
  const [section, row] = [byId(SECTIONS.pins), byId(ROWS.pins)];
  if (!section || !row) return;
  const pins = filteredPins();
  section.classList.add('is-visible');
  section.classList.toggle('drawer-open', pins.length > 0);
  row.replaceChildren(...pins.map(makeOriginalPinTile));
}

export function renderClips(): void {
  const [section, row] = [byId(SECTIONS.clips), byId(ROWS.clips)];
  if (!section || !row) return;
  const clips = filteredClips();
  section.classList.toggle('is-visible', clips.length > 0);
  section.classList.toggle('drawer-open', clips.length > 0);
  fillClips(row, clips);
}

/** The clips three times over: whoever scrolls stays in the middle copy and never meets an end. */
function fillClips(row: HTMLElement, clips: FeedPost[]): void {
  const isEndless = clips.length > 1;
  row.replaceChildren(
    ...(isEndless ? [...clips, ...clips, ...clips] : clips).map((clip) => {
      const tile = makeOriginalClipTile(clip);
      const address = clipEntryHref(clip);
      if (address) tile.addEventListener('click', () => void (location.href = address));
      return tile;
    }),
  );
  if (!isEndless) return;
  const third = () => row.scrollWidth / 3;
  requestAnimationFrame(() => {
    if (row.dataset.loopPositioned || third() === 0) return;
    row.dataset.loopPositioned = '1';
    row.scrollLeft = third();
  });
  if (row.dataset.loopReady) return;
  row.dataset.loopReady = '1';
  row.addEventListener(
    'scroll',
    () => {
      const copy = third();
      if (copy === 0) return;
      if (row.scrollLeft < copy * WRAP_BELOW) row.scrollLeft += copy;
      else if (row.scrollLeft > copy * WRAP_ABOVE) row.scrollLeft -= copy;
    },
    { passive: true },
  );
}

/** A section between posts: a copy of the page's own, ids and all, so that it looks the same. */
export function makeRepeatSection(kind: RailKind, posts: FeedPost[]): HTMLElement {
  const model = byId(SECTIONS[kind]);
  const section = (model?.cloneNode() ?? document.createElement('section')) as HTMLElement;
  section.classList.add('section', 'is-visible', 'drawer-open');
  if (!model) return section;
  // Without the model's tiles: their videos would begin to load.
  for (const part of model.children) section.append(part.cloneNode(part.id !== ROWS[kind]));
  section.classList.add('krLiteralSectionClone');
  delete section.dataset.snapBound;
  setMode(section, state.mode);
  section.querySelector('.section-head')?.addEventListener('click', (event) => {
    event.preventDefault();
    section.classList.toggle('drawer-open');
  });
  const row = section.querySelector<HTMLElement>(`#${ROWS[kind]}`);
  if (!row) return section;
  delete row.dataset.loopPositioned;
  delete row.dataset.loopReady;
  if (kind === 'pins') row.append(...posts.map(makeOriginalPinTile));
  else fillClips(row, posts);
  return section;
}
