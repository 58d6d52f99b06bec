import { featuresOf } from './features.ts';
import type { RouteOption, RouteRequest } from './route-option.ts';

/** The answer to a route request as JSON text, or null when there is no way. */
export function answerWith(options: RouteOption[], { asFeatures }: RouteRequest): string | null {
  if (!options.length) return null;
  return JSON.stringify(asFeatures ? { ok: true, features: featuresOf(options) } : { ok: true, result: { options } });
}
