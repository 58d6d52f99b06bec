/**
 * Puts the 44-byte header of a mono, 8-bit PCM WAV file before raw samples.
 */
export const SAMPLES_A_SECOND = 8000;

/** A sound file of samples of a byte each. */
export function wave(samples: Buffer): Buffer {
  const head = Buffer.alloc(44);
  head.write('RIFF');
  // Leaves out the first 8 bytes: 44 - 8 = 36.
  head.writeUInt32LE(36 + samples.length, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(SAMPLES_A_SECOND, 24);
  // Bytes a second, the same number at one byte a sample.
  head.writeUInt32LE(SAMPLES_A_SECOND, 28);
  head.writeUInt16LE(1, 32);
  head.writeUInt16LE(8, 34);
  head.write('data', 36);
  head.writeUInt32LE(samples.length, 40);
  return Buffer.concat([head, samples]);
}
