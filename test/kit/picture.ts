import type { App } from './app.ts';

/** A picture file of the given size, as a phone's camera would hand it over. */
export async function picture({ page }: App, width: number, height: number) {
  const data = await page.evaluate(
    ([width, height]) => {
      const canvas = document.createElement('canvas');
      [canvas.width, canvas.height] = [width, height];
      const pen = canvas.getContext('2d')!;
      pen.fillStyle = '#e0a030';
      pen.fillRect(0, 0, width, height);
      pen.fillStyle = '#204080';
      pen.fillRect(width / 4, height / 4, width / 2, height / 2);
      return canvas.toDataURL('image/png').split(',')[1]!;
    },
    [width, height] as const,
  );
  return { name: 'photo.png', mimeType: 'image/png', buffer: Buffer.from(data, 'base64') };
}
