import { barePath, freshAddress } from '../browser/page/addresses.ts';

const DRIVE_PAGE = '/korvel-tambo-map';

/** The bottom bar of the earlier pages that are kept as they were: its Map and Eye View lie on the drive page. */
export function installSnapshotNav(): void {
  const path = barePath(location.pathname);
  for (const item of document.querySelectorAll<HTMLElement>('.kt-shell-nav-item[data-target]')) {
    if (item.dataset['target'] !== path.slice(path.lastIndexOf('/') + 1)) continue;
    item.classList.add('active');
    item.removeAttribute('href');
    item.style.pointerEvents = 'none';
  }
  document.addEventListener(
    'click',
    (event) => {
      const target = event.target instanceof Element && event.target.closest<HTMLElement>('[data-target]')?.dataset['target'];
      const isEye = target === 'eye-view' && !path.endsWith(DRIVE_PAGE);
      if (!isEye && target !== 'korvel-tambo-map') return;
      event.preventDefault();
      location.href = freshAddress(isEye ? `${DRIVE_PAGE}?eye=1` : DRIVE_PAGE);
    },
    true,
  );
}
