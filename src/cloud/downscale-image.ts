const longestSide = 1_800;
/** A picture that is small enough and takes less than this stays as it is. */
const lightBytes = 900_000;
const jpegQuality = 0.86;

// Drawn anew, the one would stand still and the other lose its sharpness.
const keptTypes: readonly string[] = ['image/gif', 'image/svg+xml'];

async function drawSmaller(bitmap: ImageBitmap, scale: number, type: string): Promise<Blob | null> {
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(bitmap.width * scale);
  canvas.height = Math.round(bitmap.height * scale);
  const context = canvas.getContext('2d');
  if (!context) return null;
  context.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  return new Promise((resolve) => canvas.toBlob(resolve, type, jpegQuality));
}

/** A picture at a size that is quick to show and to send. It never grows, and other files stay as they are. */
export async function downscaleImage(file: Blob): Promise<Blob> {
  if (!file.type.startsWith('image/') || keptTypes.includes(file.type)) return file;
  const bitmap = await createImageBitmap(file).catch(() => undefined);
  if (!bitmap) return file;
  try {
    const scale = Math.min(1, longestSide / Math.max(bitmap.width, bitmap.height));
    if (scale === 1 && file.size < lightBytes) return file;
    const type = file.type === 'image/png' ? 'image/png' : 'image/jpeg';
    const smaller = await drawSmaller(bitmap, scale, type);
    return smaller && smaller.size < file.size ? smaller : file;
  } finally {
    bitmap.close();
  }
}
