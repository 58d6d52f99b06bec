/**
 * Waits until the page is done with what it is at, such as a new position. Starting a request takes as long as showing
 * the driver where they are, which comes first.
 */
export const nextTask = () => new Promise<void>((resolve) => setTimeout(resolve));
