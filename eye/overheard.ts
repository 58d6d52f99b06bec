let isOn = false;

/** Nobody has called the Eye, or tapped: an open microphone has picked up what is handled in this work. */
export function asOverheard<T>(work: () => T): T {
  const wasOn = isOn;
  isOn = true;
  try {
    return work();
  } finally {
    isOn = wasOn;
  }
}

export const isOverheard = (): boolean => isOn;
