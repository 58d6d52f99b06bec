import type { IncomingMessage } from 'node:http';
import { text } from 'node:stream/consumers';
import type { Request, RequestHandler, Response } from 'express';
import type { BackendConnection } from './connection.ts';
import { answerFailure, answerText, type Failure, whileWanted } from './relays.ts';
import { leadsAstray } from './stray-paths.ts';

const FAILURE: Failure = { log: '[KORVEL_EYE_API_PROXY_V1]', status: 502, error: 'korvel_eye_proxy_failed', field: 'detail' };

/** Passes on path, query, body and content type as they came, and none of the caller's other headers. */
export function copilotRelay(backend: BackendConnection): RequestHandler {
  return async (req, res) => {
    if (leadsAstray(req.originalUrl)) return void res.sendStatus(400);
    try {
      const reply = await ask(backend, req, res, Buffer.isBuffer(req.body) ? req.body : null);
      answerText(res, reply.statusCode ?? 502, reply.headers['content-type'], await text(reply));
    } catch (error) {
      answerFailure(res, FAILURE, error);
    }
  };
}

function ask({ target, agent, request }: BackendConnection, req: Request, res: Response, body: Buffer | null): Promise<IncomingMessage> {
  const { method, originalUrl: path } = req;
  const sent = method === 'GET' || method === 'HEAD' ? null : body;
  const headers = {
    'Content-Type': req.get('content-type') ?? 'application/json',
    ...res.locals.network,
    ...(sent && { 'Content-Length': sent.length }),
  };
  return new Promise((resolve, reject) => {
    const options = { method, path, headers, agent, signal: whileWanted(res) };
    request(target, options).on('response', resolve).on('error', reject).end(sent);
  });
}
