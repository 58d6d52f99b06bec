import { outside } from '../../browser/page/addresses.ts';
import { VIDEO_ENDINGS } from '../video-endings.ts';
import { webAddress } from '../web-address.ts';
import { firstText, recordOf } from '../fields.ts';

export interface FeedMediaItem {
  /** "spotify" is any player page that is shown in a frame. */
  type: string;
  url: string;
  poster: string;
}

const URLS = ['url', 'src', 'thumbnailUrl', 'thumbUrl', 'posterUrl'];
const POSTERS = ['poster', 'posterUrl', 'thumbnailUrl', 'thumbUrl'];

export function normalizeMediaItem(item: unknown): FeedMediaItem | null {
  if (!item) return null;
  if (typeof item === 'string') return { type: 'image', url: webAddress(item.trim()), poster: '' };
  const fields = recordOf(item);
  return {
    type: firstText(fields, ['type', 'kind']).toLowerCase() || 'image',
    url: webAddress(firstText(fields, URLS)),
    poster: webAddress(firstText(fields, POSTERS)),
  };
}

const literal = (domain: string) => domain.replaceAll('.', '\\.');

/** Pages whose links in a text are played in place: what leads to an id there, and the player that shows it. */
const PLAYERS = [
  {
    starts: [outside.videoSite && `${literal(outside.videoSite)}/watch\\?v=`, outside.videoShortSite && `${literal(outside.videoShortSite)}/`],
    id: '[\\w-]+',
    player: outside.videoPlayer,
  },
  { starts: [`${literal(outside.musicSite)}/track/`], id: '[a-z0-9]+', player: outside.musicPlayer },
].flatMap(({ starts, id, player }) => {
  const known = starts.filter(Boolean);
  return known.length > 0 ? [{ link: new RegExp(`https?://(?:[\\w-]+\\.)*(?:${known.join('|')})(${id})`, 'gi'), player }] : [];
});

/** Old posts carry their videos and songs as links in the text. */
export function extractLegacyLinkedMedia(body: string): { text: string; media: FeedMediaItem[] } {
  const media: FeedMediaItem[] = [];
  let text = body;
  for (const { link, player } of PLAYERS) {
    text = text.replace(link, (_, id: string) => {
      media.push({ type: 'spotify', url: player + id, poster: '' });
      return ' ';
    });
  }
  return { text: text.trim(), media };
}

export const isClip = (media: FeedMediaItem[]): boolean =>
  media.some(({ type, url }) => type === 'video' || VIDEO_ENDINGS.clip.test(url));
