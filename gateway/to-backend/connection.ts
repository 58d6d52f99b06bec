import http from 'node:http';
import https from 'node:https';

export interface BackendConnection {
  target: string;
  agent: http.Agent;
  request: typeof http.request;
}

/** Node servers drop a connection after 5 idle seconds. Leaving first, we never send a call into one being closed. */
const IDLE_MS = 4000;

/** The way to the backend: its connections stay open between calls. */
export function connectBackend(target: string): BackendConnection {
  if (!/^https?:\/\/./.test(target)) throw new Error(`API_TARGET needs a scheme, such as http://127.0.0.1:3002: ${target}`);
  const { Agent, request } = target.startsWith('https:') ? https : http;
  return { target, agent: new Agent({ keepAlive: true, timeout: IDLE_MS }), request };
}
