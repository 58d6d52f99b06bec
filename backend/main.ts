import { startBackend } from './server.ts';

/** Starts the embedded backend by itself: `PORT`, `HOST` and `DATABASE` say where. */
const { port } = await startBackend({
  port: Number(process.env.PORT ?? 4100),
  host: process.env.HOST,
  database: process.env.DATABASE,
  company: true,
});
console.log(`[backend] http://127.0.0.1:${port} (its streets are invented)`);
