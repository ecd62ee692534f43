import { drawSmaller } from '#foundation/ui/draw-smaller.ts';

const longestSide = 1_800;
/** A picture that has few enough pixels and fewer bytes than this isn't changed. */
const lightBytes = 900_000;
const jpegQuality = 0.86;

// Redrawing would stop the animation of a GIF, and turn an SVG into pixels.
const keptTypes: readonly string[] = ['image/gif', 'image/svg+xml'];

async function reduce(bitmap: ImageBitmap, scale: number, type: string): Promise<Blob | null> {
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(bitmap.width * scale);
  canvas.height = Math.round(bitmap.height * scale);
  const context = canvas.getContext('2d');
  if (!context) return null;
  drawSmaller(context, bitmap, [0, 0, bitmap.width, bitmap.height]);
  return new Promise((resolve) => canvas.toBlob(resolve, type, jpegQuality));
}

/**
 * Reduces a picture to a size that loads quickly. Pictures are never enlarged, and other files are returned unchanged.
 */
export async function downscaleImage(file: Blob): Promise<Blob> {
  if (!file.type.startsWith('image/') || keptTypes.includes(file.type)) return file;
  const bitmap = await createImageBitmap(file).catch(() => undefined);
  if (!bitmap) return file;
  try {
    const scale = Math.min(1, longestSide / Math.max(bitmap.width, bitmap.height));
    if (scale === 1 && file.size < lightBytes) return file;
    const type = file.type === 'image/png' ? 'image/png' : 'image/jpeg';
    const smaller = await reduce(bitmap, scale, type);
    return smaller && smaller.size < file.size ? smaller : file;
  } finally {
    bitmap.close();
  }
}
