import { drawSmaller } from '#foundation/ui/draw-smaller.ts';

const jpegQuality = 0.8;

/** Cuts the middle square out of a picture and returns it as a small data URL. Throws if the file isn't a picture. */
export async function pictureToAvatar(file: Blob, size = 64): Promise<string> {
  const picture = await createImageBitmap(file).catch(() => undefined);
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = size;
  const surface = canvas.getContext('2d');
  if (!picture || !surface) throw new Error('Not a picture');
  const side = Math.min(picture.width, picture.height);
  // JPEG has no transparency. Without a background, transparent parts would be black.
  surface.fillStyle = '#fff';
  surface.fillRect(0, 0, size, size);
  drawSmaller(surface, picture, [(picture.width - side) / 2, (picture.height - side) / 2, side, side]);
  picture.close();
  return canvas.toDataURL('image/jpeg', jpegQuality);
}
