import type { HeaderOptions } from './header-options.ts';
import type { PushClient } from './scripts/kr-push.ts';
import type { VersionWatch } from './scripts/kr-version-watch.ts';

declare global {
  interface Window {
    /** The platform's clean paths, and the one that the page was opened with. */
    KR_ROUTES?: { aliases: Record<string, string>; current: string };
    /** Puts the header in place, once a page; a page that wants its own calls it before the document is parsed. */
    initUnifiedHeader?: (titleOverride?: string, options?: HeaderOptions) => void;
    KRNav?: { setBadge?: (navId: string, count?: number) => void; toast?: (text: string, duration?: number) => void };
    KRPush?: PushClient;
    KRVersionWatch?: VersionWatch;

    /** The feed's endless loop: where it goes on, how far its sections are turned, and whether it rests. */
    __krFeedLoopCursor?: number;
    __krFeedLoopCycle?: number;
    __krFeedLoopBusy?: boolean;
    __krInfiniteFeedLoopBound?: boolean;
    /** The post whose menu was opened, or whose card was touched, last. */
    __krActiveMenuPostId?: string;
    /** Posts that are being deleted or have been. */
    __krDeletingPostIds?: Record<string, true>;
    krDeletePostById?: (id: string) => Promise<void>;
    __KR_FORCE_POST_MENU_CLICK__?: boolean;
    __KR_FORCE_POST_MENU_POINTER_V2__?: boolean;
    __KR_GLOBAL_DELETE_CAPTURE__?: boolean;
    __KR_SECTION_SNAP_DRAWERS__?: boolean;
  }

  interface WindowEventMap {
    'kr:version-update': CustomEvent<{ oldVersion: string; newVersion: string }>;
  }
}
