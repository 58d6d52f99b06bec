/*
 * Runs the real gateway over TLS in front of a small HTTP backend, both on free local ports, with
 * its files in a temporary folder. A test sends requests through ask or open, then looks at the
 * reply and at the list of what reached the backend. Each caller has to close what it started, or
 * the servers and the folder stay behind.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import http, { type IncomingHttpHeaders, type IncomingMessage, type OutgoingHttpHeaders, type ServerResponse } from 'node:http';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { ensureSelfSigned } from './self-signed.ts';
import { startGateway } from './server.ts';
import { type GatewaySettings, readSettings } from './settings.ts';

export interface Reply {
  status: number;
  headers: IncomingHttpHeaders;
  body: string;
}

interface Asked {
  method: string;
  url: string;
  headers: IncomingHttpHeaders;
  body: string;
}

type Answer = (res: ServerResponse, asked: Asked) => void;

const nameItself: Answer = (res, { method, url }) => res.setHeader('Content-Type', 'text/plain').end(`backend ${method} ${url}`);

/**
 * A gateway over a folder of files that hold their own names, and a backend that notes what it is asked.
 * The backend plays the chat service too.
 */
export async function startTestGateway(files: string[], settings: NodeJS.ProcessEnv = {}, more: Partial<GatewaySettings> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'gateway-'));
  for (const file of files) {
    mkdirSync(dirname(join(folder, file)), { recursive: true });
    writeFileSync(join(folder, file), file);
  }

  const asked: Asked[] = [];
  // A test may put another function in place of answer at any time, as it is looked up anew for
  // each request.
  const backend = Object.assign(http.createServer(), { answer: nameItself });
  backend.on('request', async (req: IncomingMessage, res: ServerResponse) => {
    // A request that breaks off counts as far as it came.
    const body = await text(req).catch(() => '');
    const one = { method: req.method!, url: req.url!, headers: req.headers, body };
    // Noted before the answer goes out, so a test that has its reply finds the request in the
    // list.
    asked.push(one);
    backend.answer(res, one);
  });
  backend.listen(0, '127.0.0.1');
  await once(backend, 'listening');
  const backendAddress = `http://127.0.0.1:${(backend.address() as AddressInfo).port}`;

  const tls = await ensureSelfSigned(join(folder, 'tls'));
  const env: NodeJS.ProcessEnv = {
    GW_HOST: '127.0.0.1',
    GW_PORT: '0',
    GW_PUBLIC_DIR: join(folder, 'public'),
    GW_CANDIDATE_DIR: join(folder, 'candidate'),
    GW_REGION_DIR: join(folder, 'regions'),
    API_TARGET: backendAddress,
    OPENAI_BASE_URL: `${backendAddress}/openai`,
    ...settings,
  };
  // Later parts win: the fresh TLS pair over the paths from the environment, and what the test
  // passes in more over both.
  const gateway = await startGateway({ ...readSettings(env), ...tls, ...more });
  const agent = new https.Agent({ keepAlive: true, ca: readFileSync(tls.tlsCertFile) });

  /** Plain requests: their paths leave as they are written here. */
  function open(method: string, path: string, headers: OutgoingHttpHeaders = {}) {
    return https.request({ host: '127.0.0.1', port: gateway.port, method, path, headers, agent });
  }

  async function ask(request: string, headers: OutgoingHttpHeaders = {}, body: string | Buffer = ''): Promise<Reply> {
    const [method = '', path = ''] = request.split(' ');
    // Counted in bytes, as "é" is one character but two bytes. A test that sets transfer-encoding
    // gets no length beside it.
    const length = body && !headers['transfer-encoding'] ? { 'content-length': Buffer.byteLength(body) } : {};
    const sent = open(method, path, { ...headers, ...length });
    sent.end(body);
    const [reply] = (await once(sent, 'response')) as [IncomingMessage];
    return { status: reply.statusCode!, headers: reply.headers, body: await text(reply) };
  }

  return {
    env,
    folder,
    port: gateway.port,
    backend,
    backendAddress,
    asked,
    open,
    ask,
    async close() {
      // Drops the kept-alive connections of the client first, since the gateway's close waits
      // until its connections have ended.
      agent.destroy();
      await gateway.close();
      backend.close();
      backend.closeAllConnections();
      rmSync(folder, { recursive: true });
    },
  };
}
