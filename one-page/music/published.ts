import '../../browser/kt2.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    musicCenterOpen?: () => void;
    musicCenterClose?: () => void;
    musicPlay?: () => void;
    musicPause?: () => void;
    musicToggle?: () => void;
    musicNext?: () => void;
    musicPrev?: () => void;
    /** False when there is none of that name, or nothing in it. */
    musicPlayPlaylist?: (playlist: unknown) => Promise<boolean>;
    musicGetState?: () => { playing: boolean; trackName: string | undefined };
    musicUpdateTile?: () => void;
    musicDuck?: () => void;
    musicRestore?: () => void;
    /** Who may be heard; the music makes room for all others. */
    audioFocus?: { requestFocus(channel: string): void; releaseFocus(channel: string): void; hasFocus(channel: string): boolean };
  }
}
