/**
 * Every address that may lie outside the app, in one place. Each can be set without touching code, through the
 * environment (or an `.env.local` file) when the pages are built.
 */
const settings = import.meta.env;
const videoSite = settings.KT_VIDEO_SITE || '';
const dayStyle = settings.KT_MAP_STYLE || 'https://tiles.openfreemap.org/styles/liberty';
const musicSite = settings.KT_MUSIC_SITE || 'open.spotify.com';

export const outside = {
  /** Vector styles of the free base map, by day and by night. */
  mapStyle: dayStyle,
  nightMapStyle: settings.KT_MAP_STYLE_NIGHT || dayStyle,
  /** Host of the Mapbox API: raster tiles and geocoding. */
  mapboxApi: settings.KT_MAPBOX_API || 'https://api.mapbox.com',
  /** Overpass interpreter, asked for traffic controls. */
  overpass: settings.KT_OVERPASS || 'https://overpass-api.de/api/interpreter',
  /** Host of the Spotify Web API, asked for the playlists of drivers who have linked their account. */
  spotifyApi: settings.KT_SPOTIFY_API || 'https://api.spotify.com',
  /** Nominatim service that knows what is at a position. */
  geocoder: settings.KT_GEOCODER || 'https://nominatim.openstreetmap.org',
  /** Map that anybody can open in a browser, for those who are told where a driver is. */
  webMap: settings.KT_WEB_MAP || 'https://maps.google.com',
  /** Host of the service behind the live voice on the AR drive page. */
  openAiApi: settings.KT_OPENAI_API || 'https://api.openai.com',
  /** What the camera's object detector has learnt: 18 MB, in a folder that phones may keep. */
  detectorWeights: settings.KT_DETECTOR_WEIGHTS || '/assets/coco-ssd/model.json',
  /** Domain of the video site whose links in posts are played in place; none unless set. */
  videoSite,
  /** Domain of its short links. */
  videoShortSite: settings.KT_VIDEO_SHORT_SITE || '',
  /** Where its player pages are, up to a video's id. */
  videoPlayer: settings.KT_VIDEO_PLAYER || `https://${videoSite}/embed/`,
  /** The same for songs. */
  musicSite,
  musicPlayer: settings.KT_MUSIC_PLAYER || `https://${musicSite}/embed/track/`,
} as const;

declare global {
  interface ImportMetaEnv {
    readonly KT_MAP_STYLE?: string;
    readonly KT_MAP_STYLE_NIGHT?: string;
    readonly KT_MAPBOX_API?: string;
    readonly KT_OVERPASS?: string;
    readonly KT_OPENAI_API?: string;
    readonly KT_DETECTOR_WEIGHTS?: string;
    readonly KT_SPOTIFY_API?: string;
    readonly KT_GEOCODER?: string;
    readonly KT_WEB_MAP?: string;
    readonly KT_VIDEO_SITE?: string;
    readonly KT_VIDEO_SHORT_SITE?: string;
    readonly KT_VIDEO_PLAYER?: string;
    readonly KT_MUSIC_SITE?: string;
    readonly KT_MUSIC_PLAYER?: string;
  }
}

type Params = Record<string, string | number>;

/** The address of a page (a page name of the shell, or an absolute path), with the cache-buster of every page hop. */
export function pageAddress(path: string, params: Params = {}): string {
  return freshAddress(plainAddress(path, params));
}

/** Any address, with the cache-buster. */
export function freshAddress(address: string): string {
  return `${address}${address.includes('?') ? '&' : '?'}t=${Date.now()}`;
}

/** The same without the cache-buster, for the few hops that go without it. */
export function plainAddress(path: string, params: Params = {}): string {
  const query = new URLSearchParams(Object.entries(params).map(([name, value]) => [name, String(value)])).toString();
  return `${path.startsWith('/') ? path : `/korvel-tambo-shell/${path}`}${query && `?${query}`}`;
}

/** A page's path as it is compared: pages answer with and without their file extension. */
export function barePath(path: string): string {
  return path.replace(/\.html$/, '').replace(/\/+$/, '') || '/';
}
