import type { TestProject } from 'vitest/node';
import { type Built, buildAll, removeBuilt } from './build.ts';

declare module 'vitest' {
  interface ProvidedContext {
    built: Built;
  }
}

export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const built = await buildAll();
  project.provide('built', built);
  return () => removeBuilt(built);
}
