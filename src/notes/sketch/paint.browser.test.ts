import { describe, expect, test, vi } from 'vitest';
import { saveImage } from '#cloud/image-store.ts';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { SketchLayer } from './editor/sketch-layer.ts';
import { StrokeShapes } from './paint.ts';
import { paintSketch } from './sketch-picture.ts';

const onPictureLoaded = () => {};

/** Paints a sketch of 100 by 100 at its own size, and returns a function that reads the colour at a position. */
function painted(fields: Partial<Sketch>): (x: number, y: number) => number[] {
  const canvas = document.createElement('canvas');
  paintSketch(canvas, makeSketch({ w: 100, h: 100, pw: 100, ph: 100, ...fields }), 100, 100);
  const pixels = canvas.getContext('2d');
  return (x, y) => [...(pixels?.getImageData(x, y, 1, 1).data.slice(0, 3) ?? [])];
}

const white = [255, 255, 255];
const ink = [31, 35, 40];

describe('ink', () => {
  test('is wider where the pen was pressed harder', () => {
    const dot = (p: string) => ({ t: 'pen', c: '#1f2328', s: 20, p }) as const;
    const at = painted({ strokes: [dot('20,50,0'), dot('80,50,100')] });
    // With no pressure the stroke is 3 units wide, with full pressure 10.
    const [light, hard] = [20, 80].map((x) => [at(x, 50), at(x, 57)]);
    expect([light?.[0], light?.[1], hard?.[0], hard?.[1]]).toEqual([ink, white, ink, ink]);
  });

  test('in black is shown light on dark paper, and a highlighter doesn’t cover it', () => {
    const line = makeStroke(
      [
        [0, 50],
        [100, 50],
      ],
      { s: 30 },
    );
    expect(painted({ strokes: [line], paper: 'dark' })(50, 50)).toEqual([243, 244, 246]);
    const marked = painted({ strokes: [line, { ...line, t: 'hl', c: '#facc15', s: 60 }] });
    expect(Math.max(...marked(50, 50))).toBeLessThan(45);
    expect(marked(50, 70)[2]).toBeLessThan(200);
  });

  test('has no darker spots where a pencil stroke crosses itself', () => {
    const places = Array.from({ length: 40 }, (_, i): [number, number] => [10 + 2 * i, 50]);
    const at = painted({ strokes: [makeStroke(places, { t: 'pencil', s: 30 })] });
    const shades = new Set(places.slice(2, -2).map(([x]) => at(x, 50).join()));
    expect(shades.size).toBe(1);
  });
});

test('repainting only the changed area gives the same result as repainting everything', () => {
  const line = (y: number, fields = {}) =>
    makeStroke(
      [
        [10, y],
        [200, y + 30],
        [390, y],
      ],
      { s: 9, ...fields },
    );
  const [a, b, c] = [line(50), line(60, { t: 'hl', c: '#facc15', s: 30 }), line(70, { t: 'marker' })];
  const text = { id: 't', x: 50, y: 60, size: 40, c: '#dc2626', v: 'Wide WORDS' };
  const page = { w: 400, h: 300, pw: 400, ph: 300 };
  const states: Partial<Sketch>[] = [
    { strokes: [a, b] },
    { strokes: [a, b, c] },
    { strokes: [a, c] },
    { strokes: [a, c], texts: [text] },
    { strokes: [a, c, b], texts: [text] },
    {
      strokes: [a, c, b],
      texts: [{ ...text, v: 'x' }],
      imgs: [{ id: 'i', imageId: 'none', x: 90, y: 5, w: 99, h: 99 }],
    },
    { strokes: [b], h: 600 },
    { strokes: [], h: 600 },
  ];
  const shapes = new StrokeShapes();
  const content = (sketch: Sketch) => ({
    sketch,
    width: 300,
    height: 300,
    at: { zoom: 0.63, x: 7.4, y: -3.7 },
  });
  const layer = () => new SketchLayer({ shapes, onPictureLoaded, pageBreaks: true });
  const paintAll = (layer: SketchLayer, sketch: Sketch) => {
    while (!layer.shows(content(sketch))) layer.paint(content(sketch));
  };
  const pixels = ({ canvas }: SketchLayer) =>
    canvas.getContext('2d')?.getImageData(0, 0, 300, 300).data ?? new Uint8ClampedArray();

  const following = layer();
  const differences = states.map((state, index) => {
    const sketch = makeSketch({ ...page, ...state });
    if (index === 0) paintAll(following, sketch);
    else following.follow(sketch);
    const fresh = layer();
    paintAll(fresh, sketch);
    const expected = pixels(fresh);
    return pixels(following).reduce(
      (most, value, at) => Math.max(most, Math.abs(value - (expected[at] ?? 0))),
      0,
    );
  });
  // The browser smooths the edges of strokes slightly differently when only a part of them is painted.
  expect(Math.max(...differences)).toBeLessThan(80);
});

test('a picture that has loaded is painted everywhere it is needed', async () => {
  const source = document.createElement('canvas');
  source.width = source.height = 20;
  const red = source.getContext('2d');
  if (red) red.fillStyle = '#ff0000';
  red?.fillRect(0, 0, 20, 20);
  const file = await new Promise<Blob | null>((resolve) => source.toBlob(resolve));
  const imageId = file && (await saveImage(file));
  const imgs = [{ id: 'ski-1', imageId: imageId ?? '', x: 0, y: 0, w: 100, h: 100 }];
  const both = [painted({ imgs }), painted({ imgs })];
  await vi.waitFor(() => expect(both.map((at) => (at(50, 50)[1] ?? 255) < 10)).toEqual([true, true]));
});
