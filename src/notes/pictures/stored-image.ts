import { cachedImageUrl, loadImageUrl } from '#cloud/image-store.ts';
import { buildElement } from '#foundation/ui/element.ts';

/** A picture to look at: `alt` says what it shows. */
export function pictureElement(alt: string): HTMLImageElement {
  // Set as an attribute: the builder passes over `false`.
  return buildElement('img', { alt, loading: 'lazy', decoding: 'async', draggable: 'false' });
}

/** Puts a stored picture into an image as soon as it was found; `onMissing` is told when this device can't get it. */
export function showStoredImage(image: HTMLImageElement, imageId: string, onMissing: () => void): void {
  const known = cachedImageUrl(imageId);
  if (known) {
    image.src = known;
    return;
  }
  void loadImageUrl(imageId).then((found) => {
    if (found) image.src = found;
    else onMissing();
  });
}
