/** The platform may take its time, but whoever waits must be able to try again. */
export const ANSWERS_WITHIN_MS = 20_000;
