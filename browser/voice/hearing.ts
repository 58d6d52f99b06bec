/** Whether the driver has tapped or named the Eye, or an open microphone has picked something up; unknown for all others. */
type How = 'called' | 'overheard' | undefined;
let how: How;

/** Tells all who read what is handled in this work how it was heard. */
export function heardAs<T>(heard: How, work: () => T): T {
  const before = how;
  how = heard;
  try {
    return work();
  } finally {
    how = before;
  }
}

export const isOverheard = (): boolean => how === 'overheard';
export const isCalled = (): boolean => how === 'called';
