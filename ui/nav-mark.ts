/** Marks the item of the one-page app's bottom bar that leads to what is shown. */
export function markNavItem(name: string): void {
  for (const item of document.querySelectorAll<HTMLElement>('#kt-bottom-nav .kt-nav-item')) {
    item.classList.toggle('active', item.dataset['nav'] === name);
  }
}
