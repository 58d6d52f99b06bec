const COVER_MS = 400;

/**
 * Takes the taps for a moment when buttons come or go. A quick second tap, or one meant for what was there before,
 * would else start something that the driver never wanted.
 */
export function coverFromSecondTap(): void {
  const cover = document.createElement('div');
  cover.style.cssText = 'position:fixed;inset:0;z-index:60';
  document.body.append(cover);
  setTimeout(() => cover.remove(), COVER_MS);
}
