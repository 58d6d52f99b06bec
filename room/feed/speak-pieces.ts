import { deviceStore } from '../../browser/storage.ts';
import { recordOf } from '../fields.ts';
import { currentViewerUserId } from '../session.ts';

/** A comment. It lives on this device only. */
export interface SpeakPiece {
  id: string;
  text: string;
  user: string;
  avatar: string;
  createdAt: number;
  likes: number;
  downs: number;
  replies: SpeakReply[];
  /** Only they see it. Older ones name nobody, and everyone on this device sees them until their author does. */
  userId?: string;
}
export type SpeakReply = Pick<SpeakPiece, 'id' | 'text' | 'user' | 'avatar' | 'createdAt'>;

const KEY = 'kr.korvelClips.speakPieces.v1';
/** Earlier pages kept them under other names. */
const OLDER_KEYS = ['kr.korvelclips.speakPieces.v1', 'kr.korvelClips.pieces.v1', 'kr.speakPieces.v1'];

/** A map rather than the stored object: a post may be called anything. */
type Store = Map<string, unknown>;

const isStore = (value: unknown): value is object => typeof value === 'object' && value !== null && !Array.isArray(value);

export function readFeedSpeakPiecesStore(): Store {
  const kept = [KEY, ...OLDER_KEYS].map((key) => deviceStore.readJson(key)).find(isStore);
  return new Map(Object.entries(kept ?? {}));
}

/** Writes nothing where nothing could be read: it would take the place of all comments. */
export const writeFeedSpeakPiecesStore = (store: Store): boolean => deviceStore.isReadable() && deviceStore.writeJson(KEY, Object.fromEntries(store));

export const piecesIn = (store: Store, postId: string): unknown[] => {
  const pieces = store.get(postId);
  return Array.isArray(pieces) ? pieces : [];
};

export const isSeen = (piece: unknown): boolean => {
  const { userId } = recordOf(piece);
  return !userId || userId === currentViewerUserId();
};

/** How many comments and replies of the viewer the device holds for a post; the platform's own number when it holds none. */
export function getUnifiedCommentCount(postId: string, fallbackCount: number): number {
  const pieces = postId ? piecesIn(readFeedSpeakPiecesStore(), postId).filter(isSeen) : [];
  if (pieces.length === 0) return fallbackCount;
  return pieces.reduce<number>((sum, piece) => {
    const { replies } = (piece ?? {}) as Partial<SpeakPiece>;
    return sum + 1 + (Array.isArray(replies) ? replies.length : 0);
  }, 0);
}
