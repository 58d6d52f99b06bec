import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import compression from 'compression';
import express, { type ErrorRequestHandler } from 'express';
import { WAITING_CONNECTIONS } from '../gateway/connections.ts';
import { readable } from '../gateway/log.ts';
import { nameNetwork } from '../gateway/networks.ts';
import { noChangesFromElsewhere } from '../gateway/other-sites.ts';
import { parseJson } from '../gateway/request-bodies.ts';
import { profileEndpoints } from './account/driver-profiles.ts';
import { drivenOnEarlierDay, statsEndpoints } from './account/driver-stats.ts';
import { driveMeasuring } from './account/drives.ts';
import { joinEarlierPhones } from './account/earlier-sign-ins.ts';
import { garageEndpoints } from './account/garage.ts';
import { savedPlaceEndpoints } from './account/saved-places.ts';
import { shellProfileEndpoints } from './account/shell-profile.ts';
import { baseMapEndpoints } from './base-map.ts';
import { copilotEndpoints } from './copilot/endpoints.ts';
import { coreUploadEndpoints, guardCoreUploads } from './media/core-uploads.ts';
import { closeDatabaseFile } from './database-file.ts';
import { openDatabase } from './database.ts';
import { createFaults, type Faults } from './faults.ts';
import { gpsDebugEndpoint } from './gps-debug.ts';
import { mediaEndpoints } from './media/stored-media.ts';
import { musicServiceEndpoints } from './music-service.ts';
import { geocoderSearchEndpoints } from './places/geocoder-search.ts';
import { placeSearchEndpoints } from './places/place-search.ts';
import { reverseGeocodingEndpoints } from './places/reverse-geocoding.ts';
import { platformEndpoints } from './platform/endpoints.ts';
import type { PublicServices } from './public-map/services.ts';
import { requestBodies } from './request-bodies.ts';
import { captureEndpoints } from './road/captures.ts';
import { hazardEndpoints } from './road/community-hazards.ts';
import { mapDataEndpoints } from './road/map-data.ts';
import { safetyEndpoints } from './road/safety.ts';
import { sosEndpoints } from './road/sos.ts';
import { speedLimitEndpoints } from './road/speed-limits.ts';
import { trafficControlEndpoints } from './road/traffic-controls.ts';
import { workZoneEndpoints } from './road/work-zones.ts';
import { isFull } from './room.ts';
import { routeEndpoints } from './route-service.ts';
import { socialEndpoints } from './social/endpoints.ts';
import type { Streets } from './streets.ts';
import { inTurn } from './turns.ts';
import { inventedStreets } from './world/invented-streets.ts';

export interface Backend {
  port: number;
  faults: Faults;
  close(): Promise<void>;
}

export interface BackendOptions {
  /** 0, or none, takes a free one. */
  port?: number;
  /** This machine only, unless told otherwise. */
  host?: string;
  /** Path of the SQLite file; in memory by default. */
  database?: string;
  /** How large that file may grow; as large as six gigabytes by default. */
  largestFile?: number;
  /** Whether only the gateway asks, which says what network a phone is in. Otherwise each address is one. */
  isBehindGateway?: boolean;
  /** The services that know real streets; without them streets are invented. */
  publicServices?: PublicServices | null;
  /** Whether invented drivers post and answer, on invented streets. */
  company?: boolean;
  /** For tests, which look at what was asked. */
  keepsRequests?: boolean;
  /** Where the built pages lie that the sister platform serves; they may come later. */
  pagesDir?: string;
}

/** The embedded backend: it stands in for the service behind the gateway, on streets of its own invention or on real ones. */
export async function startBackend(options: BackendOptions = {}): Promise<Backend> {
  const {
    port = 0,
    host = '127.0.0.1',
    database = ':memory:',
    largestFile,
    company = false,
    keepsRequests = false,
    pagesDir,
    publicServices,
  } = options;
  const records = openDatabase(database, largestFile);
  joinEarlierPhones(records);
  const { faults, misbehave } = createFaults(keepsRequests);
  // Whoever is on invented streets starts without them.
  const real = publicServices ? await import('./public-map/real-streets.ts') : null;
  const streets: Streets = real ? real.realStreets(publicServices!, records) : inventedStreets;

  const app = express();
  app.disable('x-powered-by');
  if (!options.isBehindGateway) app.use(nameNetwork);
  app.use('/api/korvel-tambo', noChangesFromElsewhere);
  guardCoreUploads(app);
  app.use(compression({ filter: isWorthPacking }));
  app.use(requestBodies());
  app.use(inTurn(drivenOnEarlierDay(records)));
  app.use(parseJson);
  app.use(misbehave);
  if (real) app.use(real.noteAsker);
  driveMeasuring(app, records);
  socialEndpoints(app, records, streets, company && !publicServices);
  baseMapEndpoints(app, streets);
  mapDataEndpoints(app, streets);
  routeEndpoints(app, streets, faults);
  placeSearchEndpoints(app, streets);
  reverseGeocodingEndpoints(app, streets);
  geocoderSearchEndpoints(app, streets);
  gpsDebugEndpoint(app);
  speedLimitEndpoints(app, streets);
  trafficControlEndpoints(app, records, streets);
  workZoneEndpoints(app, streets);
  hazardEndpoints(app, records, streets);
  sosEndpoints(app);
  safetyEndpoints(app);
  shellProfileEndpoints(app, records, streets);
  captureEndpoints(app, records);
  copilotEndpoints(app, records, streets);
  mediaEndpoints(app, records);
  profileEndpoints(app, records);
  statsEndpoints(app, records);
  savedPlaceEndpoints(app, records);
  garageEndpoints(app, records);
  coreUploadEndpoints(app, records);
  musicServiceEndpoints(app);
  platformEndpoints(app, records, pagesDir);
  // No outside map vendor belongs to the invented streets.
  app.get('/api/korvel-tambo/mapbox-token', (_request, response) => void response.json({ ok: true, hasToken: false }));
  app.use((request, response) => {
    const tell = () => void response.json({ ok: false, error: 'not_found' });
    response.status(404);
    if (pagesDir && request.accepts(['json', 'html']) === 'html')
      response.sendFile('not-found.html', { root: pagesDir }, (error) => error && !response.headersSent && tell());
    else tell();
  });
  app.use(answerErrors);

  // Videos may take their time, but the head of a request may not. The gateway leaves idle connections long before we
  // do: ended by a busy backend, one could already hold the next request.
  const server = createServer({ requestTimeout: 0, headersTimeout: 60_000, keepAliveTimeout: 60_000 }, app);
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen({ port, host, backlog: WAITING_CONNECTIONS }, resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    faults,
    async close() {
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await closed;
      closeDatabaseFile(records);
    },
  };
}

/** The library doesn't know that map tiles shrink, too. */
const isWorthPacking: compression.CompressionFilter = (request, response) =>
  /vector-tile/.test(String(response.getHeader('Content-Type'))) || compression.filter(request, response);

const ERRORS: Partial<Record<number, string>> = { 413: 'too_large', 507: 'storage_full' };

const answerErrors: ErrorRequestHandler = (error: { status?: number; code?: string; message?: string }, request, response, _next) => {
  const status = isFull(error) ? 507 : (error.status ?? 500);
  if (status === 500) console.error('[backend]', request.method, readable(request.path), error.message);
  const code = ERRORS[status] ?? (status < 500 ? 'bad_request' : 'internal_error');
  response.status(status).json({ ok: false, error: code, ...(status === 500 ? {} : { detail: error.message }) });
};
