import { expect, onTestFinished, test, vi } from 'vitest';
import { drawNow } from './following.ts';
import { drawnLate } from './late.ts';
import { followedDiv, part } from './parts.ts';

const here = async () => (name: string) => new Text(`${name} is here`);

function show(draw: (name: string) => ChildNode) {
  const around = vi.fn();
  const place = followedDiv('', () => {
    around();
    return [part('late', () => followedDiv('', () => [draw('The clock')]))];
  });
  document.body.append(place);
  onTestFinished(() => place.remove());
  return { place, around };
}

test('what comes late is drawn in its place by itself, and nothing around it', async () => {
  const load = vi.fn(here);
  const draw = drawnLate(load, { leastHeight: '90px' });
  const { place, around } = show(draw);
  expect([place.textContent, place.offsetHeight]).toEqual(['', 90]);
  await expect.poll(() => place.textContent).toBe('The clock is here');
  expect(show(draw).place.textContent).toBe('The clock is here');
  expect([load, around].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

test('it waits for the end of a press', async () => {
  const tell = (type: string) =>
    document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, button: 0 }));
  tell('pointerdown');
  const { place } = show(drawnLate(here));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(place.textContent).toBe('');
  tell('pointerup');
  await expect.poll(() => place.textContent).toBe('The clock is here');
});

test('what could not be loaded is tried again by the next drawing, or once there is a network', async () => {
  const lost = vi.fn();
  const swallow = (event: PromiseRejectionEvent) => {
    event.preventDefault();
    lost();
  };
  addEventListener('unhandledrejection', swallow);
  onTestFinished(() => removeEventListener('unhandledrejection', swallow));
  const load = vi
    .fn(here)
    .mockRejectedValueOnce(new Error('offline'))
    .mockRejectedValueOnce(new Error('offline'));
  const draw = drawnLate(load);
  show(draw);
  await expect.poll(() => lost.mock.calls.length).toBe(1);
  drawNow();
  expect(load).toHaveBeenCalledTimes(1);
  const { place } = show(draw);
  await expect.poll(() => lost.mock.calls.length).toBe(2);
  dispatchEvent(new Event('online'));
  await expect.poll(() => place.textContent).toBe('The clock is here');
});
