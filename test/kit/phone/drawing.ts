import type {} from '../../../map/published.ts';

/** The maps of the app's pages, each under the name that its page gives it. */
const maps = () => [window.KTState?.map].filter((map) => !!map);

/** Nobody looks while a drive races by. Maps then move, but leave out the drawing, which is most of their work. */
export function lookAway(): void {
  for (const { painter } of maps()) painter.render = () => {};
  document.documentElement.style.clipPath = 'inset(100%)';
}

export function look(): void {
  document.documentElement.style.clipPath = '';
  for (const map of maps()) {
    Reflect.deleteProperty(map.painter, 'render');
    map.triggerRepaint();
  }
}

/** True once every map shows all of its tiles. */
export const hasDrawn = () => maps().every((map) => map.loaded());
