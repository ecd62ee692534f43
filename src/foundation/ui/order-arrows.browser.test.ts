import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Signal } from '#foundation/signals.ts';
import { button } from '#kit/screen.ts';
import { buildSwitchSelect } from './choices.ts';
import { buildElement, makeDiv, setChildren } from './element.ts';
import { orderArrows } from './order-arrows.ts';
import { followedDiv } from './parts.ts';
import { watchSelects } from './select-buttons.ts';

afterEach(() => setChildren(document.body));

test('a row that is moved stays under the pointer, where the next press moves it on', async () => {
  const order = new Signal(['A', 'B', 'C', 'D']);
  const swap = (at: number, step: number) => {
    const names = [...order.value];
    [names[at], names[at + step]] = [names[at + step] ?? '', names[at] ?? ''];
    order.value = names;
  };
  watchSelects();
  const rows = followedDiv('', () =>
    order.value.map((name, at) =>
      makeDiv(
        'row',
        orderArrows(name, at, 4, (step) => swap(at, step)),
        buildSwitchSelect({ label: name, on: true, flip() {} }),
      ),
    ),
  );
  const box = makeDiv('', rows);
  Object.assign(box.style, { height: '100px', overflow: 'auto' });
  setChildren(
    document.body,
    buildElement('style', null, '.row { min-height: 90px } .seg-toggle { height: 130px }'),
    box,
  );
  await Promise.resolve();
  const down = () => button('Move A down');
  const { x, y } = down().getBoundingClientRect();
  await userEvent.click(down());
  (document.elementFromPoint(x + 1, y + 1) as HTMLElement).click();
  expect(order.value).toEqual(['B', 'C', 'A', 'D']);
});
