const DEAD = new Set([
  'no nearby places found.',
  'no nearby places found',
  'searching for nearby places',
  'searching for nearby places…',
]);

/** The snapshot of nearby places makes these lines pointless. The page's style collapses what is marked, for good. */
export function hideDeadNearbyText(): void {
  for (const element of document.querySelectorAll<HTMLElement>('div, span, p')) {
    const isInSnapshot = element.closest('#ktNearbyCategorySnapshotV102');
    if (isInSnapshot || !DEAD.has((element.textContent ?? '').trim().toLowerCase())) continue;
    element.setAttribute('data-v102b-hidden-dead-nearby', '1');
  }
}
