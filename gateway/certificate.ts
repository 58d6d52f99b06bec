import { readFileSync, unwatchFile, watchFile } from 'node:fs';
import type { Server } from 'node:https';
import type { TlsFiles } from './self-signed.ts';

const LOOK_MS = 60_000;

export const readCertificate = ({ tlsKeyFile, tlsCertFile }: TlsFiles) => ({ key: readFileSync(tlsKeyFile), cert: readFileSync(tlsCertFile) });

/**
 * Certificates last some months and are renewed in place: new connections get the new one, and nobody has to start the
 * server again. Gives what ends that.
 */
export function followCertificate(server: Server, files: TlsFiles, lookMs = LOOK_MS): () => void {
  const watched = [files.tlsKeyFile, files.tlsCertFile];
  const take = () => {
    try {
      server.setSecureContext(readCertificate(files));
      console.log('[gateway] took the renewed certificate');
    } catch (error) {
      // One of the two is new already; the other one follows.
      console.warn('[gateway] keeps its certificate:', (error as Error).message);
    }
  };
  for (const file of watched) watchFile(file, { interval: lookMs, persistent: false }, take);
  return () => watched.forEach((file) => unwatchFile(file, take));
}
