import { whenReady } from '../../browser/page/ready.ts';

/** Readies a page of the platform: its mode, the wrapper of its content, and something in place of broken pictures. */
whenReady(() => {
  const { body } = document;
  body.dataset.mode ||= ['social', 'friends', 'work'].find((mode) => location.pathname.includes(mode)) ?? 'all';
  const content = document.querySelector('main') ?? document.querySelector('.page-content') ?? wrapContent();
  content.classList.add('kr-mode-bg', 'kr-page-content');
  for (const image of [...document.images]) {
    if (isBroken(image)) standIn(image);
    else image.addEventListener('error', () => standIn(image), { once: true });
  }
  console.log('[KR Bootstrap] Mode:', body.dataset.mode);
});

function wrapContent(): HTMLElement {
  const main = document.createElement('main');
  main.append(...document.body.childNodes);
  document.body.append(main);
  return main;
}

/** Many fail before the document is parsed, and tell nobody any more. */
const isBroken = ({ complete, currentSrc, naturalWidth }: HTMLImageElement) => complete && currentSrc !== '' && naturalWidth === 0;

function standIn(image: HTMLImageElement): void {
  image.dataset.fallbackHandled = 'true';
  if (image.id === 'heroBanner' || image.closest('.kr-header-img')) {
    image.style.display = 'none';
  } else if (image.closest('.avatar')) {
    const initial = document.createElement('div');
    initial.className = 'kr-avatar';
    initial.textContent = (image.alt || 'User').charAt(0).toUpperCase();
    image.replaceWith(initial);
  } else {
    image.style.opacity = '0';
  }
}
