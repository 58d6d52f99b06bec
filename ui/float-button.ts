const CONTROLS = 'a, button, input, select, textarea, label, [role="button"], [role="switch"]';
const WORDS = 'p';
/** Shares of its width and height: the middle, and around it within its dark rim. */
const POINTS = [[0.5, 0.5], [0.5, 0.07], [0.8, 0.2], [0.93, 0.5], [0.8, 0.8], [0.5, 0.93], [0.2, 0.8], [0.07, 0.5], [0.2, 0.2]] as const;
/** Pixels up from its place, the nearest first: it has to pass the controls of a card, and words above them. */
const PLACES = [0, -8, ...Array.from({ length: 40 }, (_, i) => 8 * (i + 1))];
const SETTLED_MS = 120;

/**
 * Keeps a page's round button off all else that can be pressed, wherever the page is scrolled to: it rises to the next
 * free place, if need be over words, and goes while there is none near.
 */
export function keepOffControls(button: HTMLElement): void {
  const place = () => {
    const { offsetWidth: width, offsetHeight: height } = button;
    // Where it lies by its style, however far it has risen by now.
    const { right, bottom } = getComputedStyle(button);
    const { clientWidth, clientHeight } = document.documentElement;
    const left = clientWidth - parseFloat(right) - width;
    const top = clientHeight - parseFloat(bottom) - height;
    const covers = (needed: string, x: number, y: number) =>
      document.elementsFromPoint(x, y).some((element) => !button.contains(element) && element.closest(needed));
    const freePlace = (needed: string) =>
      PLACES.find((up) => !POINTS.some(([across, down]) => covers(needed, left + width * across, top - up + height * down)));
    const up = freePlace(`${CONTROLS}, ${WORDS}`) ?? freePlace(CONTROLS);
    button.classList.toggle('in-the-way', up === undefined);
    button.style.translate = `0 ${-(up ?? 0)}px`;
  };
  let settling: ReturnType<typeof setTimeout> | undefined;
  const placeSoon = () => {
    clearTimeout(settling);
    settling = setTimeout(place, SETTLED_MS);
  };
  document.addEventListener('scroll', placeSoon, { passive: true });
  window.addEventListener('resize', placeSoon);
  // What a page loads moves the rest.
  new ResizeObserver(placeSoon).observe(document.body);
}
