import { createPrivateKey, X509Certificate } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { generate } from 'selfsigned';

export interface TlsFiles {
  tlsKeyFile: string;
  tlsCertFile: string;
}

const YEARS_VALID = 2;
/** The server may run for so long before it starts again. */
const LEAST_LEFT_MS = 30 * 24 * 3_600_000;

/** Makes a TLS pair in the folder unless it has one that lasts. A phone on the same network can open the app with it. */
export async function ensureSelfSigned(folder: string): Promise<TlsFiles> {
  const files = { tlsKeyFile: join(folder, 'key.pem'), tlsCertFile: join(folder, 'cert.pem') };
  if (isGood(files)) return files;

  const notAfterDate = new Date();
  notAfterDate.setFullYear(notAfterDate.getFullYear() + YEARS_VALID);
  const pair = await generate([{ name: 'commonName', value: 'Korvel Tambo' }], {
    keyType: 'ec',
    algorithm: 'sha256',
    notAfterDate,
    extensions: [
      { name: 'extKeyUsage', serverAuth: true },
      {
        name: 'subjectAltName',
        altNames: [{ type: 2, value: 'localhost' }, ...ownAddresses().map((ip) => ({ type: 7 as const, ip }))],
      },
    ],
  });
  mkdirSync(folder, { recursive: true });
  writeFileSync(`${files.tlsKeyFile}.new`, pair.private, { mode: 0o600 });
  writeFileSync(`${files.tlsCertFile}.new`, pair.cert);
  // Only whole: half a file would take the place of a good one.
  for (const file of Object.values(files)) renameSync(`${file}.new`, file);
  return files;
}

/** A disk that was full has left empty ones, and whoever ended the start before, a key without its certificate. */
function isGood({ tlsKeyFile, tlsCertFile }: TlsFiles): boolean {
  try {
    const certificate = new X509Certificate(readFileSync(tlsCertFile));
    const [from, to] = [Date.parse(certificate.validFrom), Date.parse(certificate.validTo)];
    // The clock may have been ahead when it was made.
    if (from > Date.now() || to < Date.now() + LEAST_LEFT_MS) return false;
    return certificate.checkPrivateKey(createPrivateKey(readFileSync(tlsKeyFile)));
  } catch {
    return false;
  }
}

function ownAddresses(): string[] {
  const found = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []);
  const ipv4 = found.filter(({ family }) => family === 'IPv4').map(({ address }) => address);
  return [...new Set(['127.0.0.1', ...ipv4])];
}
