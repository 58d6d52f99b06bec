/** The platform's paths, the page file that each opens below `/original-surfaces/`, and how pages are titled. */

const PAGE_FILES: Record<string, string> = {
  '/': 'feed',
  '/index': 'feed',
  '/index.html': 'feed',
  '/login': 'login',
  '/signup': 'signup',
  '/mode-select': 'mode-select',
  '/feed': 'feed',
  '/profile': 'profile-preview-v2',
  '/profile/edit': 'profile-edit',
  '/channel': 'channel',
  '/vault': 'vault',
  '/wallet': 'wallet',
  '/messages': 'messages',
  '/message-center': 'message-center',
  '/radar': 'radar',
  '/discover': 'radar',
  '/post/new': 'post-new',
  '/post/edit': 'post-edit',
  '/ama': 'ama-ask',
  '/settings': 'settings',
  '/notifications': 'notifications',
  '/console': 'console',
  '/dashboard': 'console',
  '/phone-line': 'phone-line',
  '/subscriptions': 'phone-line',
  '/plans': 'phone-line',
};

/**
 * Several paths may share a file: "/radar" and "/discover" both lead to
 * "/original-surfaces/radar".
 */
export const ALIASES: Record<string, string> = Object.fromEntries(
  Object.entries(PAGE_FILES).map(([path, file]) => [path, `/original-surfaces/${file}`]),
);

/** The first key that occurs in a path names its page. */
const PAGE_MAP: Array<[key: string, title: string, back?: 'back']> = [
  ['login', 'Sign In'],
  ['signup', 'Get Started'],
  ['mode-select', 'Choose Mode'],
  ['feed', 'Feed'],
  ['radar', 'Radar'],
  ['message-center', 'Messages'],
  ['messages', 'Conversation', 'back'],
  ['vault', 'Vault'],
  ['wallet', 'Wallet', 'back'],
  ['profile-preview-v2', 'Profile'],
  ['profile-edit', 'Edit Profile', 'back'],
  ['profile', 'Profile'],
  ['channel', 'Channel', 'back'],
  ['post-new', 'New Post', 'back'],
  ['post-edit', 'Edit Post', 'back'],
  ['ama-ask', 'Ask Me Anything', 'back'],
  ['ama', 'Ask Me Anything', 'back'],
  ['settings', 'Settings', 'back'],
  ['notifications', 'Notifications', 'back'],
  ['console', 'Console', 'back'],
  ['dashboard', 'Dashboard'],
  ['phone-line', 'Phone Line', 'back'],
  ['discover', 'Discover'],
];

/** Pages that one starts from: there is nothing to go back to. */
const PRIMARY = ['/feed', '/radar', '/message-center', '/vault', '/profile', '/dashboard', '/discover', '/mode-select'];

/**
 * Takes the platform's clean paths and the addresses of the page files alike, since a key may
 * occur anywhere in the path. A longer key must therefore stand in PAGE_MAP before a shorter one
 * that it contains: with "profile" ahead of "profile-edit", the edit page would be titled
 * "Profile" and lose its way back.
 */
export function resolveConfig(path: string): { title: string; back: boolean } {
  // Exact, or followed by a query: "/vault?tab=1" is a starting page, "/vault/1" is not.
  const isPrimary = PRIMARY.some((one) => path === one || path.startsWith(`${one}?`));
  // A path without a known key gets the general title and no way back.
  const [, title, back] = PAGE_MAP.find(([key]) => path.includes(key)) ?? ['', 'Korvel Room'];
  return { title, back: back === 'back' && !isPrimary };
}

/**
 * The pattern in below decides which paths light an entry up, and may cover more than the entry's
 * own path: "/wallet" belongs to the vault, "/messages/123" to the messages. The feed's pattern is
 * closed at its end, as it must also match "/" without matching everything.
 */
export const NAV_ITEMS = [
  { id: 'feed', label: 'Feed', glyph: '◐', path: '/feed', below: /^\/(feed)?$/ },
  { id: 'radar', label: 'Radar', glyph: '◎', path: '/radar', below: /^\/radar/ },
  { id: 'message-center', label: 'Messages', glyph: '◍', path: '/message-center', below: /^\/message/ },
  { id: 'vault', label: 'Vault', glyph: '◈', path: '/vault', below: /^\/(vault|wallet)/ },
  { id: 'profile', label: 'Profile', glyph: '◉', path: '/profile', below: /^\/profile/ },
];

/**
 * Undefined when no entry covers the path, as for the addresses below "/original-surfaces/".
 */
export const getActiveId = (path: string): string | undefined => NAV_ITEMS.find(({ below }) => below.test(path))?.id;
