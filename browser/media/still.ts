const CARD_PX = 480;

/** The same picture, as small as a card shows it; null when the phone can't draw it. */
export async function smallPicture(picture: string): Promise<string | null> {
  try {
    const image = new Image();
    image.src = picture;
    await image.decode();
    const canvas = document.createElement('canvas');
    canvas.width = Math.min(CARD_PX, image.naturalWidth);
    canvas.height = Math.round((canvas.width * image.naturalHeight) / image.naturalWidth);
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL('image/jpeg', 0.7);
  } catch {
    return null;
  }
}

/** The video's current frame as a JPEG data URL, or null when there is nothing to draw. */
export function frameAsJpeg(video: HTMLVideoElement, quality: number): string | null {
  try {
    const canvas = document.createElement('canvas');
    canvas.width = video.videoWidth || 640;
    canvas.height = video.videoHeight || 480;
    canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL('image/jpeg', quality);
  } catch {
    return null;
  }
}
