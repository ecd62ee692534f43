/**
 * The size of a picture in pixels. Undefined if the browser can't show it, because it is damaged or of an unknown type.
 * The picture isn't decoded, which would take a second for a photo.
 */
export function pictureSize(file: Blob): Promise<{ width: number; height: number } | undefined> {
  const picture = new Image();
  const size = new Promise<{ width: number; height: number } | undefined>((resolve) => {
    picture.onload = () => resolve({ width: picture.naturalWidth, height: picture.naturalHeight });
    picture.onerror = () => resolve(undefined);
  });
  picture.src = URL.createObjectURL(file);
  return size.finally(() => URL.revokeObjectURL(picture.src));
}
