let panels: HTMLElement[] = [];

function tellRoom(): void {
  panels = panels.filter(({ isConnected }) => isConnected);
  const panel = panels.findLast(({ offsetHeight }) => offsetHeight > 0);
  const { style } = document.body;
  style.setProperty('--panel-height', panel ? `${panel.offsetHeight}px` : '');
  style.setProperty('--panel-middle', panel ? `${panel.offsetLeft + panel.offsetWidth / 2}px` : '');
}

/** Notices are shown above this panel while it is open; of several, above the one that came last. */
export function keepNoticesAbove(panel: HTMLElement): void {
  panels.push(panel);
  new ResizeObserver(tellRoom).observe(panel, { box: 'border-box' });
}
