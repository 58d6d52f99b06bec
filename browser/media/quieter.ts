/** Makes room for what is said. iPhones let no page set how loud it plays: there the music pauses for the line. */
export function quieter(output: HTMLMediaElement) {
  let isHeldBack = false;
  return {
    /** Paused by us, and about to go on. */
    isHeldBack: () => isHeldBack,
    lower(volume: number): void {
      output.volume = volume;
      const isAsLoud = Math.abs(output.volume - volume) > 0.01;
      if (!isAsLoud || output.paused) return;
      isHeldBack = true;
      output.pause();
    },
    raise(volume: number): void {
      output.volume = volume;
      if (isHeldBack) void output.play().catch(() => {});
      isHeldBack = false;
    },
    /** The driver has stopped it meanwhile. */
    stay: () => void (isHeldBack = false),
  };
}
