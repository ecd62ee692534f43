import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement, makeButton, makeDiv, setChildren } from './element.ts';
import { giveFocusBack, keepFocus, noteOpener } from './focus.ts';

const root = makeDiv('');

afterEach(() => root.remove());

interface Shown {
  /** The tasks of each column. Names of completed tasks start with "x". */
  [column: string]: readonly string[];
}

/** Draws a board: each task can be completed and deleted, and each column has a button that isn't always there. */
function draw(columns: Shown, hasExtra = false): void {
  document.body.append(root);
  const task = (text: string) => {
    const isDone = text.startsWith('x');
    const title = text.replace('x', '');
    return buildElement(
      'p',
      { dataset: { record: `task:${title}` } },
      buildElement('button', {
        class: isDone ? 'tick on' : 'tick',
        title: isDone ? 'Mark not done' : 'Mark done',
      }),
      makeButton('icon-btn danger', null, `Delete ${title}`),
    );
  };
  setChildren(
    root,
    Object.entries(columns).map(([name, tasks]) =>
      buildElement(
        'section',
        { dataset: { record: `column:${name}` } },
        hasExtra && makeButton('icon-btn', null, 'Settings'),
        tasks.map(task),
      ),
    ),
  );
}

const control = (record: string, name: string) =>
  [...root.querySelectorAll<HTMLElement>(`[data-record="${record}"] button`)].find(
    ({ title, textContent }) => (title || textContent) === name,
  );

/** Describes where the focus is: the records around it, and the control. */
function focused(): string {
  const { activeElement } = document;
  const record = activeElement?.closest<HTMLElement>('[data-record]')?.dataset.record;
  const { title = '', textContent } = activeElement instanceof HTMLButtonElement ? activeElement : {};
  return [record, title || textContent].filter(Boolean).join(' ');
}

test.for([
  [
    'other controls came before it',
    { a: ['1', '2'] },
    'task:2',
    'Mark done',
    { a: ['0', '1', '2'] },
    'task:2 Mark done',
  ],
  [
    'it has another name now',
    { a: ['1', '2'] },
    'task:1',
    'Mark done',
    { a: ['2', 'x1'] },
    'task:1 Mark not done',
  ],
  [
    'its record was moved',
    { a: ['1', '2'], b: [] },
    'task:1',
    'Delete 1',
    { a: ['2'], b: ['1'] },
    'task:1 Delete 1',
  ],
  [
    'its record was deleted',
    { a: ['1', '2', '3'] },
    'task:2',
    'Mark done',
    { a: ['1', '3'] },
    'task:3 Mark done',
  ],
  [
    'it was in the last record',
    { a: ['1', '2', '3'], b: ['4'] },
    'task:3',
    'Mark done',
    { a: ['1', '2'], b: ['4'] },
    'task:2 Mark done',
  ],
  ['its column is empty now', { a: ['1'], b: ['2'] }, 'task:1', 'Mark done', { a: [], b: ['2'] }, 'column:a'],
] as const)('the focus is found again when %s', async ([, before, record, name, after, expected]) => {
  draw(before);
  control(record, name)?.focus();
  keepFocus(root, () => draw(after, true));
  await Promise.resolve();
  expect(focused()).toBe(expected);
});

test("after a mouse press, the focus doesn't move to the row that slides into the place of the pressed one", async () => {
  draw({ a: ['1', '2'] });
  const tick = control('task:1', 'Mark done');
  if (tick) await userEvent.click(tick);
  expect(focused()).toBe('task:1 Mark done');
  keepFocus(root, () => draw({ a: ['2'] }));
  await Promise.resolve();
  expect(focused()).toBe('column:a');
});

test("when a control disappears, the focus doesn't move to another one that the next key would press", async () => {
  const rows = (...names: string[]) =>
    setChildren(
      root,
      names.map((name) => makeButton('', null, 'Remove', name)),
    );
  document.body.append(root);
  rows('one', 'two', 'three');
  root.querySelector('button')?.focus();
  keepFocus(root, () => rows('two', 'three'));
  await Promise.resolve();
  expect(document.activeElement).toBe(root);
});

test('when an arrow button becomes disabled, Tab continues with the button beside it', async () => {
  document.body.append(root);
  const rows = (at: number) =>
    ['first', 'second', 'last'].map((name, index) => {
      const up = makeButton('icon-btn', null, 'Up');
      up.disabled = index === at;
      return makeDiv(
        '',
        buildElement('b', null, name),
        buildElement('span', null, up, makeButton('', null, 'Down')),
      );
    });
  setChildren(root, rows(-1));
  root.querySelectorAll('button')[2]?.focus();
  keepFocus(root, () => setChildren(root, rows(1)));
  await expect.poll(focused).toBe('');
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(root.querySelectorAll('button')[3]);
});

test('a closing window returns the focus to the control that has replaced its opener', () => {
  draw({ a: ['1', '2'] });
  control('task:2', 'Delete 2')?.focus();
  const opener = noteOpener();
  draw({ a: ['0', '1', '2'] }, true);
  giveFocusBack(opener);
  expect(focused()).toBe('task:2 Delete 2');
});

test('the page scrolls along when the focused element moves out of sight, but not if the person has scrolled away from it', async () => {
  const others = Array.from({ length: 200 }, (_, at) => `Task ${at}`);
  const tick = async (isAway: boolean) => {
    draw({ Today: ['Gym', ...others] });
    control('task:Gym', 'Mark done')?.focus();
    window.scrollTo(0, isAway ? 2_000 : 0);
    keepFocus(root, () => draw({ Today: [...others, 'xGym'] }));
    await Promise.resolve();
    const { top = -1 } = document.activeElement?.getBoundingClientRect() ?? {};
    return top >= 0 && top < window.innerHeight;
  };
  expect(await tick(false)).toBe(true);
  expect(await tick(true)).toBe(false);
  window.scrollTo(0, 0);
});

test("redrawing the focused control doesn't scroll back to columns that were swiped away", async () => {
  const strip = makeDiv('');
  strip.style.cssText = 'display: flex; overflow-x: auto';
  const fill = () => {
    const column = makeButton('', null, 'Ahead');
    column.style.cssText = `flex: none; width: ${window.innerWidth}px`;
    const title = makeButton('title', null, 'Gym');
    title.style.cssText = `flex: none; width: ${window.innerWidth}px`;
    setChildren(strip, [column, title]);
  };
  fill();
  setChildren(root, [strip]);
  document.body.append(root);
  // By keyboard, so that the focus is visible.
  strip.querySelector('button')?.focus();
  await userEvent.keyboard('{Tab}');
  expect(strip.scrollLeft).toBeGreaterThan(0);
  strip.scrollLeft = 40;
  keepFocus(root, fill);
  await Promise.resolve();
  expect(document.activeElement?.textContent).toBe('Gym');
  expect(strip.scrollLeft).toBe(40);
});
