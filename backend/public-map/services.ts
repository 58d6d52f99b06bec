/** Where the services answer that know the real streets. */
export interface PublicServices {
  osrm: string;
  photon: string;
  nominatim: string;
  overpass: string;
  /** A vector style. */
  map: string;
}

/** Those of OpenStreetMap's community, for trying out. */
const DEFAULTS: PublicServices = {
  osrm: 'https://router.project-osrm.org',
  photon: 'https://photon.komoot.io',
  nominatim: 'https://nominatim.openstreetmap.org',
  overpass: 'https://overpass-api.de/api/interpreter',
  map: 'https://tiles.openfreemap.org/styles/liberty',
};

/** Null for invented streets. Throws, in words for whoever starts the app, when a setting makes no sense. */
export function readPublicServices(env: NodeJS.ProcessEnv): PublicServices | null {
  const { STREETS: streets = '' } = env;
  if (!['', 'invented', 'real'].includes(streets)) throw new Error(`STREETS is "${streets}": streets are "real" or "invented".`);
  if (streets !== 'real') return null;
  const slip = Object.keys(env).find((name) => name.startsWith('STREETS_') && !Object.hasOwn(DEFAULTS, name.slice(8).toLowerCase()));
  // Drivers' positions would go to the public service instead.
  if (slip) throw new Error(`${slip} is set, and there is no such setting.`);
  const entries = Object.entries(DEFAULTS).map(([name, usual]) => {
    const setting = `STREETS_${name.toUpperCase()}`;
    const address = env[setting] || usual;
    if (!/^https?:\/\/./.test(address) || !URL.canParse(address))
      throw new Error(`${setting} is "${address}": it needs scheme and host, such as ${usual}`);
    return [name, address.replace(/\/$/, '')];
  });
  return Object.fromEntries(entries) as PublicServices;
}
