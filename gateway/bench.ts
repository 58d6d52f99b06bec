/*
 * Measures the time that the gateway adds, by asking a small local server both directly and
 * through a gateway started as a child process. That process gets a temporary folder as its public
 * directory and the local server as its backend, so both ways lead to the same answers. Calls run
 * strictly one after another, and the medians of both ways are compared. Processes, connections
 * and the folder are cleared away at the end, also after a failure.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createReadStream, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { ensureSelfSigned } from './self-signed.ts';

const CALLS = 2000;
/**
 * These calls are made but not counted, so that opening connections and compiling hot code don't
 * weigh on the result.
 */
const WARM_UP = 500;
const FILE_BYTES = 50_000;

const plain = new http.Agent({ keepAlive: true });
/**
 * Connections are kept, so that a handshake isn't paid for with each call. The certificate is
 * self-signed and would be refused without this option.
 */
const secure = new https.Agent({ keepAlive: true, rejectUnauthorized: false });

/** Prints what the gateway adds to a backend call and to a file, against a bare server that is asked directly. */
export async function benchGateway(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'gateway-bench-'));
  const file = join(folder, 'js/file.js');
  mkdirSync(join(folder, 'js'));
  writeFileSync(file, '/'.repeat(FILE_BYTES));

  const server = http.createServer((req, res) => {
    if (req.url === '/js/file.js') createReadStream(file).pipe(res.setHeader('Content-Length', FILE_BYTES));
    else res.setHeader('Content-Type', 'application/json').end('{"ok":true}');
  });
  // Port 0 lets the system choose a free one, which is read back below; the gateway is started in
  // the same way and prints its own.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const direct = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  const { tlsKeyFile, tlsCertFile } = await ensureSelfSigned(join(folder, 'tls'));
  const gateway = spawn(process.execPath, ['--import', 'tsx', fileURLToPath(new URL('main.ts', import.meta.url))], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: {
      ...process.env,
      GW_HOST: '127.0.0.1',
      GW_PORT: '0',
      GW_PUBLIC_DIR: folder,
      GW_TLS_KEY: tlsKeyFile,
      GW_TLS_CERT: tlsCertFile,
      API_TARGET: direct,
    },
  });
  try {
    const through = await addressOf(gateway);
    await compare('a backend call', '/api/korvel-tambo/route?deviceId=ktd-1', direct, through);
    await compare('a file of 50 kB', '/js/file.js', direct, through);
  } finally {
    gateway.kill();
    // The agents hold idle connections open. They are destroyed so that these don't keep the
    // server from closing.
    plain.destroy();
    secure.destroy();
    server.close();
    rmSync(folder, { recursive: true });
  }
}

/** The gateway's first line says where it listens; its log is read on, so that it never waits for us. */
async function addressOf(gateway: ChildProcess): Promise<string> {
  const lines = createInterface({ input: gateway.stdout! });
  // If the gateway exits before it prints anything, only close comes, with no line. Without it in
  // the race this would wait forever; with it, the missing address throws below.
  const [line] = (await Promise.race([once(lines, 'line'), once(lines, 'close')])) as [string?];
  const [address] = line?.match(/https:\S+/) ?? [];
  if (!address) throw new Error('the gateway did not start');
  return address;
}

async function compare(what: string, path: string, direct: string, through: string): Promise<void> {
  const times: { direct: number[]; through: number[] } = { direct: [], through: [] };
  // In turns, so that a busy moment of the machine falls on both.
  for (let call = -WARM_UP; call < CALLS; call++) {
    const pair = { direct: await timeCall(direct + path), through: await timeCall(through + path) };
    if (call < 0) continue;
    times.direct.push(pair.direct);
    times.through.push(pair.through);
  }
  const [alone, all] = [median(times.direct), median(times.through)];
  const ms = (time: number) => `${time.toFixed(2)} ms`;
  console.log(`gateway: adds ${ms(all - alone)} to ${what} (${ms(alone)} directly, ${ms(all)} through it)`);
}

async function timeCall(address: string): Promise<number> {
  const start = performance.now();
  const request = address.startsWith('https') ? https.get(address, { agent: secure }) : http.get(address, { agent: plain });
  const [reply] = (await once(request, 'response')) as [IncomingMessage];
  // The body must be read to its end: otherwise end never comes, and the connection isn't free for
  // the next call. So the time covers the whole transfer.
  await once(reply.resume(), 'end');
  return performance.now() - start;
}

function median(values: number[]): number {
  // Sorts a copy and takes the middle, which a few slow calls hardly move. Of 2000 values that is
  // index 1000, the upper of the two middle ones.
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}
