import { cachedImageUrl, loadImageUrl } from '#cloud/image-store.ts';

/** The loaded pictures of sketches by their ids in the image store. Kept for as long as the application runs. */
const images = new Map<string, HTMLImageElement | 'missing'>();

/** The callbacks that are waiting for pictures which are still loading. */
const waiting = new Map<string, Set<() => void>>();

async function load(imageId: string): Promise<HTMLImageElement | 'missing'> {
  try {
    const address = cachedImageUrl(imageId) ?? (await loadImageUrl(imageId));
    if (!address) return 'missing';
    const image = new Image();
    image.src = address;
    await image.decode();
    return image;
  } catch {
    return 'missing';
  }
}

/** Returns a picture if it is loaded. Otherwise it returns undefined and calls `onLoaded` later. */
export function sketchPictureImage(imageId: string, onLoaded: () => void): HTMLImageElement | undefined {
  const image = images.get(imageId);
  if (image) return image === 'missing' ? undefined : image;
  const others = waiting.get(imageId);
  if (others) {
    others.add(onLoaded);
    return undefined;
  }
  const all = new Set([onLoaded]);
  waiting.set(imageId, all);
  void load(imageId).then((loaded) => {
    images.set(imageId, loaded);
    waiting.delete(imageId);
    if (loaded !== 'missing') for (const tell of all) tell();
  });
  return undefined;
}
