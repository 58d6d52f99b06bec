/*
 * Ties each `data-action` name to the function that a tap runs. Small builders such as `call`,
 * `show`, `toggle` and `set` return an action for given names, and `inTurn` and `orElse` join
 * actions into one, so that a table row is mostly plain data. The shared object is asked for when
 * the action runs, not when the table is built, so members installed or replaced later are still
 * found. An absent member is skipped through the optional call and gives undefined.
 */
import { byId } from '../../browser/dom.ts';
import { type KT2, kt2 } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';
import type { TransportMode } from './app.ts';
import { stepNightMode } from './night-mode.ts';
import { selectPlace } from './saved-place.ts';
import { shownScreen } from './screens.ts';

/** Members that can be called without more. */
type CalledMember = { [Name in keyof KT2]-?: NonNullable<KT2[Name]> extends () => unknown ? Name : never }[keyof KT2];

/** What an element does when it is tapped, by the name in its `data-action`. */
type Action = (element: HTMLElement) => unknown;

const toast = (text: string): Action => () => kt2().hudShowToast?.(text);
const show = (screen: string): Action => () => kt2().screenShow?.(screen);
/**
 * Hands on what the member returns, which `orElse` depends on. `CalledMember` keeps out members
 * that need arguments, as none are passed here.
 */
const call = (member: CalledMember): Action => () => kt2()[member]?.();
/**
 * Starts each action without waiting for a promise from the one before. It returns nothing itself,
 * so as the first half of `orElse` it would always let the second run too.
 */
const inTurn = (...actions: Action[]): Action => (element) => actions.forEach((act) => act(element));
/** The first that gives a result ends it. */
const orElse = (action: Action, otherwise: Action): Action => (element) => action(element) || otherwise(element);
const log = (text: string): Action => () => console.log(`[Action] ${text}`);

/**
 * Passes on the state of the control as it stands when the action runs. The cast expects an
 * element with `checked`, such as a checkbox; others would pass undefined.
 */
const toggle = (key: string): Action => (element) => kt2().prefToggle?.(key, (element as HTMLInputElement).checked);
/**
 * `value` is a function so that the element is read at the tap. It may also ignore the element, as
 * the mute row does with its fixed 'mute'.
 */
const set = (key: string, value: (element: HTMLElement) => unknown): Action => (element) => kt2().prefSet?.(key, value(element));
/**
 * Undefined when the element has no `data-value`.
 */
const dataValue = ({ dataset }: HTMLElement) => dataset['value'];
const transport = (mode: TransportMode): Action => () => kt2().setTransportMode?.(mode);
/**
 * Takes a function instead of an element, because the panel may not be in the page yet when the
 * table is built. A panel that is not found is left alone.
 */
const closePanel = (find: () => Element | null): Action => () => find()?.classList.remove('active');
const searchInput = () => document.querySelector<HTMLInputElement>('[data-search-input]');

/** A screen that returns to where the driver came from, where the page can do that. */
const showFrom = (screen: string, origin: () => string, otherwise: Action = show(screen)): Action => (element) => {
  // `origin` is called only now, so that a row using `shownScreen` gets the screen in front at the
  // tap. Without `screenShowFrom` the help rows simply show their screen, while the contacts row
  // calls `contactsPageOpen`.
  const { screenShowFrom } = kt2();
  if (screenShowFrom) screenShowFrom(screen, origin());
  else otherwise(element);
};

/**
 * `kt-ar-active` is not the class that `screens.ts` sets for its camera layer. That layer is ended
 * inside `screenShow`; whatever carries this class is stopped here, before the map comes forward.
 */
const toMap: Action = () => {
  if (document.body.classList.contains('kt-ar-active')) kt2().arStop?.();
  kt2().screenShow?.('map');
};

/**
 * Only the body class goes, while the active screen stays marked. `screenShow` in `screens.ts`
 * puts the class back when the map is next shown.
 */
const openMusic: Action = () => {
  document.body.classList.remove('kt-driving-screen');
  kt2().musicCenterOpen?.();
};

const clearSearch: Action = () => {
  // Setting `value` from a script fires no input event, so nothing that listens for typing would
  // empty the results; that is done by hand below.
  const input = searchInput();
  if (input) input.value = '';
  // Empties one container only: the inner list if the page has it, otherwise the whole results
  // element.
  (byId('search-results-list') ?? byId('search-results'))?.replaceChildren();
};

/**
 * The tapped element becomes the one active category and the others lose the mark. Without a
 * `data-category` the filter falls back to 'all'.
 */
const filterDrives: Action = (element) => {
  for (const category of document.querySelectorAll('.kt-drive-category')) category.classList.toggle('active', category === element);
  kt2().odFilter?.(element.dataset['category'] || 'all');
};

/**
 * Without a chosen destination the tap does nothing.
 */
const previewRoute: Action = () => {
  const destination = kt2().routeGetDestination?.();
  if (destination) kt2().routePreview?.(destination);
};

const identity = (mode: string): Action => () => {
  deviceStore.writeText('kt_identity_mode', mode);
  // Makes the notice from the mode itself: 'social' becomes 'Social mode'. The `!` holds because
  // the modes in the table are not empty.
  kt2().hudShowToast?.(`${mode[0]!.toUpperCase()}${mode.slice(1)} mode`);
};

/**
 * Both keys have to go, otherwise a password kept under the other one would outlast the reset.
 */
const forgetMessagePassword: Action = () => {
  for (const key of ['kt2.message.password', 'kt.message.password']) deviceStore.remove(key);
  kt2().hudShowToast?.('Messaging password cleared. Set new password on next unlock.');
};

/**
 * A `Map` finds only the names listed, where a plain object would also answer to inherited ones
 * such as 'constructor'. Several names may share an action, as the music rows do. In the `orElse`
 * rows the second action runs when the member is absent, and also when it returns something falsy;
 * a promise counts as a result. `satisfies` checks that each row is an action, so a misspelt
 * member name in `call` fails when types are checked.
 */
export const ACTIONS: ReadonlyMap<string, Action> = new Map(
  Object.entries({
    'nav-map': toMap,
    'nav-ar': call('toggleArLayer'),
    'nav-search': show('search'),
    'nav-opendrive': inTurn(show('opendrive'), call('odLoadList')),
    'nav-menu': show('settings'),
    'nav-settings': show('settings'),
    'action-profile': inTurn(show('profile'), call('profileLoad')),
    'action-recenter': call('mapRecenter'),
    'action-layers': call('mapCycleLayer'),
    'action-sos': () => void kt2().sosTrigger?.(),
    'action-hazard': call('hazardShowSheet'),

    'search-execute': () => {
      // Only an absent input stops the search; an empty one still passes on its empty text.
      const input = searchInput();
      if (input) kt2().searchQuery?.(input.value);
    },
    'search-clear': clearSearch,
    'search-select-place': selectPlace,
    'dest-start-drive': call('searchStartDrive'),
    'dest-close': closePanel(() => byId('kt-dest-sheet')),
    'route-stop': call('navStopRoute'),
    'route-preview': previewRoute,

    'od-start': call('odStart'),
    'od-favorite': call('odFavorite'),
    'od-surprise': call('odSurprise'),
    'od-stop': call('odStop'),
    'opendrive-start-from-nav': inTurn(show('opendrive'), call('odLoadList')),
    'opendrive-surprise': call('odSurprise'),
    'opendrive-filter': filterDrives,

    'hazard-submit': ({ dataset }) => kt2().hazardSubmit?.(dataset['hazardType'] || 'unknown'),
    'hazard-cancel': closePanel(() => document.querySelector('[data-hazard-panel]')),
    'hazard-close': closePanel(() => document.querySelector('[data-hazard-panel]')),

    'pref-avoid-highways': toggle('avoid_highways'),
    'pref-avoid-tolls': toggle('avoid_tolls'),
    'pref-prefer-scenic': toggle('prefer_scenic'),
    'pref-avoid-traffic': toggle('avoid_traffic'),
    'pref-manage': show('settings'),
    'setting-units': set('units', dataValue),
    'setting-tolls': toggle('avoid_tolls'),
    'setting-highways': toggle('avoid_highways'),
    'setting-ferries': toggle('avoid_ferries'),
    'setting-scenic': toggle('prefer_scenic'),
    'setting-route-pref': set('route_pref', dataValue),
    'setting-voice': toggle('voice_guidance'),
    'setting-eye-awareness': toggle('eye_awareness'),
    'setting-passive': toggle('passive_listening'),
    'setting-traffic': toggle('announce_traffic'),
    'setting-speed-alerts': toggle('speed_limit_alerts'),
    'setting-lanes': toggle('lane_guidance'),
    'setting-ar': toggle('ar_enabled'),
    'setting-objects': toggle('object_detection'),
    'setting-satellite': toggle('satellite_view'),
    'setting-night': stepNightMode,
    'setting-traffic-layer': toggle('traffic_layer'),
    'setting-3d': toggle('3d_buildings'),
    'setting-poi': toggle('poi_labels'),
    'setting-nav-volume': set('nav_volume', (element) => (element as HTMLInputElement).value || dataValue(element)),
    'setting-mute-silent': set('nav_volume', () => 'mute'),
    'setting-saved-places': show('profile'),
    'setting-privacy': call('_openPrivacyPanel'),
    'setting-account': call('_openAccountPanel'),
    'setting-notifications': call('_openNotificationsPanel'),
    'setting-help': showFrom('help', () => 'settings'),

    'profile-edit': inTurn(show('profile'), call('profileLoad')),
    'contacts-page-open': showFrom('contacts', () => shownScreen() ?? 'map', call('contactsPageOpen')),
    'profile-routes': show('profile'),
    'profile-achievements': show('profile'),
    'profile-account': call('_openAccountPanel'),
    'profile-notifications': call('_openNotificationsPanel'),
    'profile-help': showFrom('help', () => shownScreen() ?? 'profile'),
    'profile-customize-eye': show('settings'),
    'eye-expand': toast('Korvel Eye expanded'),
    'view-map': show('map'),
    'sync-close': show('map'),
    'select-destination': show('search'),
    'report-hazard': orElse(call('hazardOpen'), toast('Hazard reporting active')),
    'clear-recent': call('searchClearRecent'),

    music: openMusic,
    'music-center': openMusic,
    'music-center-open': openMusic,
    'open-music': openMusic,
    'profile-music': openMusic,
    'profile-message-center': orElse(call('messageCenterOpen'), toast('Message center loading...')),
    'mode-social': identity('social'),
    'mode-friends': identity('friends'),
    'mode-work': identity('work'),
    'setting-message-pass-reset': forgetMessagePassword,

    'ar-toggle': call('arToggle'),
    'transport-car': transport('car'),
    'transport-bike': transport('bike'),
    'transport-walk': transport('walk'),
    'hazard-report-open': inTurn(log('hazard report'), call('hazardOpen')),
    'map-center': call('mapRecenter'),
    'map-layers': orElse(call('mapCycleLayer'), log('map-layers')),
    'nav-profile': show('profile'),
    'search-cancel': orElse(call('searchCancel'), log('search cancel')),
    'search-category': orElse(call('searchCategory'), log('search category')),
    'search-recent': orElse(call('searchRecent'), log('search recent')),
    'search-voice': orElse(call('searchVoice'), log('search voice')),
    'setting-hud-brightness': orElse(call('hudBrightness'), log('HUD brightness')),
    'sos-trigger': orElse(() => kt2().sosTrigger?.(), toast('🆘 SOS triggered')),
    'page-back': call('goBack'),
    'message-center-open': call('msgCenterOpen'),
    'message-center-close': call('msgCenterClose'),
  } satisfies Record<string, Action>),
);
