import { expect, onTestFinished, test, vi } from 'vitest';
import { onLoadTrouble } from '#foundation/load-patiently.ts';
import { calledLate, drawnLate } from './late.ts';
import { followedDiv, part } from './parts.ts';
import { drawNow } from './redraw.ts';
import { closeWithPage } from './windows.ts';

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

test('a part whose code loads later appears in its place without redrawing its surroundings', async () => {
  const load = vi.fn(here);
  const draw = drawnLate(load, { leastHeight: '90px' });
  const { place, around } = show(draw);
  expect([place.textContent, place.offsetHeight]).toEqual(['', 90]);
  await expect.poll(() => place.textContent).toBe('The clock is here');
  expect(show(draw).place.textContent).toBe('The clock is here');
  expect([load, around].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

test('it appears only after the end of a press', async () => {
  const tell = (type: string) =>
    document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, button: 0 }));
  tell('pointerdown');
  const { place } = show(drawnLate(here));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(place.textContent).toBe('');
  tell('pointerup');
  await expect.poll(() => place.textContent).toBe('The clock is here');
});

test('loading is retried until it succeeds, immediately when the device is online again, and the person is told', async () => {
  const tell = vi.fn();
  onLoadTrouble(tell);
  onTestFinished(() => onLoadTrouble(() => {}));
  const load = vi.fn(here).mockRejectedValueOnce(new TypeError('error loading dynamically imported module'));
  const { place } = show(drawnLate(load));
  await expect.poll(() => tell.mock.lastCall).toEqual([true]);
  drawNow();
  expect(load).toHaveBeenCalledTimes(1);
  dispatchEvent(new Event('online'));
  await expect.poll(() => place.textContent).toBe('The clock is here');
  expect(tell.mock.lastCall).toEqual([false]);
});

test('of the windows that are called while their code is loading, only the last opens, and none on another page', async () => {
  const open = vi.fn();
  const press = (name: string) => calledLate(async () => open)(name);
  const loaded = () => new Promise((resolve) => setTimeout(resolve, 20));
  press('Milk');
  closeWithPage();
  await loaded();
  expect(open).not.toHaveBeenCalled();
  for (const name of ['Milk', 'Bread', 'Bread']) press(name);
  await loaded();
  expect(open.mock.calls).toEqual([['Bread']]);
});
