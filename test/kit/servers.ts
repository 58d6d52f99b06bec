import { type Backend, type BackendOptions, startBackend } from '../../backend/server.ts';
import { startGateway } from '../../gateway/server.ts';
import { readSettings } from '../../gateway/settings.ts';
import type { Built } from './build.ts';

export interface Servers {
  /** The address at which the app opens. */
  origin: string;
  backend: Backend;
  close(): Promise<void>;
}

/** The embedded backend with nothing stored, and the gateway before it, reached from this machine only. */
export async function startServers({ publicDir, tlsKeyFile, tlsCertFile }: Built, port = 0, more: BackendOptions = {}): Promise<Servers> {
  const backend = await startBackend({ host: '127.0.0.1', port: 0, database: ':memory:', keepsRequests: true, pagesDir: publicDir, isBehindGateway: true, ...more });
  const apiTarget = `http://127.0.0.1:${backend.port}`;
  const settings = { ...readSettings({}), host: '127.0.0.1', apiTarget, namesNetworks: true, publicDir, tlsKeyFile, tlsCertFile };
  // Somebody else may have the port.
  const gateway = await startGateway({ ...settings, port }).catch(() => startGateway({ ...settings, port: 0 }));
  return {
    origin: `https://127.0.0.1:${gateway.port}`,
    backend,
    async close() {
      await gateway.close();
      await backend.close();
    },
  };
}
