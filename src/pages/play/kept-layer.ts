import { buildElement } from '#foundation/ui/element.ts';

interface Layer {
  of: string;
  picture: HTMLCanvasElement;
}

const layers = new WeakMap<CanvasRenderingContext2D, Map<string, Layer>>();

/**
 * Draws a part of a scene that seldom changes. It is painted once for each size and each value of `of`, which names
 * everything it depends on. After that, the painted picture is copied into each frame.
 */
export function drawKeptLayer(
  context: CanvasRenderingContext2D,
  name: string,
  of: string,
  { width, height }: { width: number; height: number },
  paint: (surface: CanvasRenderingContext2D) => void,
): void {
  const kept = layers.get(context) ?? new Map<string, Layer>();
  layers.set(context, kept);
  const ratio = context.getTransform().a;
  const now = [width, height, ratio, of].join();
  let layer = kept.get(name);
  if (layer?.of !== now) {
    const picture = buildElement('canvas', {
      width: Math.ceil(width * ratio),
      height: Math.ceil(height * ratio),
    });
    const surface = picture.getContext('2d');
    if (!surface) return;
    surface.scale(ratio, ratio);
    paint(surface);
    layer = { of: now, picture };
    kept.set(name, layer);
  }
  const { picture } = layer;
  context.drawImage(picture, 0, 0, picture.width / ratio, picture.height / ratio);
}
