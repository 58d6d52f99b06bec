const TRY_AGAIN_MS = 5000;

const isSearchShown = () => document.querySelector('.kt-screen[data-screen="search"]')?.classList.contains('active') === true;

/** In a dead spot the driver only has to drive on: whatever failed is done again as soon as somebody looks at the search. */
export function tryAgain(work: () => unknown, isWanted: () => boolean): void {
  setTimeout(() => {
    if (!isWanted()) return;
    if (isSearchShown()) work();
    else tryAgain(work, isWanted);
  }, TRY_AGAIN_MS);
}
