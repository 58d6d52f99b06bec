/** A block takes its size from its place on the page; moved away from there, it keeps it. */
export function keepShape(block: HTMLElement): void {
  const { top, width, height } = block.getBoundingClientRect();
  const ends = [...block.children].map((child) => child.getBoundingClientRect()).filter((child) => child.height > 0);
  const filled = Math.max(...ends.map(({ bottom }) => bottom)) - top;
  if (width && height) {
    Object.assign(block.style, {
      boxSizing: 'border-box',
      width: `${width}px`,
      height: `${Math.min(height, filled > 0 ? filled : height)}px`,
    });
  }
}
