/** What a page of the platform may want of its header. */
export interface HeaderOptions {
  /** Wins over what the page's path says. */
  showBack?: boolean;
  /** Where back leads; one step back in the history without it. */
  backUrl?: string;
  rightAction?: { onClick?: string; label?: string; icon?: string };
}
