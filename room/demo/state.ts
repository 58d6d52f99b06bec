/** Times are ISO texts; ids and names come as the platform gives them. */
export interface RoomUser {
  _id: string;
  displayName: string;
  username: string;
  walletPublicKey: string;
  walletVerified: boolean;
}

export interface RoomProfile {
  _id: string;
  userId: string;
  mode: string;
  displayName: string;
  bio: string;
  avatarUrl: string;
  coverUrl: string;
  radarEnabled: boolean;
  radarRadiusMiles: number;
  badges: string[];
  amaPricingModel: string;
  /**
   * The three prices are texts, so they need converting before any arithmetic.
   */
  amaTextPriceZantoAtomic: string;
  amaAudioPriceZantoAtomic: string;
  amaVideoPriceZantoAtomic: string;
}

export interface RoomPost {
  _id: string;
  userId: string;
  profileId: string;
  mode: string;
  displayName: string;
  authorDisplayName: string;
  avatarUrl: string;
  text: string;
  createdAt: string;
  likes: number;
  comments: number;
  winks: number;
  /**
   * May be absent, so a reader needs a fallback.
   */
  media?: unknown[];
}

export interface RadarProfile {
  /**
   * Optional here, unlike userId, so it can't serve as a key for every entry.
   */
  _id?: string;
  userId: string;
  displayName: string;
  bio: string;
  media: Array<{ type?: string; url?: string; gateZANTO?: number }>;
  isActive?: boolean;
  distance: number;
  mode?: string;
}

export interface RoomThread {
  _id: string;
  name: string;
  preview: string;
  /**
   * openThread sets it to 0; the list shows a badge only above 0.
   */
  unread: number;
  updatedAt: string;
  otherUserId?: string;
}

export interface RoomMessage {
  _id: string;
  text: string;
  /**
   * True for what is typed here, false for the reply; it picks the class of the bubble.
   */
  sent: boolean;
  createdAt: string;
}

export interface RoomSession {
  _id: string;
  requesterId: string;
  recipientId: string;
  state: string;
  scheduledFor: string;
  pricing: { amount: number; currency: string };
  media: { kind: string };
}

/** Everything the demo knows. The live loader writes into it, too. */
export interface RoomState {
  user: RoomUser | null;
  profile: RoomProfile | null;
  token: string | null;
  currentScreen: string;
  /**
   * Null until the first showScreen, so goBack leads to gardens until then.
   */
  previousScreen: string | null;
  feedMode: string;
  posts: RoomPost[];
  radarProfiles: RadarProfile[];
  threads: RoomThread[];
  /**
   * Null until openThread sets it. Until then sendMessage and renderMessages return without doing
   * anything.
   */
  currentThread: string | null;
  /** By thread, oldest first. */
  messages: Record<string, RoomMessage[]>;
  sessions: RoomSession[];
  /**
   * connectWallet replaces this object whole, so a reference kept from before goes stale.
   */
  wallet: { connected: boolean; address: string; balance: number };
  /**
   * Each key needs its element id in SWITCHES of the settings, where toggleSetting looks it up.
   */
  settings: { radarEnabled: boolean; shadowMode: boolean };
}

/**
 * The modules import this one object and change its fields in place. Nothing is told of a change,
 * so the code that writes must also render.
 */
export const state: RoomState = {
  user: null,
  profile: null,
  token: null,
  currentScreen: 'gardens',
  previousScreen: null,
  feedMode: 'all',
  posts: [],
  radarProfiles: [],
  threads: [],
  currentThread: null,
  messages: {},
  sessions: [],
  wallet: { connected: false, address: '', balance: 0 },
  settings: { radarEnabled: true, shadowMode: false },
};
