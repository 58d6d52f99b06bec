/** Small WebM films, made by hand: no camera writes the ones that harm. */
const part = (name: number[], ...content: Array<Buffer | number[]>): Buffer => {
  const bytes = Buffer.concat(content.map((one) => Buffer.from(one as number[])));
  const length = Buffer.alloc(8);
  length.writeUIntBE(bytes.length, 2, 6);
  length[0] = 1;
  return Buffer.concat([Buffer.from(name), length, bytes]);
};
const letters = (text: string) => Buffer.from(text, 'latin1');
const twoBytes = (number: number) => [number & 255, number >> 8];

/** The start of a frame that stands for itself. */
const frameOf = (width: number, height: number) => [0x10, 0, 0, 0x9d, 0x01, 0x2a, ...twoBytes(width), ...twoBytes(height), ...Array<number>(20).fill(0)];

/** Its head tells of 16 × 16 pixels, whatever its frames are; `more` is sent along, and nobody plays it. */
export function film(frames: Array<[width: number, height: number]>, more = Buffer.alloc(0), codec = 'V_VP8'): Buffer {
  const picture = part([0xe0], part([0xb0], [16]), part([0xba], [16]));
  const track = part([0xae], part([0xd7], [1]), part([0x73, 0xc5], [1]), part([0x83], [1]), part([0x86], letters(codec)), picture);
  const blocks = frames.map(([width, height], i) => part([0xa3], [0x81, 0, i, 0x80], frameOf(width, height)));
  return Buffer.concat([
    part([0x1a, 0x45, 0xdf, 0xa3], part([0x42, 0x82], letters('webm'))),
    part([0x18, 0x53, 0x80, 0x67], part([0x16, 0x54, 0xae, 0x6b], track), part([0x1f, 0x43, 0xb6, 0x75], part([0xe7], [0]), ...blocks), part([0xec], more)),
  ]);
}

export const asDataUrl = (video: Buffer, type = 'video/webm') => `data:${type};base64,${video.toString('base64')}`;
