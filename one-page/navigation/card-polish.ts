/*
 * Rewrites the text of the next maneuver's card in the page while a route is active, and puts an
 * arrow before it. A timer looks for the card again and again, so text that is replaced later gets
 * reworded too. The road's name comes from the current step, the next one or the shared state, and
 * goes through the same pure functions that the tests call.
 */
import { kt2 } from '../../browser/kt2.ts';
import type { RouteStep } from '../../lib/route/route-step.ts';

const CHECK_EVERY_MS = 600;
const FIRST_AFTER_LOAD_MS = 900;
const TITLE = 'NEXT MANEUVER';
/** More than a card holds. */
const LONGEST_CARD = 260;

/**
 * Anchored at both ends, so "Oak Road" still counts as a real name.
 */
const NAMELESS = /^(road|the road|unnamed road|undefined|null)$/i;
const ONTO: Array<[generic: RegExp, words: string]> = [
  [/\bcontinue on the road\b/gi, 'Continue on'],
  [/\bstart onto the road\b/gi, 'start onto'],
  [/\bturn onto the road\b/gi, 'turn onto'],
  [/\barrive onto the road\b/gi, 'arrive at'],
];

/** Without phrases about lanes, and with the road's name where there is one. */
export function polished(text: string, road: string): string {
  // Spaces are collapsed after the lane phrases are gone, so that the patterns in ONTO, which
  // expect single spaces, can match.
  const short = text
    .replace(/\buse lane \d+\b\.?/gi, '')
    .replace(/\bstay in the correct lane\b\.?/gi, '')
    .replace(/\s+/g, ' ')
    .trim();
  // The replacement is a function because "$&" and the like in a road's name would be expanded in
  // a plain string.
  const named = road ? ONTO.reduce((line, [generic, words]) => line.replace(generic, () => `${words} ${road}`), short) : short;
  return named.replace(/\bnow,\s*(continue|start)\b/gi, (_, word: string) => `Now, ${word.toLowerCase()}`).replace(/\s+\./g, '.');
}

/**
 * The first match wins, so order matters: "keep left at the exit" gives ← because that row stands
 * before the one with "exit".
 */
const ARROWS: Array<[words: RegExp, arrow: string]> = [
  [/u-?turn/, '↶'],
  [/sharp left/, '↙'],
  [/slight left/, '↖'],
  [/turn left|keep left|left lane|left two lanes/, '←'],
  [/sharp right/, '↘'],
  [/slight right/, '↗'],
  [/turn right|keep right|right lane|right two lanes|exit/, '→'],
  [/arriv/, '◆'],
];

export const cardArrow = (text: string) => ARROWS.find(([words]) => words.test(text.toLowerCase()))?.[1] ?? '↑';

export function roadOf(step: RouteStep | undefined, next: RouteStep | undefined, current = ''): string {
  return [step?.name, next?.name, current].map((name) => name?.trim() ?? '').find((name) => name && !NAMELESS.test(name)) ?? '';
}

/** The largest box with the title that is no longer than a card. Only the title is looked for in the whole page. */
function findCard(): HTMLElement | undefined {
  const title = document.evaluate(`.//text()[contains(., "${TITLE}")]`, document.body, null, XPathResult.FIRST_ORDERED_NODE_TYPE).singleNodeValue;
  let card: HTMLElement | undefined;
  // Climbing ends at the first ancestor with 260 characters or more, so the card is the outermost
  // fitting box below it.
  for (let box = title?.parentElement; box && (box.textContent?.trim() ?? '').length < LONGEST_CARD; box = box.parentElement) {
    if (box.matches('div, section, article')) card = box;
  }
  return card;
}

/**
 * textOf compares the whole class attribute, so a second class on the chip would let its arrow
 * into the text.
 */
const CHIP = 'kt-nav-arrow-chip';
/** What stands there besides our own arrow. */
const textOf = (element: HTMLElement): string =>
  [...element.childNodes]
    .map((node) => (node instanceof HTMLElement ? (node.className === CHIP ? '' : textOf(node)) : (node.textContent ?? '')))
    .join(' ');

/** Words an earlier module's card as a driver reads it, with an arrow before them. */
function polishCard(): void {
  const route = kt2().routeGet?.();
  // Without an active route the page isn't searched at all.
  const card = route?.active ? findCard() : undefined;
  if (!route || !card) return;
  const index = route.currentStepIndex;
  const road = roadOf(route.routeSteps[index], route.routeSteps[index + 1], kt2().currentRoadName);
  const whole = textOf(card);
  const text = polished(whole, road);
  if (!text || text === whole) return;
  const place =
    [...card.querySelectorAll<HTMLElement>('div, span, p')].find((part) =>
      /road|lane|turn|continue|start|arrive|exit/i.test(textOf(part)),
    ) ?? card;
  // The place found may include the title, which must not be written into the line again.
  const line = polished(textOf(place), road).replace(/^next maneuver\s*/i, '');
  if (!line) return;
  let chip = card.querySelector(`.${CHIP}`);
  if (!chip) {
    chip = Object.assign(document.createElement('span'), { className: CHIP });
    place.prepend(chip);
  }
  // The arrow follows the whole card's text, not just the line that is rewritten.
  chip.textContent = cardArrow(text);
  // Text that is already right is left untouched, so repeated runs don't keep changing these
  // nodes.
  for (const node of place.childNodes) if (node instanceof Text && node.data !== ` ${line}`) node.data = ` ${line}`;
}

export function installCardPolish(): void {
  setInterval(polishCard, CHECK_EVERY_MS);
  window.addEventListener('load', () => setTimeout(polishCard, FIRST_AFTER_LOAD_MS));
}
