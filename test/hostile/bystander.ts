/**
 * Another phone in a process of its own: asks for its speed limit and a page all the time, and notes the longest wait.
 * It has nothing else to do, so what delays its own clock is the machine's load.
 */
import https from 'node:https';

const agent = new https.Agent({ rejectUnauthorized: false, keepAlive: true });
const EVERY_MS = 50;
let longest = 0;
let delay = 0;
let asking: Promise<unknown> = Promise.resolve();

const ask = (port: number, path: string) =>
  new Promise<void>((resolve, reject) => {
    const asked = performance.now();
    const request = https.get({ host: '127.0.0.1', port, path, agent }, (reply) => {
      reply.resume().on('end', () => {
        longest = Math.max(longest, performance.now() - asked);
        if (reply.statusCode === 200) resolve();
        else reject(new Error(`${path} answered ${reply.statusCode}`));
      });
    });
    request.on('error', reject);
  });

process.on('message', async (port: number | 'tell') => {
  if (port === 'tell') {
    // Who still waits has waited longest.
    await asking;
    process.send!({ longest, delay });
    longest = delay = 0;
    return;
  }
  for (;;) {
    asking = Promise.all([ask(port, '/api/korvel-tambo/road/speed-limit?lat=42.36&lng=-71.06&speed=30'), ask(port, '/page.html')]);
    await asking;
    await new Promise((resolve) => setTimeout(resolve, EVERY_MS));
  }
});
let last = performance.now();
setInterval(() => {
  delay = Math.max(delay, performance.now() - last - EVERY_MS);
  last = performance.now();
}, EVERY_MS);
process.on('disconnect', () => process.exit());
