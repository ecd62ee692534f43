import './photo-view.css';
import type { Photo } from '#foundation/basic-types.ts';
import { makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { pictureElement, showStoredImage } from './stored-image.ts';

/** A photo that fills its element, whatever its proportions. If it isn't available, a message is shown instead. */
export function photoView(className: string, { url, imageId }: Photo, alt: string): HTMLElement {
  const image = pictureElement(alt);
  const place = makeDiv(`photo-view ${className}`, image);
  const say = (text: string) => setChildren(place, makeSpan('photo-missing', text));
  if (url) {
    image.addEventListener('error', () => say('That link did not load.'));
    image.src = url;
  } else if (imageId) {
    showStoredImage(image, imageId, 'Photo is on another device', say);
  }
  return place;
}
