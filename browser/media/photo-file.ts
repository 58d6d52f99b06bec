import { toDataUrl } from './data-url.ts';

/** The photo of a file as a JPEG data URL, at most so many pixels long; rejects when it is none. */
export async function readPhoto(file: File, longestSide: number, quality = 0.82): Promise<string> {
  const image = new Image();
  image.src = await toDataUrl(file);
  await image.decode();
  const scale = Math.min(longestSide / image.width, longestSide / image.height, 1);
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(image.width * scale));
  canvas.height = Math.max(1, Math.round(image.height * scale));
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', quality);
}
