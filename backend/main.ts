import { endInOrder } from './end-in-order.ts';
import { readPublicServices } from './public-map/services.ts';
import { startBackend } from './server.ts';

/** Starts the embedded backend by itself: `PORT`, `HOST` and `DATABASE` say where, `STREETS` on which streets. */
const publicServices = readPublicServices(process.env);
const { port, close } = await startBackend({
  port: Number(process.env.PORT ?? 4100),
  host: process.env.HOST,
  database: process.env.DATABASE,
  publicServices,
  company: true,
});
endInOrder(close);
console.log(`[backend] http://127.0.0.1:${port} (its streets are ${publicServices ? 'real' : 'invented'})`);
