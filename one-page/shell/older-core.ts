/*
 * Adds profile, search, places, route, drive, feed, music and navigation functions to window.KT.
 * No record is held in memory: a change reads the whole record through get, alters it and writes
 * it back through set, so the next reader, on this page or another, finds the result in storage.
 * Once the document is parsed, init writes the records that are still absent. The navigation bar
 * and goBack take their addresses from the same table of pages.
 */
import { PLACES_KEY } from '../../browser/records/one-page-lists.ts';
import { deviceStore } from '../../browser/storage.ts';
import { own } from '../../lib/own.ts';

/*
 * The shell's earlier shared core, for pages elsewhere that still load it by name. Everything lies in device storage, and
 * each getter falls back to the record's default.
 */

type Fields = Record<string, unknown>;
/**
 * Ids differ in kind: the starting places have words, places.add makes 'p_' texts, and the
 * persistence bridge puts numbers into the same list. They are compared strictly.
 */
type Item = Fields & { id?: unknown };

/**
 * A place with this address and no coordinates is one that nobody has filled in, and the driver
 * store is expected to leave it out.
 */
const place = (id: string, label: string) => ({ id, label, address: 'City, ST', lat: null, lng: null });

/**
 * The type of each record is taken from its start, so the casts widen what a bare null or empty
 * list would fix too narrowly. init walks this table, so a record added here is also written at
 * the first start.
 */
const RECORDS = {
  profile: {
    key: 'kt_profile',
    start: {
      name: '',
      motto: '',
      level: 1,
      xp: 0,
      xpMax: 100,
      miles: 0,
      trips: 0,
      hours: 0,
      rating: 5,
      vehicle: 'Your Vehicle',
      voice: 'Your Voice',
      personality: 'Supportive',
      achievements: [] as unknown[],
      avatar: null as string | null,
    },
  },
  searchHistory: { key: 'kt_search_history', start: [] as Item[] },
  savedPlaces: {
    key: PLACES_KEY,
    start: [place('home', 'Home'), place('work', 'Work'), place('family', 'Family'), place('gym', 'Gym')] as Item[],
  },
  routeState: {
    key: 'kt_route_state',
    start: {
      origin: null as unknown,
      destination: null as unknown,
      selectedRoute: null as unknown,
      routes: [] as unknown[],
      preferences: { avoidHighways: false, avoidTolls: false, avoidFerries: false, preferScenic: false } as Fields,
    },
  },
  driveState: { key: 'kt_drive_state', start: { mode: null as unknown, duration: 30, active: false, startTime: null as number | null } },
  feedState: { key: 'kt_feed_state', start: { posts: [] as Item[], hazards: [] as Item[], trainingEvents: [] as Item[] } },
  musicState: {
    key: 'kt_music_state',
    start: {
      currentTrack: null as unknown,
      isPlaying: false,
      volume: 0.7,
      smartVolume: true,
      autoResume: true,
      hapticSync: false,
      source: 'spotify',
      playlists: [] as unknown[],
      likedSongs: [] as unknown[],
    },
  },
  navState: { key: 'kt_nav_state', start: { currentPage: 'profile', previousPage: null as string | null } },
};

type Name = keyof typeof RECORDS;
type RecordOf<N extends Name> = (typeof RECORDS)[N]['start'];

/**
 * The clone matters because addMiles and confirmHazard alter what they get; without it they would
 * alter the defaults themselves. A stored record is taken as it is and not filled up with fields
 * that only the default has.
 */
const get = <N extends Name>(name: N): RecordOf<N> => deviceStore.readJson<RecordOf<N>>(RECORDS[name].key) ?? structuredClone(RECORDS[name].start);
const set = <N extends Name>(name: N, value: RecordOf<N>) => void deviceStore.writeJson(RECORDS[name].key, value);
/**
 * The merge is one level deep: a nested object in the fields replaces the old one whole.
 */
const change = <N extends Name>(name: N, fields: Partial<RecordOf<N>>) => set(name, { ...get(name), ...fields });

const MOST_SEARCHES = 20;

/**
 * From the default profile, 12.5 miles give 125 points: level 2 with 25 of 150. 30 miles give 300
 * points: level 2 with 200 of 150, and the next level waits for the next call.
 */
function addMiles(miles: number): void {
  const profile = get('profile');
  profile.miles += miles;
  // Each call rounds down by itself, so 0.25 miles add 2 points and the remaining half is not
  // carried over.
  profile.xp += Math.floor(10 * miles);
  // One level at a time, however long the way.
  if (profile.xp >= profile.xpMax) {
    profile.level += 1;
    // The old limit has to be taken off before the next line raises it.
    profile.xp -= profile.xpMax;
    profile.xpMax = Math.floor(1.5 * profile.xpMax);
  }
  set('profile', profile);
}

/**
 * The newest comes first and the slice drops the oldest. The same search made twice is listed
 * twice.
 */
const addSearch = (item: Item) => set('searchHistory', [{ ...item, timestamp: Date.now() }, ...get('searchHistory')].slice(0, MOST_SEARCHES));

/**
 * An unknown id changes nothing in the lists. Confirming the same hazard again adds another
 * training event.
 */
function confirmHazard(id: unknown): void {
  const feed = get('feedState');
  const hazard = feed.hazards.find((one) => one.id === id);
  if (hazard) {
    hazard['confirmed'] = true;
    // Copied after the mark is set, so the event says confirmed too.
    feed.trainingEvents.push({ ...hazard, confirmedAt: Date.now() });
  }
  set('feedState', feed);
}

/**
 * The outer call only fixes the field; the stored value is read when the returned function runs.
 */
const flip = (field: 'isPlaying' | 'smartVolume' | 'autoResume' | 'hapticSync') => () => change('musicState', { [field]: !get('musicState')[field] });

const PAGES: Partial<Record<string, string>> = {
  profile: '/korvel-tambo-shell/profile',
  search: '/korvel-tambo-shell/search-v2',
  routePicker: '/korvel-tambo-shell/route-picker',
  openDrive: '/korvel-tambo-shell/open-drive',
  roadFeed: '/korvel-tambo-shell/road-feed',
  music: '/korvel-tambo-shell/music-v2',
  map: '/kt',
};
/**
 * A page that the table doesn't list leads to the root.
 */
const pageUrl = (page: string) => own(PAGES, page) ?? '/';

/**
 * The first entry of each row must be a key of PAGES, or its link leads to the root.
 */
const LINKS = [
  ['map', '🧭', 'Map'],
  ['search', '🔍', 'Search'],
  ['openDrive', '🌀', 'Drive'],
  ['roadFeed', '🛣️', 'Feed'],
  ['profile', '👤', 'Profile'],
] as const;

/**
 * To be called once for a page, since each call appends another bar with the same id.
 */
function renderNav(activePage: string): void {
  const bar = Object.assign(document.createElement('nav'), { id: 'kt-shared-nav' });
  bar.style.cssText =
    'position:fixed;z-index:1000;inset:auto 0 0;height:64px;display:flex;background:#150a26;border-top:1px solid rgba(168,85,247,.38)';
  for (const [id, icon, name] of LINKS) {
    const link = Object.assign(document.createElement('a'), { href: pageUrl(id), textContent: `${icon} ${name}` });
    const isActive = id === activePage;
    link.dataset['nav'] = id;
    link.classList.toggle('active', isActive);
    const colours = isActive ? 'color:#fff;background:#7b18ff' : 'color:#c9bddb';
    link.style.cssText = `flex:1;display:grid;place-items:center;text-decoration:none;font:700 13px system-ui;${colours}`;
    bar.append(link);
  }
  document.body.append(bar);
  // Keeps the end of the page clear of the fixed bar, which is 64 pixels high, with 16 to spare.
  document.body.style.paddingBottom = '80px';
}

function init(): void {
  // Only absent records are written, so running init again leaves the driver's data alone.
  for (const name of Object.keys(RECORDS) as Name[]) if (deviceStore.readJson(RECORDS[name].key) === null) set(name, RECORDS[name].start);
  deviceStore.writeJson('kt_app_version', '1.0.0');
}

const core = {
  init,
  profile: {
    get: () => get('profile'),
    set: (profile: RecordOf<'profile'>) => set('profile', profile),
    update: (patch: Partial<RecordOf<'profile'>>) => change('profile', patch),
    addMiles,
    // A trip counts as half an hour whatever it took: four trips add 2 hours.
    addTrip: () => change('profile', { trips: get('profile').trips + 1, hours: get('profile').hours + 0.5 }),
  },
  search: { getHistory: () => get('searchHistory'), add: addSearch, clear: () => set('searchHistory', []) },
  places: {
    getAll: () => get('savedPlaces'),
    // The new id comes after the spread and replaces one that the item brings along.
    add: (item: Item) => set('savedPlaces', [...get('savedPlaces'), { ...item, id: `p_${Date.now()}` }]),
    remove: (id: unknown) =>
      set(
        'savedPlaces',
        get('savedPlaces').filter((item) => item.id !== id),
      ),
  },
  route: {
    get: () => get('routeState'),
    setDestination(destination: Fields) {
      change('routeState', { destination });
      // The type stands before the spread, so a destination with a type of its own keeps it.
      addSearch({ type: 'destination', ...destination });
    },
    setOrigin: (origin: unknown) => change('routeState', { origin }),
    selectRoute: (selectedRoute: unknown) => change('routeState', { selectedRoute }),
    // The other preferences are copied along because change would otherwise drop them.
    setPreference: (key: string, value: unknown) =>
      change('routeState', { preferences: { ...get('routeState').preferences, [key]: value } }),
  },
  drive: {
    get: () => get('driveState'),
    start: (mode: unknown, duration: number) => set('driveState', { mode, duration, active: true, startTime: Date.now() }),
    // Mode, duration and start time stay readable after the drive.
    stop: () => change('driveState', { active: false }),
  },
  feed: {
    get: () => get('feedState'),
    addPost: (post: Item) =>
      change('feedState', { posts: [{ ...post, id: `post_${Date.now()}`, timestamp: Date.now() }, ...get('feedState').posts] }),
    addHazard: (hazard: Item) =>
      change('feedState', {
        hazards: [{ ...hazard, id: `haz_${Date.now()}`, timestamp: Date.now(), confirmed: false }, ...get('feedState').hazards],
      }),
    confirmHazard,
  },
  music: {
    get: () => get('musicState'),
    setTrack: (currentTrack: unknown) => change('musicState', { currentTrack }),
    togglePlay: flip('isPlaying'),
    toggleSmartVolume: flip('smartVolume'),
    toggleAutoResume: flip('autoResume'),
    toggleHapticSync: flip('hapticSync'),
    setSource: (source: string) => change('musicState', { source }),
  },
  nav: {
    get: () => get('navState'),
    // Only one step back is remembered: from profile to map to music leaves map as the previous
    // page.
    setPage: (page: string) => set('navState', { previousPage: get('navState').currentPage, currentPage: page }),
    goBack() {
      const { previousPage } = get('navState');
      if (previousPage) location.href = pageUrl(previousPage);
    },
    pageUrl,
  },
  renderNav,
};

const page = window as { KT?: object };
// An existing KT object is extended and not replaced, so whoever holds it sees the additions, and
// members such as auth stay.
page.KT = Object.assign(page.KT ?? {}, core);
if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', init);
else init();
