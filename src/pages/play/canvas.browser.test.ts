/*
 * Runs play scenes in a real browser and counts their painted frames to see when they move, stop
 * and resume. It also checks which pointer events reach the scene or the page around it, and which
 * palette a scene gets.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { applyTheme } from '#shell/themes.ts';
import { playCanvas, type ScenePointer } from './canvas.ts';
import { playTheme } from './play-colours.ts';

function openScene(pointer?: ScenePointer) {
  const draw = vi.fn();
  const box = playCanvas('', null, draw, pointer);
  box.style.cssText = 'width: 4px; height: 300px';
  document.body.append(box);
  onTestFinished(() => box.remove());
  const framesSoon = async () => {
    // Counts only the frames of the next 60 ms. Polling this lets a scene take a moment to start
    // or stop.
    draw.mockClear();
    await new Promise((after) => setTimeout(after, 60));
    return draw.mock.calls.length;
  };
  return { draw, box, framesSoon };
}

test('a scene moves while it is visible, stops out of sight, and continues when it comes back', async () => {
  const { draw, box, framesSoon } = openScene();
  await expect.poll(framesSoon).toBeGreaterThan(1);
  // The arguments after the context are width and height. The box is only 4px wide, so the width
  // is raised to the minimum of 10.
  expect(draw.mock.lastCall?.slice(1, 3)).toEqual([10, 300]);

  box.style.marginTop = '9999px';
  await expect.poll(framesSoon).toBe(0);
  box.style.marginTop = '0';
  await expect.poll(framesSoon).toBeGreaterThan(1);

  box.remove();
  await expect.poll(framesSoon).toBe(0);
  document.body.append(box);
  await expect.poll(framesSoon).toBeGreaterThan(1);
});

test('a scene that nobody touches comes to rest, and moves again when it is touched', async () => {
  const { box, framesSoon } = openScene();
  await expect.poll(framesSoon).toBeGreaterThan(1);
  // The touch sets the time of rest to 5 seconds after the mocked time, which is already 5 seconds
  // ago. Frame timestamps don't come from the mock, so the next frame ends the movement.
  const longAgo = performance.now() - 10_000;
  const clock = vi.spyOn(performance, 'now').mockReturnValue(longAgo);
  onTestFinished(() => clock.mockRestore());
  box.dispatchEvent(new Event('pointermove'));
  await expect.poll(framesSoon).toBe(0);

  clock.mockRestore();
  box.dispatchEvent(new Event('keydown'));
  await expect.poll(framesSoon).toBeGreaterThan(1);
});

test('a press that the scene claims does not reach the page, and other pointers are ignored until it ends', () => {
  const heard: unknown[] = [];
  const { box } = openScene((kind, x, y) => {
    heard.push([kind, x, y]);
    // Only presses left of 3 are claimed: the one at 2 is, the one at 4 is not.
    return x < 3;
  });
  const canvas = box.firstElementChild as HTMLCanvasElement;
  // The browser's own method throws for a pointer that exists only in dispatched events.
  canvas.setPointerCapture = vi.fn();
  const onPage = vi.fn();
  box.addEventListener('pointerdown', onPage);
  const { left, top } = canvas.getBoundingClientRect();
  const point = (type: string, x: number, more: PointerEventInit = {}) =>
    canvas.dispatchEvent(
      new PointerEvent(type, { bubbles: true, clientX: left + x, clientY: top + 7, ...more }),
    );
  const startTouch = () => canvas.dispatchEvent(new TouchEvent('touchstart', { cancelable: true }));
  point('pointerdown', 1, { button: 2 });
  point('pointerdown', 2);
  expect(startTouch()).toBe(false);
  // The press at 2 is still held by another pointer, so the scene hears none of these three.
  for (const type of ['pointerdown', 'pointermove', 'pointerup']) point(type, 1, { pointerId: 2 });
  point('pointerup', 2);
  point('pointerdown', 4);
  // The finger scrolls the page.
  expect(startTouch()).toBe(true);
  point('pointerup', 4);
  expect(heard).toEqual([
    ['down', 2, 7],
    ['up', 2, 7],
    ['down', 4, 7],
    ['up', 4, 7],
  ]);
  // The page hears the right button, the second pointer and the unclaimed press at 4, but not the
  // claimed one at 2.
  expect(onPage).toHaveBeenCalledTimes(3);
});

test('a scene follows the theme unless its settings choose a palette', () => {
  onTestFinished(() => void applyTheme('draft'));
  const palettes = ['draft', 'black'].map((theme) => {
    applyTheme(theme);
    return ['auto', 'blue', 'pink'].map((chosen) => playTheme({ config: { theme: chosen } }));
  });
  expect(palettes).toEqual([
    ['light', 'blue', 'light'],
    ['dark', 'blue', 'dark'],
  ]);
});
