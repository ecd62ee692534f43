import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Signal } from '#foundation/signals.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { currentScreen } from '#foundation/ui/screen-mode.ts';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import { makeBlock, makeLayout, makeRow, type OpenPage, openPage } from '#kit/pages.ts';
import { makeList } from '#kit/plans.ts';
import { button, buttonsNamed, choose, field, press, pressKey, write } from '#kit/screen.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import { isArranging } from '#pages/page-state.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import { closeArrange, isArrangeOpen, openArrange, renderArrangeRibbon } from './arrange-mode.ts';
import { setArrangeScreen } from './arrange-state.ts';
import '#foundation/theme.css';
import { quotesBlock } from '#pages/blocks/quotes.ts';
import '#kit/page-tools.ts';

registerBlockKinds({ quotes: quotesBlock });

const text = (name: string, fields = {}) =>
  makeBlock('text', { id: name, title: name, config: { body: `The words of ${name}` }, ...fields });

const layoutOf = (open: OpenPage) => {
  const [layout] = open.store.data.dashboards;
  if (!layout) throw new Error('The view is gone.');
  return layout;
};

/** The titles of the blocks for each row, with columns separated by "|". */
const standing = (open: OpenPage) =>
  layoutOf(open).rows.map(({ columns }) =>
    columns.map(({ blocks }) => blocks.map(({ title }) => title).join(' ')).join('|'),
  );

const tile = (name: string) => {
  const found = document.querySelector<HTMLElement>(`[data-arrange-block="${name}"]`);
  if (!found) throw new Error(`There is no block “${name}” on the canvas.`);
  return found;
};

/** Opens a view with two rows for arranging. */
function arrange(
  layout = makeLayout([makeRow([[text('A')], [text('B')]]), makeRow([[text('C')]])]),
): OpenPage {
  const open = openPage(layout);
  openArrange(open.store, layout.id);
  drawNow();
  return open;
}

beforeEach(async () => {
  await page.viewport(1100, 900);
});
afterEach(() => {
  closeArrange(true);
  document.body.replaceChildren();
});

test('the panel of a block closes when the page is arranged for another screen', () => {
  arrange();
  press('Edit A');
  expect(document.querySelector('.arr-edit')).not.toBeNull();
  setArrangeScreen('phone');
  drawNow();
  expect(document.querySelector('.arr-edit')).toBeNull();
});

test('Discard restores the page exactly, and can itself be undone', () => {
  const open = arrange();
  const before = structuredClone(layoutOf(open));
  document.body.prepend(renderArrangeRibbon('My view'));

  choose('Page width', 'Reading column');
  press('Edit A');
  choose('Height', 'Small');
  press('Edit B');
  press('Delete');
  press('+ Add a block');
  press('TextFixed words on the page: a heading, a reminder, a quote. Edited in Arrange.');
  expect(standing(open)).toEqual(['A', 'C', '']);
  expect(layoutOf(open)).toMatchObject({ width: 'reading' });

  press('Discard');
  expect(isArrangeOpen()).toBe(false);
  expect(layoutOf(open)).toEqual(before);
  expect(document.querySelector('.arr')).toBeNull();
  press('Undo');
  expect(layoutOf(open)).toMatchObject({ width: 'reading' });
});

test('a deleted block can be brought back', () => {
  const open = arrange();
  press('Edit B');
  press('Delete');
  press('Undo');
  expect(standing(open)).toEqual(['A|B', 'C']);
});

test('Discard keeps what was changed on another device meanwhile, even in a block that was moved here', () => {
  const open = arrange();
  press('Edit A');
  press('Delete');
  press('Edit C');
  press('Move up');
  const elsewhere = structuredClone(open.store.data);
  for (const block of elsewhere.dashboards?.flatMap(layoutColumns).flatMap(({ blocks }) => blocks) ?? []) {
    if (block.title === 'C') block.config = { body: 'Written on the laptop' };
  }
  open.store.takeOver(elsewhere);
  closeArrange(false);
  drawNow();
  expect(standing(open)).toEqual(['A|B', 'C']);
  expect(open.page.textContent).toContain('Written on the laptop');
});

test('text typed just before arranging survives Discard, and without a change there is nothing to undo', () => {
  const open = openPage(makeLayout([makeRow([[makeBlock('text')]])]));
  press('Write something');
  document.execCommand('insertText', false, 'Be kind');
  openArrange(open.store, layoutOf(open).id);
  drawNow();
  const { undoLabel } = open.store;
  closeArrange(false);
  drawNow();
  expect(open.page.textContent).toContain('Be kind');
  expect(open.store.undoLabel).toBe(undoLabel);
});

test('saved changes stay, and each move is a step to undo', () => {
  const open = arrange();
  press('Edit C');
  press('Move up');
  expect(standing(open)).toEqual(['A|C B']);
  closeArrange(true);
  expect(standing(open)).toEqual(['A|C B']);
  expect(open.store.undo()).toBe('Moved a block');
  expect(standing(open)).toEqual(['A|B', 'C']);
});

test('the arrow keys on its grip move a block anywhere, keep the focus on it, and announce its place', async () => {
  const open = arrange();
  button('Move C').focus();
  pressKey('ArrowUp');
  pressKey('ArrowLeft');
  expect(standing(open)).toEqual(['A|C|B']);
  expect(document.activeElement).toBe(button('Move C'));
  await expect.poll(() => document.querySelector('.spoken')?.textContent).toBe('2 of 3');
});

test('a block dragged with the mouse goes to the side where it was dropped', async () => {
  const open = arrange();
  const { width, height } = tile('A').getBoundingClientRect();
  await userEvent.dragAndDrop(tile('C'), tile('A'), {
    sourcePosition: { x: 60, y: 20 },
    targetPosition: { x: width - 10, y: height / 2 },
  });
  expect(standing(open)).toEqual(['A|C|B']);
  await userEvent.dragAndDrop(tile('B'), document.querySelector('.arr-gap') ?? document.body);
  expect(standing(open)).toEqual(['B', 'A|C']);
});

test('a finger drags a block by its grip', () => {
  const open = arrange();
  const grip = button('Move A');
  const at = (element: Element, down: number) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return { clientX: left + width / 2, clientY: top + height * down };
  };
  const touch = (type: string, where: { clientX: number; clientY: number }) =>
    grip.dispatchEvent(
      new PointerEvent(type, {
        ...where,
        bubbles: true,
        isPrimary: true,
        pointerId: 7,
        pointerType: 'touch',
      }),
    );
  touch('pointerdown', at(grip, 0.5));
  touch('pointermove', at(tile('C'), 0.9));
  expect(tile('C').className).toContain('order-below');
  touch('pointerup', at(tile('C'), 0.9));
  expect(standing(open)).toEqual(['B', 'C A']);

  touch('pointerdown', at(grip, 0.5));
  touch('pointermove', at(tile('B'), 0.9));
  touch('pointercancel', at(tile('B'), 0.9));
  expect(standing(open)).toEqual(['B', 'C A']);
  expect(document.querySelector('.arr-lift')).toBeNull();
});

test('the editor also shows content that a block gets only later', () => {
  const weather = new Signal('Just a moment…');
  registerBlockKinds({
    weather: {
      draw: () => makeDiv('', weather.value),
    },
  });
  arrange(makeLayout([makeRow([[makeBlock('weather', { id: 'Sky' })]])]));
  weather.value = 'Sunny';
  drawNow();
  expect(tile('Sky').textContent).toContain('Sunny');
});

test('the panel of a block sets its share of the row, and closes by a press outside', () => {
  const open = arrange();
  press('Edit A');
  choose('Width', '3/4');
  expect(layoutColumns(layoutOf(open)).map(({ span }) => span)).toEqual([3, 1, 1]);
  choose('Width', 'Full width');
  expect(standing(open)).toEqual(['B', 'A', 'C']);
  // The panel does not stay where another block is now.
  expect(buttonsNamed('Delete')).toHaveLength(0);
  press('Edit A');
  expect(field('Width')).toMatchObject({
    disabled: true,
    title: 'Put a block beside it to make it narrower',
  });

  const drawn = tile('A');
  drawn.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(buttonsNamed('Block Settings')).toHaveLength(0);
  expect(tile('A')).toBe(drawn);
});

test('a block that is not set up yet opens its settings when it is pressed', () => {
  arrange(makeLayout([makeRow([[makeBlock('quotes', { id: 'words' })]])]));
  const settings = () => document.querySelector('.sw')?.textContent ?? '';
  tile('words').querySelector<HTMLElement>('.arr-name')?.click();
  expect(settings()).toBe('');
  tile('words').querySelector<HTMLElement>('.arr-face')?.click();
  expect(settings()).toContain('Quotes Settings');
  closeSideWindow();
});

test('a block that shows a prompt opens its settings when it is pressed', () => {
  arrange(makeLayout([makeRow([[makeBlock('text', { id: 'words' })]])]));
  const settings = () => document.querySelector('.sw')?.textContent ?? '';
  expect(tile('words').textContent).toContain('Write something');
  tile('words').querySelector<HTMLElement>('.arr-face')?.click();
  expect(settings()).toContain('Text Settings');
  closeSideWindow();
});

test('a block that shows a list is named after the list', () => {
  const lists = [makeList('Garden'), makeList('Home')];
  const blocks = lists.map(({ id }) => makeBlock('tasks', { id, config: { board: `list:${id}` } }));
  const layout = makeLayout([makeRow([blocks])]);
  openArrange(openPage(layout, { lists, dashboards: [layout] }).store, layout.id);
  drawNow();
  expect([buttonsNamed('Edit Garden'), buttonsNamed('Edit Home')].map(({ length }) => length)).toEqual([
    1, 1,
  ]);
});

test('arranging for the phone sets which blocks it shows, and under which names', () => {
  const open = arrange(makeLayout([makeRow([[text('A')], [text('B')], [text('C', { show: 'phone' })]])]));
  document.body.prepend(renderArrangeRibbon('My view'));
  press('Phone');
  choose('Show A on a phone', 'No');
  write('Name of B on a phone', ' Bee ').dispatchEvent(new Event('change'));
  expect(layoutColumns(layoutOf(open)).flatMap(({ blocks }) => blocks)).toMatchObject([
    { show: 'desktop' },
    { phoneName: 'Bee' },
    { show: 'phone' },
  ]);
  // Hiding this one here as well would bring it back on the desktop.
  expect(field<HTMLSelectElement>('Show C on a phone').disabled).toBe(true);
  choose('Rows as tabs', 'No');
  expect(open.store.data.settings.rowsStacked).toEqual(['view']);
  press('Discard');
  expect(open.store.data.settings.rowsStacked).toEqual([]);
});

test('when a block changes meanwhile, the preview of the phone shows it as a phone does', () => {
  const weather = new Signal('Rain');
  registerBlockKinds({
    probe: {
      draw: () => makeDiv('', `${weather.value} on a ${currentScreen()}${isArranging() ? ', arranged' : ''}`),
    },
  });
  arrange(makeLayout([makeRow([[makeBlock('probe')]])]));
  document.body.prepend(renderArrangeRibbon('My view'));
  press('Phone');
  weather.value = 'Sun';
  drawNow();
  expect(document.querySelector('.dash-phone .dash-body')?.textContent).toBe('Sun on a phone');
});

test('names for the phone can be entered one after the other, by mouse or by Tab', async () => {
  const open = arrange(makeLayout([makeRow([[text('A')], [text('B')], [text('C')]])]));
  document.body.prepend(renderArrangeRibbon('My view'));
  press('Phone');
  await userEvent.click(field('Name of A on a phone'));
  await userEvent.keyboard('Ay');
  await userEvent.click(field('Name of B on a phone'));
  await userEvent.keyboard('Bee{Tab}{Tab}Sea{Enter}');
  await expect
    .poll(() => layoutColumns(layoutOf(open)).flatMap(({ blocks }) => blocks.map((block) => block.phoneName)))
    .toEqual(['Ay', 'Bee', 'Sea']);
});

test('hidden rows can be shown again', () => {
  const open = arrange(makeLayout([makeRow([[text('A')]]), makeRow([[text('B')]], { hidden: true })]));
  expect(() => tile('B')).toThrow();
  press('Show Row 2');
  expect(tile('B').textContent).toContain('The words of B');
  expect(layoutOf(open).rows[1]).not.toHaveProperty('hidden');
});

test('the settings of a row include those of the column and of the part of the page that the block is in', () => {
  const open = arrange(makeLayout([makeRow([[text('A')], [text('B')]], { part: 'header' })]));
  press('Edit B');
  press('More');
  const titles = () => [...document.querySelectorAll<HTMLInputElement>('.sw [aria-label="Title"]')];
  for (const [at, title] of ['Row', 'Column', 'Part'].entries()) {
    const input = titles()[at];
    if (!input) throw new Error('A title is missing.');
    input.value = title;
    input.dispatchEvent(new Event('change'));
  }
  choose('Visibility', 'Hidden');
  const layout = layoutOf(open);
  expect(layout).toMatchObject({
    parts: { header: { title: 'Part' } },
    rows: [{ title: 'Row', hidden: true, columns: [{}, { title: 'Column' }] }],
  });
  expect(layout.rows[0]?.columns[0]).not.toHaveProperty('title');
});
