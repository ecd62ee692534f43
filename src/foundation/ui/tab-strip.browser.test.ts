import { expect, onTestFinished, test, vi } from 'vitest';
import { button } from '#kit/screen.ts';
import { tabStrip } from './tab-strip.ts';

test('the chosen tab is scrolled into view, and a strip that is redrawn keeps its position', async () => {
  const frame = document.createElement('main');
  frame.style.width = '300px';
  document.body.append(frame);
  onTestFinished(() => frame.remove());
  const names = Array.from({ length: 12 }, (_, index) => `A tab ${index + 1}`);
  const draw = (chosen: string) => {
    const strip = tabStrip(names.map((name) => ({ name, isOn: name === chosen, choose() {} })));
    frame.replaceChildren(strip);
    return strip;
  };
  const isInSight = (name: string) => {
    const [tab, place] = [button(name), frame].map((element) => element.getBoundingClientRect());
    return Boolean(tab && place && tab.left >= place.left && tab.right <= place.right);
  };
  const strip = draw('A tab 12');
  await vi.waitFor(() => expect(isInSight('A tab 12')).toBe(true));
  const { scrollLeft } = strip;
  draw('A tab 11');
  await vi.waitFor(() => expect(frame.firstElementChild?.scrollLeft).toBe(scrollLeft));
  draw('A tab 1');
  await vi.waitFor(() => expect(isInSight('A tab 1')).toBe(true));
});
