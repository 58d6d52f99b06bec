/*
 * Bundles the phone's `index.ts` into one unminified script, `phone.js`, which sets the global
 * `installPhone`.
 */
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vite';

export default defineConfig({
  publicDir: false,
  build: {
    minify: false,
    lib: { entry: fileURLToPath(new URL('index.ts', import.meta.url)), formats: ['iife'], name: 'installPhone', fileName: () => 'phone.js' },
  },
});
