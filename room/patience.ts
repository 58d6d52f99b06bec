export const ANSWERS_WITHIN_MS = 20_000;

/** Ends a request that gets no answer: who waits for it couldn't even try again. */
export const patience = (): AbortSignal => AbortSignal.timeout(ANSWERS_WITHIN_MS);
