/*
 * Draws the Open Drive screen and runs its search for loops. What the driver has picked lives in
 * choice, the state of the search in found, and renderScreen draws the whole page anew from both
 * after each change. A change of choice empties found; odGenerateRoutes fills it again through
 * generateLoops, and a card's button hands its loop to odSelect. The counter asked ties each
 * answer to its search, so a late one cannot overwrite newer state.
 */
import './open-drive.css';
import './route-sheet.css';
import { html, nothing, render } from 'lit-html';
import { kt2, provide } from '../../browser/kt2.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { CATEGORIES, type Category, type Duration, DURATIONS, generateLoops, type LoopRoute } from './loops.ts';

/* Differs from the Open Drive page: the drive is a loop, chosen among three, and starts on the same page. */

const REDRAW_MS = 100;

/**
 * Holds entries of the two lists themselves, not copies, since the duration pills are compared by
 * identity.
 */
const choice: { category: Category; duration: Duration } = { category: CATEGORIES[0], duration: DURATIONS[1] };
/**
 * The mark is an index into loops and means nothing for another list, so both are always replaced
 * together; -1 marks none.
 */
const found: { loops: LoopRoute[]; isSearching: boolean; marked: number } = { loops: [], isSearching: false, marked: -1 };
/** Of the last search; an older one shows nothing any more. */
let asked = 0;

/**
 * Needs a list with at least one entry. For the four durations the index runs from 0 to 3, as
 * Math.random stays below 1.
 */
const anyOf = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]!;

/**
 * A tap on the card only marks it and redraws. The start button lies inside the card, so it stops
 * its event; otherwise starting a drive would mark the card as well.
 */
const card = (loop: LoopRoute, i: number) => html`
  <article
    class="kt-od-card"
    data-route-idx=${i}
    style="--colour: ${loop.category.colour}; ${i === found.marked ? `border-color: ${loop.category.colour}` : ''}"
    @click=${() => {
      found.marked = i;
      renderScreen();
    }}
  >
    <div class="kt-mini-route-map" data-preview-kind="opendrive" data-idx=${i}></div>
    <div class="kt-rp-what">
      <span>Route ${i + 1}<small>${loop.category.icon} ${loop.distanceMi} mi</small></span>
      <b>${loop.durationMins} min</b>
    </div>
    <button
      class="kt-od-start-btn"
      data-route-idx=${i}
      @click=${(event: Event) => {
        event.stopPropagation();
        void kt2().odSelect?.(loop);
      }}
    >
      Start Drive ➤
    </button>
  </article>
`;

const durations = () => html`
  <div id="od-duration-row">
    ${DURATIONS.map(
      (duration) => html`<button
        class="kt-pill ${duration === choice.duration ? 'active' : ''}"
        data-dur=${duration.minutes}
        @click=${() => choose({ duration })}
      >
        ${duration.label}
      </button>`,
    )}
  </div>
`;

const categories = () => html`
  <div id="od-category-grid">
    ${CATEGORIES.map(
      (category) => html`<button
        class=${category.id === choice.category.id ? 'active' : ''}
        style="--colour: ${category.colour}"
        data-cat=${category.id}
        @click=${() => choose({ category })}
      >
        <span>${category.icon}</span><b>${category.name}</b><small>${category.words}</small>
      </button>`,
    )}
  </div>
`;

/** A loop that is under way can be given up for the shortest way back. */
const wayBack = () =>
  kt2().odIsRunning?.()
    ? html`<button class="kt-button quiet" @click=${() => kt2().odReturnToStart?.().catch((error: Error) => kt2().hudShowToast?.(error.message))}>
        Back to where I started
      </button>`
    : nothing;

/**
 * Does nothing while the screen is not in the document; choice and found keep their values for the
 * next drawing.
 */
function renderScreen(): void {
  const screen = document.querySelector('.kt-opendrive-screen');
  if (!screen) return;
  // The switcher puts the way back into the screen itself.
  let page = screen.querySelector<HTMLElement>('.kt-od');
  // The div is made once and found again by its class later, so lit-html updates it in place and
  // leaves the rest of the screen alone.
  if (!page) screen.append((page = Object.assign(document.createElement('div'), { className: 'kt-od' })));
  const { loops, isSearching } = found;
  render(
    html`<header class="kt-page-head">
        <div><h1>Open Drive</h1><small>No destination. Just drive.</small></div>
      </header>
      <div class="kt-page">
        ${wayBack()}
        <button id="od-surprise-btn" class="kt-button quiet" @click=${() => kt2().odSurprise?.()}>✨ Surprise Me</button>
        <h2>HOW LONG?</h2>
        ${durations()}
        <h2>CHOOSE YOUR VIBE</h2>
        ${categories()}
        <section id="od-routes-section" ?hidden=${!loops.length}>
          <h2>ROUTES FOR YOU</h2>
          <div id="od-routes-list">${loops.map(card)}</div>
        </section>
        <button id="od-generate-btn" class="kt-button" ?hidden=${isSearching || loops.length > 0} @click=${odGenerateRoutes}>
          🛣️ Generate Routes
        </button>
        <p id="od-loading" ?hidden=${!isSearching}>Finding routes from your location...</p>
      </div>`,
    page,
  );
  // The boxes for the small maps exist only once the cards are rendered, and their data-idx counts
  // in the order of loops, so this has to come after render.
  const list = page.querySelector('#od-routes-list');
  if (list && loops.length) kt2().renderMiniRoutePreviews?.(list, loops);
}

/** Routes for another choice are none for this one. */
function choose(change: Partial<typeof choice>): void {
  // Only a category with minutes of its own finds a match: Quick Drive brings the 30 min entry.
  // With no category in the change, undefined matches no duration.
  const ownDuration = DURATIONS.find(({ minutes }) => minutes === change.category?.minutes);
  // The category's own duration is assigned last and so beats one in the same change, as when
  // odSurprise draws Quick Drive with 2 hr. Without a match, Object.assign skips the undefined.
  Object.assign(choice, change, ownDuration && { duration: ownDuration });
  // Outdates a search still under way, whose loops would belong to the former choice.
  asked += 1;
  Object.assign(found, { loops: [], isSearching: false, marked: -1 });
  renderScreen();
}

async function odGenerateRoutes(): Promise<void> {
  const { lat, lng } = driverPlace() ?? {};
  if (!lat || !lng) {
    kt2().hudShowToast?.('Waiting for GPS...');
    return;
  }
  // Raised before the wait and compared after it, so only the latest search may write its result.
  asked += 1;
  const mine = asked;
  Object.assign(found, { loops: [], isSearching: true, marked: -1 });
  renderScreen();
  document.querySelector('#od-loading')?.scrollIntoView({ block: 'nearest' });
  // generateLoops catches the failure of each loop itself and then gives fewer or none, so the
  // lines below are reached and the loading text goes away.
  const loops = await generateLoops({ lat, lng }, choice.category, choice.duration);
  // Whoever raised the counter has already set isSearching as it should be, so nothing needs
  // resetting here.
  if (mine !== asked) return;
  Object.assign(found, { loops, isSearching: false });
  renderScreen();
  if (loops.length) document.querySelector('#od-routes-section')?.scrollIntoView({ block: 'start' });
  else kt2().hudShowToast?.('Could not generate routes. Check connection.');
}

function odSurprise(): void {
  choose({ category: anyOf(CATEGORIES), duration: anyOf(DURATIONS) });
  // The search reads choice when the timer fires, so a pill or category tapped within these 100 ms
  // still counts.
  setTimeout(odGenerateRoutes, REDRAW_MS);
}

/** Shown anew, the screen lets the driver search again, since they may be elsewhere. */
const openScreen = () => choose({});

/**
 * Both list functions and the screen event lead to openScreen, which keeps the category and
 * duration but drops the loops found.
 */
export function installOpenDrive(): void {
  provide({ odLoadList: openScreen, odRenderList: openScreen, odSurprise, odFilter: () => {} });
  window.addEventListener('kt:screen:opendrive', openScreen);
  console.log('[OpenDrive] Loop route generator loaded');
}
