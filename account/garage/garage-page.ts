/*
 * Shows the driver's garage and puts changes on the screen before the backend has confirmed them.
 * The list, the active id and the doubt about them are module state, and `renderGarage` draws from
 * these alone. Each change alters that state, draws, and then asks the backend; a refusal restores
 * the old value, and a fresh list replaces whatever was guessed.
 */
import { html, nothing, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { storedDeviceId } from '../../browser/records/device-id.ts';
import { whenBack } from '../../browser/page/when-back.ts';
import { emptyReason, emptyText } from '../../ui/empty-text.ts';
import { emptyUnlessSignedOut } from '../../ui/signed-out-state.ts';
import { showFailure, showToast } from '../../ui/toast.ts';
import { chooseVehicle, loadGarage, saveVehicle } from './garage-service.ts';
import { emptyGarage, fullGarage, type GarageActions } from './garage-view.ts';
import { sayGone } from './vehicle-form.ts';
import { installVehiclePhoto, openPhotoSheet } from './vehicle-photo.ts';
import { installVehicleSheet, openModal } from './vehicle-sheet.ts';
import { type GarageVehicle, MOST_VEHICLES } from './vehicle.ts';

const say = (text: string) => showToast(text, { ms: 2200 });

/** As the backend last listed them; none before it has. */
let vehicles: GarageVehicle[] | null = null;
/**
 * Empty when the backend names none; `renderGarage` then takes the first vehicle listed.
 */
let activeGarageVehicleId = '';
/** Counts the lists asked for: an older one that comes late is out of date. */
let asked = 0;
/** The last list may be out of date, or there is none. */
let isUnsure = false;
/**
 * The latest load begun at the start or on coming back, for `keepPhoto` to wait for.
 */
let loading: Promise<void> | undefined;

const actions: GarageActions = {
  add: () => openModal(),
  edit: openModal,
  // The list is loaded again after success and failure alike, so the backend has the last word on
  // which vehicle is active.
  async setActive({ vehicleId }) {
    const before = activeGarageVehicleId;
    activeGarageVehicleId = vehicleId;
    renderGarage();
    const { ok } = await chooseVehicle(vehicleId);
    if (!ok) {
      activeGarageVehicleId = before;
      showFailure("The active vehicle wasn't changed. Please try again.");
    }
    await load();
  },
  changePhoto: openPhotoSheet,
  announce: (title) => say(`${title} is coming soon.`),
};

async function load(): Promise<void> {
  const own = ++asked;
  const reply = storedDeviceId() ? await loadGarage() : { ok: true, vehicles: [] };
  // If loads 1 and 2 are under way and 2 answers first, 1 finds `asked` at 2 and leaves the newer
  // list alone.
  if (own !== asked) return;
  // After a failure the old list stays on the screen, with the offer to try again above it.
  isUnsure = !reply.ok;
  if (reply.ok) {
    vehicles = 'vehicles' in reply && Array.isArray(reply.vehicles) ? reply.vehicles : [];
    activeGarageVehicleId = ('activeGarageVehicleId' in reply && reply.activeGarageVehicleId) || '';
  }
  renderGarage();
}

function renderGarage(): void {
  const listed = vehicles ?? [];
  const active = listed.find(({ vehicleId }) => vehicleId === activeGarageVehicleId) ?? listed[0];
  // An empty garage brings its own button for adding, so this one is hidden there as well as at
  // the limit.
  byId('addVehicle')!.hidden = !listed.length || listed.length >= MOST_VEHICLES;
  // Null and an empty list differ: the invitation to add a vehicle needs a known, empty list.
  // Before that nothing but the retry notice can appear.
  const garage = active ? fullGarage(listed, active, actions) : vehicles && emptyUnlessSignedOut(emptyGarage(actions), renderGarage);
  render(html`${isUnsure ? retry() : nothing}${garage}`, byId('garage')!);
}

const retry = () =>
  emptyReason(
    [vehicles ? 'Your garage may have changed.' : "Your garage can't be loaded right now.", 'There was no answer.'],
    [{ text: 'Try again', go: () => void load() }],
  );

const listedNow = (id: string) => vehicles?.find(({ vehicleId }) => vehicleId === id);

function showPhoto(vehicleId: string, photo: GarageVehicle[string]): void {
  const listed = listedNow(vehicleId);
  // Changes the listed object itself; a list loaded later has other objects and loses the photo.
  if (listed) listed['photoBase64'] = photo;
  renderGarage();
}

async function keepPhoto({ vehicleId }: GarageVehicle, photoBase64: string): Promise<void> {
  const before = listedNow(vehicleId)?.['photoBase64'];
  showPhoto(vehicleId, photoBase64);
  // The phone has just come back from its camera and looks again what is in the garage.
  await loading;
  // The load just awaited may have replaced the list, so the photo is laid on it once more.
  showPhoto(vehicleId, photoBase64);
  const { ok, isGone } = await saveVehicle({ vehicleId, changes: { photoBase64 } });
  if (ok) return;
  if (isGone) {
    sayGone();
    return load();
  }
  // Back to the photo from before, or to none if there was none.
  showPhoto(vehicleId, before);
  showFailure("The photo wasn't saved. Please try again.");
}

export function installGarage(): void {
  byId('addVehicle')!.addEventListener('click', actions.add);
  installVehicleSheet((id, vehicle) => {
    // The driver sees the change at once; the list may take a while.
    const listed = vehicles ?? [];
    const isNew = vehicle && !listedNow(id);
    // A new vehicle goes to the end and a changed one keeps its place. For a removed one `vehicle`
    // is undefined, and `flatMap` drops the empty list that stands for it.
    vehicles = isNew ? [...listed, vehicle] : listed.flatMap((other) => (other.vehicleId === id ? (vehicle ?? []) : other));
    renderGarage();
    void load();
  });
  installVehiclePhoto(keepPhoto);
  render(emptyText('Loading your garage…'), byId('garage')!);
  loading = load();
  whenBack(() => void (loading = load()));
}
