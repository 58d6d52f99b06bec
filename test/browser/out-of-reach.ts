/** The buttons that a finger somewhere on them doesn't reach. */
export const outOfReach = () =>
  [...document.querySelectorAll('button')]
    .filter((button) => button.checkVisibility({ visibilityProperty: true }))
    .filter((button) => {
      const { left, top, width, height } = button.getBoundingClientRect();
      const isHit = (x: number, y: number) => button.contains(document.elementFromPoint(left + width * x, top + height * y));
      // Needs 44 pixels both ways, and hits at 20, 50 and 80 percent along both middle lines.
      // Outside the viewport `elementFromPoint` gives `null`, so such a button is listed too.
      return width < 44 || height < 44 || ![0.2, 0.5, 0.8].every((part) => isHit(part, 0.5) && isHit(0.5, part));
    })
    .map(({ id }) => id);
