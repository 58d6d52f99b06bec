/** Notices are shown above this panel while it is open. */
export function keepNoticesAbove(panel: HTMLElement): void {
  const tellRoom = () => {
    const { style } = document.body;
    const { offsetHeight: height, offsetLeft: left, offsetWidth: width } = panel;
    style.setProperty('--panel-height', height ? `${height}px` : '');
    style.setProperty('--panel-middle', height ? `${left + width / 2}px` : '');
  };
  new ResizeObserver(tellRoom).observe(panel, { box: 'border-box' });
}
