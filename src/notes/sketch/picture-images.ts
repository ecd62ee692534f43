import { cachedImageUrl, loadImageUrl } from '#cloud/image-store.ts';

/** The pictures of sketches by their id in the image store, for as long as the application runs. */
const images = new Map<string, HTMLImageElement | 'missing'>();

/** Whoever waits for a picture that is still loading. */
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

/** The picture of an id once it is there; until then everybody who asks for it is told when it has loaded. */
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
