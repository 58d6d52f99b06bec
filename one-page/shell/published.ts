import type { ApiClient } from './api-client.ts';
import type { PersistenceBridge } from './persistence.ts';
import type { RuntimeBridge } from './runtime-bridge.ts';
import type { DriverStore } from './store.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    api?: ApiClient;
    bridge?: RuntimeBridge;
    store?: DriverStore;
    v2persist?: PersistenceBridge;
    /** Closes what lies over the screens. */
    closePanels?: () => void;
    /** The same as `transportMode`. */
    travelMode?: string;
  }
}
