import { kt2 } from '../../browser/kt2.ts';
import type { Speak } from '../../browser/voice/speech.ts';
import type { LatLng, LngLat } from '../../lib/geo.ts';

/** Members that an action only calls, each when the page has it. */
type Called =
  | 'arStart'
  | 'arStop'
  | 'arToggle'
  | 'contactsPageOpen'
  | 'goBack'
  | 'hazardOpen'
  | 'hazardShowSheet'
  | 'hudBrightness'
  | 'hudUpdate'
  | 'intersectionFlagIncident'
  | 'mapClearRoute'
  | 'mapCycleLayer'
  | 'mapRecenter'
  | 'messageCenterOpen'
  | 'msgCenterClose'
  | 'msgCenterOpen'
  | 'musicCenterOpen'
  | 'navStopRoute'
  | 'odFavorite'
  | 'odLoadList'
  | 'odStart'
  | 'odStop'
  | 'odSurprise'
  | 'profileLoad'
  | 'searchCancel'
  | 'searchCategory'
  | 'searchClearRecent'
  | 'searchRecent'
  | 'searchStartDrive'
  | 'searchVoice'
  | 'toggleArLayer'
  | '_openAccountPanel'
  | '_openNotificationsPanel'
  | '_openPrivacyPanel';

export type TransportMode = 'car' | 'bike' | 'walk';

interface FetchedRoutes {
  routes?: Array<{ geometry: { type: 'LineString'; coordinates: LngLat[] } }>;
}

declare module '../../browser/kt2.ts' {
  interface KT2 {
    screenShow?: (name: string, isBack?: boolean) => void;
    goBack?: () => void;
    /** How the driver travels. */
    transportMode?: string;
    setTransportMode?: (mode: string) => void;
    /** Its seconds count from when the driver has been told. */
    sosTrigger?: (isTold?: Promise<unknown>) => Promise<void>;
    /** Where a place is of which only the words are known. */
    locatePlace?: (name: string, address: string) => Promise<LatLng | null>;
    searchCancel?: () => void;
    hazardShowSheet?: () => unknown;
    /** Shows the drives of one category. */
    odFilter?: (category: string) => void;
    applyNightMode?: (mode?: string) => void;
    startChaseCam?: () => boolean;
  }
}

/** What the actions use of the pages that load them, and what they add. Every page has some of it. */
interface Members extends Partial<Record<Called, () => unknown>> {
  screenShow?: (name: string, isBack?: boolean) => void;
  screenShowFrom?: (name: string, origin: string) => void;
  odFilter?: (category: string) => void;
  hazardSubmit?: (type: string) => void;
  prefToggle?: (key: string, value?: unknown) => void;
  prefSet?: (key: string, value: unknown) => void;
  searchQuery?: (query: string) => unknown;
  locatePlace?: (name: string, address: string) => Promise<LatLng | null>;
  searchSelectPlace?: (place: LatLng & { name: string; address: string }) => unknown;
  routeGetDestination?: () => unknown;
  routePreview?: (destination: unknown) => void;
  hudShowToast?: (text: string) => void;
  voiceSpeak?: (line: string) => void;
  mapboxToken?: string;

  gpsPosition?: LatLng;
  navCam?: { startChase?: () => void; recenter?: () => void };
  routeGet?: () => { active?: boolean; destination?: LatLng | null } | null;
  routeFetchDirections?: (fromLat: number, fromLng: number, toLat: number, toLng: number) => Promise<FetchedRoutes | null>;
  routeSwapRoute?: (fetched: FetchedRoutes, reason: string) => unknown;
  mapDrawRoute?: (line: unknown) => unknown;

  transportMode?: string;
  setTransportMode?: (mode: string) => void;
  sosTrigger?: (isTold?: Promise<unknown>) => Promise<void>;
  applySettings?: (settings?: Record<string, unknown>) => void;
  applyNightMode?: (mode?: string) => void;
  startChaseCam?: () => boolean;
}

/** The shared namespace as the actions know it. */
export const app = () => kt2() as Members;

export type CalledMember = Called;

/** What the map page offers in place of a toast and a voice of the shell. */
const page = () => window as { ktBubble?: (text: string, ms?: number) => void; ktSpeak?: Speak };

const NOTICE_MS = 5000;

export function notify(text: string): void {
  const { hudShowToast } = app();
  if (hudShowToast) hudShowToast(text);
  else page().ktBubble?.(text, NOTICE_MS);
}

export function speakUrgently(line: string): void {
  const { ktSpeak } = page();
  if (ktSpeak) ktSpeak(line, { isUrgent: true });
  else app().voiceSpeak?.(line);
}
