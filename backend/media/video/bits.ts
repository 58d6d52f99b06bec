/** Reads the bits of a header, the highest of each byte first. Past its end it throws. */
export function bitsOf(bytes: Buffer) {
  let at = 0;
  const read = (count: number): number => {
    let value = 0;
    for (; count > 0; count--, at++) value = value * 2 + ((bytes.readUInt8(at >> 3) >> (7 - (at & 7))) & 1);
    return value;
  };
  /** Small numbers are short: as many zeros come first as the number has further bits. */
  const readShort = (): number => {
    let zeros = 0;
    while (!read(1)) zeros++;
    return 2 ** zeros - 1 + read(zeros);
  };
  return {
    read,
    readShort,
    readSigned(): number {
      const number = readShort();
      return number % 2 ? (number + 1) / 2 : -number / 2;
    },
    skip: (count: number): void => void (at += count),
  };
}

export type Bits = ReturnType<typeof bitsOf>;

/** Whoever sends a file of nothing but tiny parts keeps nobody waiting. */
export function boundedCount(most: number): (more?: number) => void {
  let count = 0;
  return (more = 1) => {
    count += more;
    if (count > most) throw new Error('too many parts');
  };
}
