import type { KeptPlace } from '../../browser/records/fixed-places.ts';
import type { LatLng } from '../../lib/geo.ts';
import type { Destination } from '../../lib/route/route-record.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    screenShow?: (name: string, isBack?: boolean) => void;
    goBack?: () => void;
    /** How the driver travels. */
    transportMode?: string;
    setTransportMode?: (mode: string) => void;
    /** Its seconds count from when the driver has been told. */
    sosTrigger?: (isTold?: Promise<unknown>) => Promise<void>;
    /** Where a saved place is of which only the words are known. */
    locatePlace?: (place: KeptPlace) => Promise<LatLng | null>;
    searchCancel?: () => void;
    hazardShowSheet?: () => unknown;
    /** Shows the drives of one category. */
    odFilter?: (category: string) => void;
    applyNightMode?: (mode?: string) => void;
    startChaseCam?: () => boolean;

    /** A host page may offer these; none of the app's own does. */
    screenShowFrom?: (name: string, origin: string) => void;
    routePreview?: (destination: Destination) => void;
    odStart?: () => void;
    odFavorite?: () => void;
    odStop?: () => void;
    /** True when there was something to do. */
    searchCategory?: () => unknown;
    searchRecent?: () => unknown;
    searchVoice?: () => unknown;
    hudBrightness?: () => unknown;
  }
}
