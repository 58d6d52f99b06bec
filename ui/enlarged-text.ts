import './enlarged-text.css';

/** The driving pages are laid out for this much room, and more, also on their side. */
const SMALLEST_PX = [195, 340] as const;

/** Phones write it on the body. */
const enlargement = () => parseFloat(getComputedStyle(document.body).getPropertyValue('-webkit-text-size-adjust')) / 100 || 1;

/**
 * For pages that fill the screen with instruments: larger letters alone would run into each other and push End out of it.
 * When the phone enlarges text, the whole page becomes larger, as if it were zoomed, and its styles make room for what comes first.
 */
export function installEnlargedText(): void {
  const view = document.querySelector<HTMLMetaElement>('meta[name="viewport"]')!;
  const usual = view.content;
  const { clientWidth, clientHeight } = document.documentElement;
  const [shorter, longer] = [clientWidth, clientHeight].sort((one, other) => one - other);
  const largest = Math.min(shorter! / SMALLEST_PX[0], longer! / SMALLEST_PX[1]);
  const enlarge = () => {
    const scale = Math.min(enlargement(), largest);
    // Without a width the page gets as much of it as is left at that scale.
    const content = scale > 1 ? usual.replace(/width=device-width, */, '').replace(/(?<=-scale=)[\d.]+/g, scale.toFixed(3)) : usual;
    if (view.content !== content) view.content = content;
  };
  new MutationObserver(enlarge).observe(document.body, { attributeFilter: ['style'] });
  enlarge();
}
