import './stored-image.css';
import { cachedImageUrl, loadImageUrl } from '#cloud/image-store.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';

/** Creates an image element. `alt` describes the picture. */
export function pictureElement(alt: string): HTMLImageElement {
  // As a text, because `buildElement` skips `false`.
  return buildElement('img', { alt, loading: 'lazy', decoding: 'async', draggable: 'false' });
}

/** Stands in the place of a picture that takes a while to load. */
export const pictureLoading = (): HTMLElement => makeSpan('picture-loading', 'Loading…');

/** Stands in the place of a picture that is damaged, or of a type that the browser doesn't know. */
export const unshowable = 'This picture can’t be shown here';

/**
 * Shows a stored picture in an image element once it is loaded. Otherwise `say` gets the words to show in its place:
 * those in `missing` if it isn't available on this device.
 */
export function showStoredImage(
  image: HTMLImageElement,
  imageId: string,
  missing: string,
  say: (text: string) => void,
): void {
  image.addEventListener('error', () => say(unshowable));
  const known = cachedImageUrl(imageId);
  if (known) {
    image.src = known;
    return;
  }
  const loading = pictureLoading();
  image.after(loading);
  void loadImageUrl(imageId).then((found) => {
    loading.remove();
    if (found) image.src = found;
    else say(missing);
  });
}
