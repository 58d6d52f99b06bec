// @ts-expect-error The library has no types for it.
import MapWorker from 'maplibre-gl/dist/maplibre-gl-worker.mjs';

/** The map library's worker. The build would leave out what nobody names. */
Object.assign(self, { MapWorker });
