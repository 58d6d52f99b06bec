import type { LatLng } from '../../lib/geo.ts';
import type { AdaptedRoute } from '../../lib/route/directions.ts';
import type { Destination } from '../../lib/route/route-record.ts';
import type { LoopRoute } from './loops.ts';
import type { GivenPlace } from './place.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    searchInit?: () => void;
    searchSelectPlace?: (place: GivenPlace) => void;
    searchRenderResults?: (places: GivenPlace[]) => void;
    searchMapboxFallback?: (query: string) => Promise<void>;
    searchClearRecent?: () => void;
    /** Looks for ways to a place and lets the driver choose. */
    searchFetchRoutes?: (destination: Destination) => Promise<void>;
    searchStartDrive?: () => Promise<boolean>;
    /** Keeps ways that were found by voice; false when there is none. */
    searchPrepareVoiceAutoNav?: (destination: Destination, routes: AdaptedRoute[]) => boolean;
    /** Why the last start was refused. */
    _lastSearchStartFail?: string;
    _searchFetchedRoutes?: AdaptedRoute[] | null;
    _searchRoutesReadyAt?: number;
    _searchRoutesDest?: Destination;
    /** The next place that is chosen becomes this one. */
    _pendingSaveType?: 'home' | 'work' | null;
    /** The Eye drives off by itself and needs no questions. */
    _eyeAutoNav?: boolean;
    renderMiniRoutePreviews?: (within: ParentNode, routes: Array<AdaptedRoute | LoopRoute>) => void;

    odLoadList?: () => void;
    odRenderList?: () => void;
    odSurprise?: () => void;
    odSelect?: (loop: LoopRoute) => Promise<void>;
    odReturnToStart?: () => Promise<void>;
    _odArrivalGuardInstalled?: boolean;
    /** Takes a loop up again that the driver was on when the phone ended the page. */
    odGoOn?: (start: LatLng) => void;
    /** What has been chosen, while a loop begins: "Scenic Drive · 12.4 mi · 38 min". */
    odSummary?: () => string | undefined;
    odIsArrivalAllowed?: (lat: number, lng: number, share: number) => boolean;
  }
}
