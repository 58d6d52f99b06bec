/*
 * Keeps a hand-written list of what the Eye can do and compares it with what the page really has.
 * The audits read the list through the shared object, so it must be installed there as
 * eyeCapabilities before they find anything. They look up route, position, store and settings
 * afresh on each call and keep no state of their own. Two of them print to the console and also
 * return what they found, while the third shows a toast and returns phrases to say. The chat
 * request borrows the lookup of the active screen.
 */
import { kt2 } from '../../browser/kt2.ts';
import { toast } from '../shown.ts';
import { isMuteStored } from './mute.ts';
import { getPilotName } from './pilot.ts';

/**
 * What is declared about one ability. The flag is written by hand and not measured; eyeStatus
 * replaces it where there is a member to probe.
 */
export interface Capability {
  available: boolean;
  /** For whoever reads the list at the console. */
  functions: string[];
  commands: string[];
  /**
   * Why an entry isn't available, given for those that are declared so.
   */
  missing?: string[];
}

/**
 * Takes the function names as one string parted by spaces, so "musicPlay musicPause" would become
 * two entries, and the spoken phrases as separate arguments, since they contain spaces themselves.
 */
const can = (functions: string, ...commands: string[]): Capability => ({ available: true, functions: functions.split(' '), commands });

const eyeCapabilities: Record<string, Capability> = {
  navigation: can('navStopRoute routeGet routeGetCurrentStep navCam', 'stop drive', 'end navigation', 'recenter map'),
  search: can('searchQuery searchSelectPlace screenShow:search', 'open search', 'search for X', 'take me to X', 'navigate to X'),
  music: can('musicCenterOpen musicCenterClose audioFocus', 'open music', 'play music', 'pause music', 'next track'),
  contacts: can('contactsPageOpen getTrustedContacts', 'open contacts', 'who are my trusted contacts'),
  messaging: can('msgCenterOpen', 'open messaging center', 'open messages'),
  settings: can('screenShow:settings', 'open settings', 'open menu'),
  hazardReporting: can(
    'hazardOpen hazardSubmit',
    'report accident',
    'report pothole',
    'report police',
    'report flood',
    'report construction',
    'object in road',
  ),
  sos: can('sosTrigger', 'sos', 'emergency', 'call 911'),
  profile: can('screenShow:profile profileLoad', 'open profile', 'open account'),
  sync: {
    available: false,
    functions: ['openSyncCenter'],
    commands: ['open sync', 'open account sync'],
    missing: ['KT2.openSyncCenter not yet wired'],
  },
  voice: can('voiceSpeak eyeSpeak eyeListenStart eyeListenStop', 'mute', 'unmute', 'speak again'),
  vision: { available: false, functions: ['eyeVisionHook'], commands: [], missing: ['KT2.eyeVisionHook — Phase 4 not yet built'] },
  diagnostics: can('eyeStatus eyeDiag eyeMemorySnapshot', 'what can you do', 'eye status'),
  transport: can('setTransportMode', 'switch to car', 'switch to bike', 'switch to walk'),
  savedPlaces: can('store.getPlaces store.savePlace store.getHome store.getWork', 'open saved places', 'go home', 'go to work'),
};

/**
 * An empty object when nothing is installed, so the audits then report no declared abilities
 * instead of throwing.
 */
const registry = () => kt2().eyeCapabilities ?? {};

/** The members that make a capability real on this page. */
const MEMBERS = {
  navigation: 'navStopRoute',
  search: 'searchQuery',
  music: 'musicCenterOpen',
  contacts: 'contactsPageOpen',
  messaging: 'msgCenterOpen',
  hazards: 'hazardOpen',
  sos: 'sosTrigger',
  voice: 'voiceSpeak',
  sync: 'openSyncCenter',
  vision: 'eyeVisionHook',
} as const;

/**
 * Starts from the declared flags and then lets the probes overrule them, so the order of these
 * steps matters.
 */
function eyeStatus(): Record<string, boolean> {
  const status = Object.fromEntries(Object.entries(registry()).map(([name, { available }]) => [name, available]));
  // A name in both lists ends up with the probed value: contacts is declared true, but turns false
  // on a page without contactsPageOpen. Names that have no probe, such as settings, keep what was
  // declared.
  for (const [name, member] of Object.entries(MEMBERS)) status[name] = typeof kt2()[member] === 'function';
  // The null check is needed because typeof null is "object" too.
  status['store'] = typeof kt2().store === 'object' && kt2().store !== null;
  const named = (isThere: boolean) => Object.keys(status).filter((name) => status[name] === isThere).join(', ') || 'none';
  console.table(status);
  console.log('[Korvel Eye] connected:', named(true));
  console.log('[Korvel Eye] missing:', named(false));
  return status;
}

/**
 * Undefined when no screen is active, so callers bring their own fallback: "unknown" in the
 * snapshot, "map" in the chat request.
 */
export const shownScreen = () => document.querySelector<HTMLElement>('.kt-screen.active')?.dataset['screen'];

/**
 * Collects the state in one flat object. Optional calls and fallbacks let it work on pages that
 * lack a store, a route or a position.
 */
function eyeMemorySnapshot() {
  const shared = kt2();
  const route = shared.routeGet?.();
  // Only an active route gives a destination, so one left over from an ended drive isn't reported
  // as current.
  const destination = route?.active ? route.destination : null;
  const fix = shared.gpsPosition;
  const { store } = shared;
  const audio = document.querySelector('audio');
  const snapshot = {
    timestamp: new Date().toISOString(),
    pilotName: getPilotName() ?? 'unknown',
    screen: document.body.dataset['screen'] ?? shownScreen() ?? 'unknown',
    navActive: route?.active,
    destination: destination?.name ?? null,
    destinationLat: destination?.lat ?? null,
    destinationLng: destination?.lng ?? null,
    transportMode: shared.transportMode ?? 'car',
    remainingMins: route?.remainingMinutes ?? null,
    eta: route?.eta ?? null,
    currentStep: route?.currentStepIndex ?? 0,
    totalSteps: route?.routeSteps?.length ?? 0,
    gpsAvailable: Boolean(fix?.lat && fix.lng),
    currentLat: fix?.lat ?? null,
    currentLng: fix?.lng ?? null,
    speedMph: shared.currentSpeedMph ?? fix?.speed ?? 0,
    heading: fix?.heading ?? null,
    voiceMuted: Boolean(shared._eyeMuted) || isMuteStored(),
    voiceListening: shared.eyeListeningStatus?.().enabled ?? false,
    nightMode: document.body.classList.contains('kt-night-mode'),
    trustedContacts: shared.getTrustedContacts?.().length ?? 0,
    savedPlaces: store?.getPlaces?.().length ?? 0,
    homeSaved: Boolean(store?.getHome?.()),
    workSaved: Boolean(store?.getWork?.()),
    recentSearches: store?.getRecent?.().length ?? 0,
    musicPlaying: audio !== null && !audio.paused,
    lastVision: shared._lastVisionLabel ?? null,
    guideEnabled: shared._guideEnabled !== false,
    capabilities: Object.keys(registry()).filter((name) => registry()[name]!.available),
  };
  console.log('[Korvel Eye] memory', snapshot);
  return snapshot;
}

/**
 * Joins the phrases of the available entries into one flat list, in the order of the table; it is
 * empty when nothing is installed.
 */
function eyeWhatCanIDo(): string[] {
  toast('Korvel Eye capabilities listed');
  return Object.values(registry())
    .filter(({ available }) => available)
    .flatMap(({ commands }) => commands)
    .filter(Boolean);
}

/** What the Eye can do, for drivers and for whoever looks after the app. */
export const capabilityMembers = { eyeCapabilities, eyeStatus, eyeMemorySnapshot, eyeWhatCanIDo };
