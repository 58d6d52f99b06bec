/*
 * Keeps the phone's several records of profile, vehicles and Eye abilities in agreement, and
 * offers that to other scripts through `window`. Nothing is held in memory between calls: each
 * function reads the records it needs from storage and writes its result back. The garage list
 * holds the vehicles, a pointer names the active one, and two single-vehicle records carry a copy
 * of it, so a change to the active vehicle has to reach all of them. A refused change comes back
 * as `ok: false` with an error code, while a failing write throws.
 */
import { announce } from '../browser/events.ts';
import { deviceStore } from '../browser/storage.ts';
import { SHARED_PROFILE_KEY } from '../lib/driver-profile.ts';
import { own } from '../lib/own.ts';

/**
 * The shell and legacy keys of the profile get the same content whenever one is written, and so do
 * the two single-vehicle keys.
 */
const KEYS = {
  shellProfile: SHARED_PROFILE_KEY,
  legacyProfile: 'profile',
  vehicleSingle: 'kt_vehicle_profile_v1',
  legacyVehicle: 'vehicle',
  garage: 'kt_vehicle_garage_v1',
  activeVehicle: 'kt_active_vehicle_v1',
  eyePrefs: 'kt_korvel_eye_permissions_v1',
};

const MOST_VEHICLES = 5;

/**
 * Both the list of known abilities and their defaults. `getEyePermissions` builds new objects from
 * it, so switching an ability never alters this table.
 */
const ABILITIES = {
  roadHazardDetection: { label: 'Road hazard detection', enabled: true },
  autoDraftHazardReports: { label: 'Auto-draft hazard reports', enabled: true },
  voiceCommands: { label: 'Voice commands', enabled: true },
  activeVehicleAwareness: { label: 'Active vehicle awareness', enabled: true },
  dailyDebrief: { label: 'Nightly debrief', enabled: false },
  reminderSuggestions: { label: 'Reminder suggestions', enabled: false },
  conversationContext: { label: 'Conversation context', enabled: false },
  behaviorAdaptation: { label: 'Behavior adaptation', enabled: false },
  autonomousAssistance: { label: 'Autonomous assistance', enabled: false },
  appWideExecution: { label: 'App-wide action execution', enabled: false },
  advancedRoadLearning: { label: 'Advanced road learning', enabled: false },
};

const BRAINS = [
  'KorvelEyeBrain',
  'KorvelLearningBrain',
  'KorvelHazardBrain',
  'KorvelNavBrain',
  'KTEyeDrafts',
  'KTHearingContext',
  'KTVoiceHazard',
  'KTHazardCapture',
  'KTVehicleProfile',
  'KTProfileReal',
];

type Fields = Record<string, unknown>;
/** A vehicle of the garage that lives on the phone alone, apart from the one that the backend keeps. */
export type BridgeVehicle = Fields & { id: string; nickname: string };
type Ability = (typeof ABILITIES)[keyof typeof ABILITIES];
export type EyeAbilityRecord = Record<string, Ability>;
type Chosen = { ok: true; vehicle: BridgeVehicle } | { ok: false; error: 'max_5_vehicles' | 'vehicle_not_found' };

/** Missing, empty and unreadable records count alike. */
const read = <T>(key: string, otherwise: T): T => deviceStore.readJson<T>(key) ?? otherwise;

/** A full storage ends whatever wanted to write. */
function write<T>(key: string, value: T): T {
  localStorage.setItem(key, JSON.stringify(value));
  return value;
}

const now = () => new Date().toISOString();
/**
 * Leaves out empty parts: no year, Ford and F-150 give "Ford F-150", without a leading space.
 */
const joined = (...parts: unknown[]) => parts.filter(Boolean).join(' ');

/** The two profile records become one; what the shell's says wins. */
function normalizeProfile(): Fields {
  const shell = read<Fields>(KEYS.shellProfile, {});
  const merged = { ...read<Fields>(KEYS.legacyProfile, {}), ...shell };
  // The test is on the merged record, so a handle that either record has is kept. A shell record
  // with just the username "bee" gets the handle "bee" too.
  if (shell['username'] && !merged['handle']) merged['handle'] = shell['username'];
  if (shell['handle'] && !merged['username']) merged['username'] = shell['handle'];
  write(KEYS.shellProfile, merged);
  return write(KEYS.legacyProfile, merged);
}

function getGarage(): BridgeVehicle[] {
  // Whatever is stored but isn't a list counts as an empty garage.
  const garage = read<unknown>(KEYS.garage, []);
  return Array.isArray(garage) ? garage : [];
}

/**
 * Cuts off what is beyond the limit without a word, so `addVehicle` has to refuse a sixth one
 * beforehand.
 */
const writeGarage = (garage: BridgeVehicle[]) => write(KEYS.garage, garage.slice(0, MOST_VEHICLES));
/**
 * The nickname is repeated beside the id, which is why a changed vehicle has to be pointed to
 * again.
 */
const pointTo = ({ id, nickname }: BridgeVehicle) => write(KEYS.activeVehicle, { id, nickname, selectedAt: now() });

function copyActive(vehicle: Fields): void {
  write(KEYS.vehicleSingle, vehicle);
  write(KEYS.legacyVehicle, vehicle);
}

/** A phone that knew a single vehicle gets a garage with it. */
function normalizeVehicle(): { single: Fields; garage: BridgeVehicle[] } {
  const single = { ...read<Fields>(KEYS.legacyVehicle, {}), ...read<Fields>(KEYS.vehicleSingle, {}) };
  // A phone that knows no vehicle gets no empty records written.
  if (Object.keys(single).length) copyActive(single);
  const { year, make, model, nickname } = single;
  const garage = getGarage();
  // An existing garage is never touched here. A year alone is not enough to make a vehicle of.
  if (garage.length || !(make || model || nickname)) return { single, garage };
  // What was stored lies on top of the defaults, so an id or a creation time that the record
  // already has survives.
  const first: BridgeVehicle = {
    id: `car_${Date.now()}`,
    nickname: String(nickname || joined(year, make, model) || 'My Vehicle'),
    createdAt: now(),
    updatedAt: now(),
    ...single,
  };
  // Without the pointer the new garage would have no active vehicle.
  pointTo(first);
  return { single, garage: writeGarage([first]) };
}

function addVehicle(fields: Fields = {}): Chosen {
  const garage = getGarage();
  if (garage.length >= MOST_VEHICLES) return { ok: false, error: 'max_5_vehicles' };
  const empty = ['year', 'make', 'model', 'trim', 'color', 'odometer', 'fuelLevel', 'fuelType', 'tollTransponder', 'notes'];
  // The caller's fields come last and win over every default, the id and an empty nickname
  // included.
  const vehicle: BridgeVehicle = {
    id: `car_${Date.now()}`,
    nickname: 'My Vehicle',
    ...Object.fromEntries(empty.map((name) => [name, ''])),
    createdAt: now(),
    updatedAt: now(),
    ...fields,
  };
  // The garage must be stored first, since `setActiveVehicle` looks for the vehicle there. The new
  // vehicle becomes the active one.
  writeGarage([...garage, vehicle]);
  setActiveVehicle(vehicle.id);
  return { ok: true, vehicle };
}

function updateVehicle(id: string, patch: Fields): Chosen {
  const garage = getGarage();
  const before = garage.find((vehicle) => vehicle.id === id);
  if (!before) return { ok: false, error: 'vehicle_not_found' };
  // `updatedAt` comes after the patch, so a caller can't set it.
  const vehicle: BridgeVehicle = { ...before, ...patch, updatedAt: now() };
  writeGarage(garage.map((other) => (other === before ? vehicle : other)));
  // Just the active vehicle has copies elsewhere. They are compared by the id asked for, as it was
  // before the patch.
  if (read<{ id?: string }>(KEYS.activeVehicle, {}).id === id) {
    copyActive(vehicle);
    pointTo(vehicle);
  }
  return { ok: true, vehicle };
}

function setActiveVehicle(idOrName?: string): Chosen {
  const wanted = String(idOrName ?? '').toLowerCase();
  // An id must match exactly, a name regardless of case. The first match in garage order wins, so
  // of two vehicles with the same model the earlier one is taken.
  const vehicle = getGarage().find(
    ({ id, nickname, make, model }) =>
      id === idOrName || [nickname, model, joined(make, model)].some((name) => String(name ?? '').toLowerCase() === wanted),
  );
  if (!vehicle) return { ok: false, error: 'vehicle_not_found' };
  pointTo(vehicle);
  copyActive(vehicle);
  // Announced after the writes, so a listener that reads the records finds the new vehicle in
  // them.
  announce('kt-active-vehicle-updated', vehicle);
  return { ok: true, vehicle };
}

function getActiveVehicle(): BridgeVehicle | null {
  // The pointer may be missing or name a vehicle that has left the garage; the answer is null
  // then, not the first vehicle.
  const pointer = read<{ id?: string } | null>(KEYS.activeVehicle, null);
  return getGarage().find(({ id }) => id === pointer?.id) ?? null;
}

/** Only whether an ability is on is the driver's; names and labels are ours. */
function getEyePermissions(): EyeAbilityRecord {
  const stored = read<Partial<EyeAbilityRecord>>(KEYS.eyePrefs, {});
  const abilities = Object.entries(ABILITIES).map(([key, { label, enabled }]) => {
    const own = stored[key];
    // A stored 1 becomes true, and a stored entry without `enabled` counts as off; the default is
    // for abilities with no entry. Unknown keys drop out, as the loop runs over the table.
    return [key, { label, enabled: own ? Boolean(own.enabled) : enabled }] as const;
  });
  return write(KEYS.eyePrefs, Object.fromEntries(abilities));
}

function setEyePermission(key: string, isOn: unknown): { ok: true; permission: Ability } | { ok: false; error: 'unknown_permission' } {
  const abilities = getEyePermissions();
  const permission = own(abilities, key);
  if (!permission) return { ok: false, error: 'unknown_permission' };
  // `permission` is the object inside `abilities`, so this changes what the next line stores.
  permission.enabled = Boolean(isOn);
  write(KEYS.eyePrefs, abilities);
  return { ok: true, permission };
}

function buildSnapshot() {
  const profile = normalizeProfile();
  // Must come before `getActiveVehicle` below, because it may be what creates the garage and the
  // pointer. Building a snapshot therefore writes to storage.
  const { garage } = normalizeVehicle();
  const eyePermissions = getEyePermissions();
  let eyeContext: unknown = null;
  try {
    eyeContext = window.KorvelEyeBrain?.buildContextSnapshot?.() ?? null;
  } catch {
    // The snapshot goes without it.
  }
  // Tells which of these names exist on `window` at this moment, not whether they work.
  const brains = Object.fromEntries(BRAINS.map((name) => [name, Boolean((window as unknown as Fields)[name])]));
  return { profile, garage, activeVehicle: getActiveVehicle(), eyePermissions, eyeContext, brains };
}

const KTKorvelEyeShellBridge = {
  keys: KEYS,
  normalizeProfile,
  normalizeVehicle,
  getGarage,
  addVehicle,
  updateVehicle,
  setActiveVehicle,
  getActiveVehicle,
  getEyePermissions,
  setEyePermission,
  buildSnapshot,
};

declare global {
  interface Window {
    KTKorvelEyeShellBridge?: typeof KTKorvelEyeShellBridge;
    KorvelEyeBrain?: { buildContextSnapshot?: () => unknown };
  }
  interface WindowEventMap {
    'kt-active-vehicle-updated': CustomEvent<BridgeVehicle>;
    'kt-eye-shell-bridge-ready': CustomEvent<ReturnType<typeof buildSnapshot>>;
  }
}

/** Brings the pages' records on the phone together for the Eye. */
export function installEyeShellBridge(): void {
  // The functions can be called from here on. The first snapshot waits for `load`, when the page's
  // ordinary scripts have run and can be found by name.
  window.KTKorvelEyeShellBridge = KTKorvelEyeShellBridge;
  window.addEventListener('load', () => {
    announce('kt-eye-shell-bridge-ready', buildSnapshot());
    console.log('[Korvel Eye Shell Bridge] ready', buildSnapshot());
  });
}
