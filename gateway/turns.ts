import type { RequestHandler } from 'express';
import { networkPart } from './networks.ts';

export type Turns = (network: string, work: () => void) => void;

/** Each network has one thing done before the first has its next: hundreds of requests from one hold up nobody else's. */
export function takingTurns(): Turns {
  const waiting = new Map<string, Array<() => void>>();
  // What has arrived meanwhile is read between two rounds.
  const round = () => {
    for (const [network, works] of waiting) {
      works.shift()!();
      if (!works.length) waiting.delete(network);
    }
    if (waiting.size) setImmediate(round);
  };
  return (network, work) => {
    const works = waiting.get(network);
    if (works) return void works.push(work);
    if (!waiting.size) setImmediate(round);
    waiting.set(network, [work]);
  };
}

export const answerInTurn = (inTurn: Turns): RequestHandler => (request, response, next) =>
  // Nobody waits any more for what is asked by who has hung up.
  inTurn(networkPart(request.ip ?? ''), () => response.destroyed || next());
