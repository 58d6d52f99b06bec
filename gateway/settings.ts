import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

export interface GatewaySettings {
  host: string;
  port: number;
  /** Scheme, host and port of the backend service. */
  apiTarget: string;
  appBuild: string;
  /** What the app keeps: the TLS pair, the embedded backend's records and the log of requests; built pages, too, when it is set. */
  dataDir: string;
  tlsKeyFile: string;
  tlsCertFile: string;
  /** Root of every served page and file. */
  publicDir: string;
  /** GeoJSON files of the road objects, one a region. */
  regionDir: string;
  defaultRegion: string;
  /** Second folder with pages that are tried out; none unless set. */
  candidateDir: string | undefined;
  /** Whether the backend links drivers' accounts at the music service. */
  hasMusicService: boolean;
  /** How many connections one address may hold; more where another proxy stands before the gateway. */
  connectionsPerClient: number;
  /** How many GB drivers' photos and videos may fill at the embedded backend. */
  mediaGb: number;
  /** Addresses of the proxies before the gateway; they tell whose request they pass on. */
  proxies: string | false;
  /** Whether the backend is told which phones share an address. Only the embedded one is: others get each header as it came. */
  namesNetworks: boolean;
  /** How long a phone may send and take nothing in the middle of a request. */
  patienceMs: number;
  /** Whether the backend answers the sister platform's calls below `/api` too. */
  hasPlatformApi: boolean;
  openAiApi: string;
  /** Read for each request, so that a key can come and go while the gateway runs. */
  openAiKey(): string | undefined;
  /** What the key may be used for at most. */
  answersADay: number;
  talksADay: number;
}

const projectDir = fileURLToPath(new URL('..', import.meta.url));

export function readSettings(env: NodeJS.ProcessEnv): GatewaySettings {
  const dataDir = resolve(env.GW_DATA_DIR || join(projectDir, '.local'));
  return {
    host: env.GW_HOST || '0.0.0.0',
    port: Number(env.GW_PORT || 3011),
    apiTarget: env.API_TARGET || 'http://127.0.0.1:3002',
    appBuild: env.APP_BUILD || String(Date.now()),
    dataDir,
    tlsKeyFile: env.GW_TLS_KEY || join(dataDir, 'tls/key.pem'),
    tlsCertFile: env.GW_TLS_CERT || join(dataDir, 'tls/cert.pem'),
    publicDir: resolve(env.GW_PUBLIC_DIR || join(env.GW_DATA_DIR ? dataDir : projectDir, 'dist')),
    regionDir: env.GW_REGION_DIR || join(projectDir, 'data/osm'),
    defaultRegion: env.GW_DEFAULT_REGION || '',
    candidateDir: env.GW_CANDIDATE_DIR || undefined,
    // The embedded backend does.
    hasMusicService: env.GW_MUSIC_SERVICE ? env.GW_MUSIC_SERVICE === 'on' : !env.API_TARGET,
    connectionsPerClient: Number(env.GW_CONNECTIONS_PER_CLIENT || 200),
    mediaGb: Number(env.GW_MEDIA_GB || 4),
    proxies: env.GW_PROXIES || false,
    namesNetworks: false,
    patienceMs: 120_000,
    hasPlatformApi: env.GW_PLATFORM_API ? env.GW_PLATFORM_API === 'on' : !env.API_TARGET,
    openAiApi: env.OPENAI_BASE_URL || 'https://api.openai.com/v1',
    openAiKey: () => env.OPENAI_API_KEY,
    answersADay: Number(env.OPENAI_ANSWERS_A_DAY || 6000),
    talksADay: Number(env.OPENAI_TALKS_A_DAY || 10),
  };
}
