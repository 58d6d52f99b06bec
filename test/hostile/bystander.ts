/** Another phone in a process of its own: asks for its speed limit and a page all the time, and notes the longest wait. */
import https from 'node:https';
import { ownTime, threadName } from '../kit/own-time.ts';

const agent = new https.Agent({ rejectUnauthorized: false, keepAlive: true });
const EVERY_MS = 50;
let longest = 0;
let asking: Promise<unknown> = Promise.resolve();

const ask = (port: number, path: string, clock: () => number) =>
  new Promise<void>((resolve, reject) => {
    const asked = clock();
    const request = https.get({ host: '127.0.0.1', port, path, agent }, (reply) => {
      reply.resume().on('end', () => {
        longest = Math.max(longest, clock() - asked);
        if (reply.statusCode === 200) resolve();
        else reject(new Error(`${path} answered ${reply.statusCode}`));
      });
    });
    request.on('error', reject);
  });

process.on('message', async (message: { port: number; threads: string[] } | 'tell') => {
  if (message === 'tell') {
    // Who still waits has waited longest.
    await asking;
    process.send!(longest);
    longest = 0;
    return;
  }
  const { port, threads } = message;
  const clock = ownTime([threadName(), ...threads]);
  for (;;) {
    asking = Promise.all(['/api/korvel-tambo/road/speed-limit?lat=42.36&lng=-71.06&speed=30', '/page.html'].map((path) => ask(port, path, clock)));
    await asking;
    await new Promise((resolve) => setTimeout(resolve, EVERY_MS));
  }
});
process.on('disconnect', () => process.exit());
