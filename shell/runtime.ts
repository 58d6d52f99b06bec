/*
 * Keeps the app's current view in a stored state and moves between views. A tap on a nav element
 * is turned into a view by `viewOf`; `go` then records it and opens a surface or another page. On
 * page load and on `pageshow` it goes the other way: the path decides the view, which is stored
 * and marked in the bar. State changes pass through `write`, which stores them and announces
 * `kt:state`.
 */
import { barePath, freshAddress, pageAddress } from '../browser/page/addresses.ts';
import { announce } from '../browser/events.ts';
import { whilePageLasts } from '../browser/page/page-life.ts';
import { whenReady } from '../browser/page/ready.ts';
import { type RuntimeState, storedRuntimeState, storeRuntimeState } from '../browser/records/runtime-state.ts';
import { openSurface } from '../ui/open-surface.ts';
import { hopTo } from '../ui/page-hop.ts';

const NAV_ELEMENTS = '.kt-shell-nav-item, .kt-nav-btn';

/**
 * `map` and `eye` share an address because `go` opens them as surfaces and doesn't load a page for
 * them.
 */
const ROUTES = {
  map: '/kt',
  eye: '/kt',
  search: '/korvel-tambo-shell/search-v2',
  openDrive: '/korvel-tambo-shell/open-drive',
  profile: '/korvel-tambo-shell/profile',
  routePicker: '/korvel-tambo-shell/route-picker',
  roadFeed: '/korvel-tambo-shell/road-feed',
  music: '/korvel-tambo-shell/music-v2',
  achievements: '/korvel-tambo-shell/achievements',
} as const;

export type View = keyof typeof ROUTES;

/** What a tapped or marked element leads to: the page name in its `data-target`, else its link. */
interface Lead {
  target: string;
  link: string;
}

/**
 * Matched as parts of the target, so "search-v2" gives `search`. A target without these words,
 * such as "road-feed", gives null and its tap is left alone.
 */
const VIEW_WORDS = [
  ['eye-view', 'eye'],
  ['search', 'search'],
  ['open-drive', 'openDrive'],
  ['profile', 'profile'],
] as const;

/**
 * True for "/kt" anywhere, or for "map" or "map.html" at the end or right before a query or hash;
 * "map-v10" doesn't match.
 */
const namesMap = (address: string) => /\/kt|map(\.html)?([?#]|$)/.test(address);

/** The view that a nav element leads to, or null for elements that are none of the runtime's business. */
export function viewOf({ target, link }: Lead): View | null {
  // The link counts for the map alone; the other views are told from the target.
  if (namesMap(target) || namesMap(link)) return 'map';
  return VIEW_WORDS.find(([word]) => target.includes(word))?.[1] ?? null;
}

/** The view that a page shows, told from its path; null for pages that the table doesn't know. */
export function viewOfPath(path: string): View | null {
  if (/\/(kt|map)$/.test(path)) return 'map';
  // Compares by last part: "/korvel-tambo-shell/search-v2" contains "/search-v2" and so gives
  // `search`. The "/kt" entries are skipped, as a path merely containing "/kt" would match them;
  // the result is therefore never `eye`.
  const page = (Object.entries(ROUTES) as Array<[View, string]>).find(
    ([, address]) => address !== ROUTES.map && path.includes(address.slice(address.lastIndexOf('/'))),
  );
  return page?.[0] ?? null;
}

function leadOf(element: Element): Lead {
  return { target: element.getAttribute('data-target') ?? '', link: element.getAttribute('href') ?? '' };
}

function createRuntime() {
  const defaults: RuntimeState = {
    view: 'map',
    previousView: null,
    eyeActive: false,
    route: null,
    destination: null,
    selectedRoute: null,
    searchQuery: '',
    profile: null,
    openDrive: null,
    updatedAt: Date.now(),
  };

  // Reads the store afresh on each call, with the defaults filling in fields that the stored state
  // lacks.
  const read = (): RuntimeState => ({ ...defaults, ...storedRuntimeState() });

  // Stores before announcing, so a listener that reads the state finds the new one.
  const write = (patch: Partial<RuntimeState>): RuntimeState => {
    const next = { ...read(), ...patch, updatedAt: Date.now() };
    storeRuntimeState(next);
    announce('kt:state', next);
    return next;
  };

  const go = (view: string): void => {
    // The argument is worked out before `write` runs, so `previousView` still gets the view being
    // left.
    write({ previousView: read().view, view, eyeActive: view === 'eye' });
    if (view === 'map' || view === 'eye') openSurface(view);
    else if (Object.hasOwn(ROUTES, view)) void hopTo(pageAddress(ROUTES[view as View]));
  };

  const syncActiveNav = (): void => {
    // A path that the table doesn't know keeps the last stored view, or `map` if that is empty.
    const view = viewOfPath(barePath(location.pathname)) ?? (read().view || 'map');
    write({ view, eyeActive: view === 'eye' });
    for (const element of document.querySelectorAll(NAV_ELEMENTS)) {
      // An element without a view gives null, which never equals the current view, so it stays
      // unmarked.
      element.classList.toggle('active', viewOf(leadOf(element)) === view);
    }
  };

  const wireNav = (): void => {
    document.addEventListener(
      'click',
      (event) => {
        // Wider than the elements that get marked: anything with a `data-target` can lead to a
        // view.
        const element = event.target instanceof Element && event.target.closest(`${NAV_ELEMENTS}, [data-target]`);
        const view = element && viewOf(leadOf(element));
        if (!view) return;
        event.preventDefault();
        // Capturing at the document comes before handlers on the element itself, and stopping here
        // keeps them from acting on the same tap.
        event.stopImmediatePropagation();
        go(view);
      },
      { capture: true, signal: whilePageLasts() },
    );
  };

  return {
    version: 'clean-runtime-v1',
    fresh: freshAddress,
    read,
    write,
    go,
    // Clears the routes too, since they belonged to the former destination.
    setDestination: (destination: unknown) => write({ destination, selectedRoute: null, route: null }),
    setRoute: (route: unknown) => write({ route, selectedRoute: route }),
    syncActiveNav,
    wireNav,
  };
}

declare global {
  interface Window {
    KTRuntime?: ReturnType<typeof createRuntime>;
  }
  interface WindowEventMap {
    'kt:state': CustomEvent<RuntimeState>;
  }
}

export function installRuntime(): void {
  document.documentElement.dataset.ktRuntimeLoaded = '1';
  const runtime = createRuntime();
  window.KTRuntime = runtime;
  // The nav elements must be in the document before they can be marked, so both steps wait for it.
  whenReady(() => {
    runtime.wireNav();
    runtime.syncActiveNav();
  });
  // Pages restored from the back-forward cache come back with the marks they had.
  window.addEventListener('pageshow', runtime.syncActiveNav, { signal: whilePageLasts() });
}
