import { UNLINKED_PAGES } from '../../gateway/unlinked-pages.ts';
import { testEveryButton } from '../kit/every-button.ts';

const shell = (page: string) => `/korvel-tambo-shell/${page}`;

/** Every page that a driver can come to from the map. */
const PAGES = ['/kt', '/korvel-tambo-install', '/not-found', '/no-answer', '/ask-first', ...['search-v2', 'route-picker', 'open-drive', 'profile', 'settings', 'signin', 'signup', 'road-feed', 'create-post', 'messages', 'garage', 'wallet', 'music-v2', 'achievements'].map(shell)];

/** Pages that nothing links any more, with what on them never did anything. */
const UNLINKED: Record<string, string[]> = {
  [UNLINKED_PAGES['unlinked/profile.html'][0]!]: ['Notifications', 'View All', 'View Leaderboard'],
  [UNLINKED_PAGES['unlinked/scored-garage.html'][0]!]: [],
  [UNLINKED_PAGES['unlinked/grouped-garage.html'][0]!]: [],
  // Its engine comes from elsewhere.
  '/tactical-hud': ['btn-search', 'btn-drive', 'btn-ar', 'btn-alerts'],
};

testEveryButton([...PAGES, ...Object.keys(UNLINKED)], UNLINKED);
