import { installPackages } from './prepare.mjs';

installPackages();

// npm puts a shell between itself and us. Whoever ends npm ends that shell too, but not what runs in it.
const shell = process.ppid;
if (process.env.npm_lifecycle_event) setInterval(() => process.ppid === shell || process.kill(process.pid, 'SIGTERM'), 500).unref();

// In this process, so that there is no other one to be left behind.
const { register } = await import('tsx/esm/api');
register();
await import('./serve.ts');
