import type { StyleSpecification } from 'maplibre-gl';
import { type Ask, nobodyKnows } from './ask.ts';
import type { KeptAnswers } from './kept-answers.ts';
import { nightStyle } from './night-style.ts';

const LASTS_MS = 24 * 3_600_000;
/** Pages show it on the map. */
const CREDIT = '© OpenStreetMap contributors';

/** The base map's style, with all that it needs by whole addresses, and dark by night. */
export function styleFinder(address: string, ask: Ask, kept: KeptAnswers) {
  const stored = kept<StyleSpecification>('style', LASTS_MS);
  return async (light: 'day' | 'night'): Promise<StyleSpecification> => {
    const style = await stored.getOr(address, async () => {
      const { status, json } = await ask(address);
      if (status !== 200 || !(json as StyleSpecification).layers) throw nobodyKnows(`status ${status}`);
      return withWholeAddresses(json as StyleSpecification, address);
    });
    const isNight = light === 'night';
    const shown = isNight ? nightStyle(style) : style;
    // Who draws on a dark map takes light colours.
    return { ...shown, metadata: { ...(style.metadata as object), 'kt:dark': isNight } };
  };
}

function withWholeAddresses(style: StyleSpecification, base: string): StyleSpecification {
  // What stands in braces is filled in by the map.
  const whole = (path: string) => new URL(path, base).href.replaceAll('%7B', '{').replaceAll('%7D', '}');
  const { glyphs, sprite } = style;
  const sources = Object.entries(style.sources).map(([name, source]) => [
    name,
    {
      ...source,
      attribution: CREDIT,
      ...('url' in source && typeof source.url === 'string' && { url: whole(source.url) }),
      ...('tiles' in source && source.tiles && { tiles: source.tiles.map(whole) }),
    },
  ]);
  return {
    ...style,
    sources: Object.fromEntries(sources),
    ...(glyphs && { glyphs: whole(glyphs) }),
    ...(typeof sprite === 'string' && { sprite: whole(sprite) }),
    ...(Array.isArray(sprite) && { sprite: sprite.map(({ id, url }) => ({ id, url: whole(url) })) }),
  };
}
