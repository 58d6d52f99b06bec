/** Where somebody was in a list of cards: the one in the middle of the screen, and its distance from the top. */
export interface CardPlace {
  id?: string;
  top?: number;
}

/** Between two cards the next one counts. */
const LOOKED_AT = [0.5, 0.3, 0.7];
const SETTLES_IN_FRAMES = 4;

/** Finds such a place again after a look at another page. Each card, or something in it, has its id in the attribute. */
export function cardPlaces(cards: string, idAttribute: string) {
  const idOf = (card: Element) => (card.hasAttribute(idAttribute) ? card : card.querySelector(`[${idAttribute}]`))?.getAttribute(idAttribute);

  return {
    /** Also below a sheet that is open. */
    placeInSight(): CardPlace {
      const shown = [...document.querySelectorAll(cards)].map((card) => ({ card, box: card.getBoundingClientRect() }));
      const cardAt = (x: number, y: number) => shown.find(({ box }) => box.left <= x && x < box.right && box.top <= y && y < box.bottom)?.card;
      const card = LOOKED_AT.map((part) => cardAt(innerWidth / 2, innerHeight * part)).find(Boolean);
      const id = card && idOf(card);
      return id ? { id, top: card.getBoundingClientRect().top } : {};
    },
    /** Brings the card back to where it was on the screen, if it is there. Those around it get their true heights as they come into sight. */
    returnTo({ id, top = 0 }: CardPlace): boolean {
      const card = id ? [...document.querySelectorAll(cards)].find((one) => idOf(one) === id) : undefined;
      const settle = (frames: number) => {
        if (!card || !frames) return;
        scrollBy(0, card.getBoundingClientRect().top - top);
        requestAnimationFrame(() => settle(frames - 1));
      };
      settle(SETTLES_IN_FRAMES);
      return card !== undefined;
    },
  };
}
