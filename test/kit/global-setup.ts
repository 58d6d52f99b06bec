/*
 * Builds once, provides the result to the tests as `built`, and returns its removal as teardown.
 */
import type { TestProject } from 'vitest/node';
import { buildAll, removeBuilt } from './build.ts';

export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const built = await buildAll();
  project.provide('built', built);
  return () => removeBuilt(built);
}
