import { expect, test } from 'vitest';
import { drawSmaller } from './draw-smaller.ts';
import { buildElement } from './element.ts';

test('thin lines stay in a picture that is made much smaller', () => {
  const [picture, small] = [800, 10].map((side) => {
    const canvas = buildElement('canvas', { width: side, height: side });
    const surface = canvas.getContext('2d');
    if (!surface) throw new Error('No canvas');
    return surface;
  }) as [CanvasRenderingContext2D, CanvasRenderingContext2D];
  // A line of 4 pixels in each 40, and a black edge that isn't part of what is drawn.
  for (let x = 18; x < 800; x += 40) picture.fillRect(x, 0, 4, 800);
  picture.fillRect(0, 0, 800, 400);

  drawSmaller(small, picture.canvas, [0, 400, 800, 400]);
  const { data } = small.getImageData(0, 0, 10, 10);
  const shades = data.filter((_, at) => at % 4 === 3);
  expect(Math.min(...shades)).toBeGreaterThan(10);
  expect(Math.max(...shades)).toBeLessThan(50);
});
