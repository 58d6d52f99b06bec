import { storeSyncedContacts } from '../browser/phone-contacts.ts';
import { announce } from '../browser/events.ts';
import { contactPicker } from '../browser/contact-picker.ts';
import { askAgainForPosition, takeReading } from '../browser/position.ts';

const REFUSED = 1;

/** Ways to ask for each permission by the phone's own prompt. Null when the driver has decided nothing. */
export const askPhone: Record<string, (() => Promise<string | null>) | undefined> = {
  location: askForPosition,
  camera: () => openBriefly({ video: true, audio: false }),
  microphone: () => openBriefly({ audio: true }),
  // Safari has none, but for an app that lies on the home screen.
  notifications: () => ('Notification' in window ? Notification.requestPermission() : Promise.resolve('unavailable')),
  contacts: askForContacts,
  // A file chooser asks each time by itself.
  media: () => Promise.resolve('granted'),
  storage: () => Promise.resolve('granted'),
};

function askForPosition(): Promise<string> {
  askAgainForPosition();
  return takeReading({ enableHighAccuracy: false }).then(
    () => 'granted',
    ({ code }: Partial<GeolocationPositionError>) => (code === REFUSED ? 'denied' : 'unavailable'),
  );
}

async function openBriefly(wanted: MediaStreamConstraints): Promise<string> {
  const stream = await navigator.mediaDevices.getUserMedia(wanted);
  for (const track of stream.getTracks()) track.stop();
  return 'granted';
}

async function askForContacts(): Promise<string | null> {
  const picker = contactPicker();
  if (!picker) return 'unavailable';
  try {
    const contacts = await picker.select(['name', 'tel', 'email'], { multiple: true });
    if (!Array.isArray(contacts)) return 'unavailable';
    if (contacts.length === 0) return null;
    storeSyncedContacts(contacts);
    announce('kt-contacts-synced', { contacts });
    return 'granted';
  } catch (error) {
    const isRefused = error instanceof DOMException && ['SecurityError', 'AbortError'].includes(error.name);
    return isRefused ? 'denied' : 'unavailable';
  }
}
