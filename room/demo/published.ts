import type { RoomOperations } from './app.ts';

declare global {
  /** The page's second script finds them by name, and may find none. */
  interface Window extends Partial<RoomOperations> {}
}
