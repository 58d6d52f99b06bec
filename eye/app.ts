import { kt2 } from '../browser/kt2.ts';
import type { SceneFrame } from './scene.ts';

export interface Feature {
  text?: string;
  place_name?: string;
  center: [lng: number, lat: number];
  _korvel?: { address?: string; kind?: string };
}

/** The shared namespace. */
export const app = kt2;

interface PageMembers {
  ktBubble?: (text: string, ms?: number) => void;
  ktBubbleClear?: () => void;
  ktSpeak?: (line: string) => void;
  ktSearchGeocode?: (query: string, lat?: number, lng?: number) => Promise<{ features: Feature[] }>;
  KTVisionSceneMemory?: SceneFrame[];
  KTVision?: { lastDetections?: SceneFrame['predictions']; detectOnce?: () => unknown };
  KTCameraBrokerV20?: {
    live(): boolean;
    ensure(options: { reason: string; force: boolean }): Promise<unknown>;
    getState(): { owner: string };
    stop(reason: string): void;
  };
  KTState?: { view: string; speedMph: number };
  KT2_PROFILE_BOOTSTRAP?: { name?: string; preferredName?: string };
  currentDeviceId?: () => string;
  KTEye?: { readMessages?: () => Promise<number>; hasJustSent?: () => boolean };
  ktAskKorvelEye?: (text: string) => unknown;
}

/** What a page offers under names of its own. */
export const page = () => window as unknown as PageMembers;
