/*
 * Runs a real HTTPS server on a self-signed pair, replaces the two files beneath it one after the
 * other, and looks at which certificate a new TLS connection is shown. The state between the two
 * copies is tested as well. Afterwards a moved clock and an emptied key file each have the pair
 * made anew.
 */
import { once } from 'node:events';
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect } from 'node:tls';
import { expect, onTestFinished, test, vi } from 'vitest';
import { followCertificate, readCertificate } from './certificate.ts';
import { ensureSelfSigned } from './self-signed.ts';

test('a certificate that is renewed while phones drive is the one that they get, and one that is not valid for long is made anew at the start', async () => {
  for (const how of ['log', 'warn'] as const) vi.spyOn(console, how).mockReturnValue();
  // Only the date is faked: the polling below needs timers that really run.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const folder = mkdtempSync(join(tmpdir(), 'certificate-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const files = await ensureSelfSigned(join(folder, 'used'));
  const first = readCertificate(files);
  expect(readCertificate(await ensureSelfSigned(join(folder, 'used')))).toEqual(first);

  const server = https.createServer(first).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const leave = followCertificate(server, files, 20);
  onTestFinished(() => void server.close());
  onTestFinished(leave);
  const shown = () =>
    new Promise<string>((resolve, reject) => {
      const socket = connect({ port: (server.address() as AddressInfo).port, host: '127.0.0.1', rejectUnauthorized: false }, () => {
        resolve(socket.getPeerCertificate().fingerprint256);
        socket.destroy();
      }).on('error', reject);
    });
  const before = await shown();
  const renewed = await ensureSelfSigned(join(folder, 'renewed'));
  // With only the key renewed, the two don't belong together and setSecureContext throws. The
  // warning shows that the gateway has looked, so the check after it can't pass too early.
  copyFileSync(renewed.tlsKeyFile, files.tlsKeyFile);
  await expect.poll(() => vi.mocked(console.warn).mock.calls.length).toBeGreaterThan(0);
  expect(await shown()).toBe(before);
  copyFileSync(renewed.tlsCertFile, files.tlsCertFile);
  await expect.poll(shown).not.toBe(before);

  leave();
  // Two years later, and then with a clock that is right again.
  for (const days of [2 * 365, -100]) {
    const { cert } = readCertificate(files);
    // Each step counts from the date that the last one set: the second goes from 730 days ahead
    // back to 630, before the certificate made at 730.
    vi.setSystemTime(Date.now() + days * 24 * 3_600_000);
    expect(readCertificate(await ensureSelfSigned(join(folder, 'used'))).cert).not.toEqual(cert);
  }
  writeFileSync(files.tlsKeyFile, '');
  expect(readCertificate(await ensureSelfSigned(join(folder, 'used'))).key.length).toBeGreaterThan(0);
});
