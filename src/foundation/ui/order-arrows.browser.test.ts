import { expect, test } from 'vitest';
import { pressQuickly } from '#kit/quick-presses.ts';
import { buildElement, setChildren } from './element.ts';
import { orderArrows } from './order-arrows.ts';

test('pressing on where a row was moved from moves the same row on, and pressing elsewhere another one', async () => {
  let rows = [...'abcd'];
  const draw = () => {
    const lines = rows.map((id, at) =>
      buildElement(
        'li',
        null,
        id,
        orderArrows(id, at, rows.length, (step) => {
          const from = rows.indexOf(id);
          const other = rows[from + step];
          if (other) rows = rows.with(from, other).with(from + step, id);
          draw();
        }),
      ),
    );
    setChildren(document.body, buildElement('ul', null, lines));
  };
  draw();
  const arrow = (name: string) =>
    document.querySelector<HTMLElement>(`[aria-label="Move ${name}"]`) ?? document.body;
  const order = () => rows.join('');
  const down = arrow('a down');
  await pressQuickly(down, down);
  expect(order()).toBe('bcad');
  const up = arrow('d up');
  await pressQuickly(up, up, up, up);
  expect(order()).toBe('dbca');
  await pressQuickly(arrow('b up'), arrow('a up'));
  expect(order()).toBe('bdac');
  // By key, each press is for its own row.
  arrow('b down').click();
  arrow('d down').click();
  expect(order()).toBe('bdac');
});
