import './double-click.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { makeButton, makeDiv, setChildren } from './element.ts';
import { openFieldPopover } from './field-popover.ts';
import { pushOverlayHistory } from './overlay-history.ts';
import { openSheet } from './sheet.ts';
import { closeWindows, takeEscape } from './windows.ts';

afterEach(() => {
  closeWindows();
  setChildren(document.body);
});

const opens = () => [...document.querySelectorAll('.field-pop')].map((dialog) => dialog.ariaLabel);

/** A button that opens a popover with the given name and content. */
function opener(name: string, ...content: HTMLElement[]): HTMLButtonElement {
  const button: HTMLButtonElement = makeButton('', () => openFieldPopover(button, () => content, name), name);
  return button;
}

test('Escape closes a picker that was opened from another one first, and all pickers before the sheet below them', async () => {
  const inner = opener('Exact time', makeButton('', null, 'Save'));
  const outer = opener('Remind me', inner);
  const onClose = vi.fn();
  openSheet({ kind: 'test-back', head: 'New task', body: outer, onClose });
  outer.click();
  inner.click();
  expect(opens()).toEqual(['Remind me', 'Exact time']);
  expect(document.activeElement?.ariaLabel).toBe('Exact time');
  await userEvent.keyboard('{Escape}');
  expect(opens()).toEqual(['Remind me']);
  await userEvent.keyboard('{Escape}');
  expect([opens(), onClose.mock.calls.length]).toEqual([[], 0]);
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

test('Back closes a picker before what is below it, and skips a picker that has led to another page', async () => {
  const back = async () => {
    const isBack = new Promise((done) => window.addEventListener('popstate', done, { once: true }));
    history.back();
    await isBack;
  };
  const inner = opener('Exact time');
  const outer = opener('Remind me', inner);
  openSheet({ kind: 'test-back', head: 'New task', body: outer });
  const layers = () => [...opens(), document.querySelector('.test-back') && 'sheet'];
  outer.click();
  inner.click();
  await back();
  expect(layers()).toEqual(['Remind me', 'sheet']);
  await back();
  expect(layers()).toEqual(['sheet']);
  await back();
  expect(layers()).toEqual([null]);

  location.hash = 'first';
  const menu = opener('Menu');
  document.body.append(menu);
  menu.click();
  closeWindows();
  location.hash = 'second';
  await vi.waitFor(() => expect(history.state).toBeNull());
  const { length } = history;
  await back();
  await vi.waitFor(() => expect([location.hash, history.state]).toEqual(['#first', null]));
  expect(history.length).toBe(length);
});

test('a press outside closes a picker, and opening another picker replaces it', async () => {
  const inner = opener('Inner');
  const text = makeDiv('', 'Text');
  const [first, other, beside] = [
    opener('First', text, inner),
    opener('Other'),
    makeButton('', null, 'Beside'),
  ];
  document.body.append(makeDiv('', first, other, beside));
  first.click();
  inner.click();
  await userEvent.click(text);
  expect(opens()).toEqual(['First']);
  other.click();
  expect(opens()).toEqual(['Other']);
  await userEvent.click(beside);
  expect(opens()).toEqual([]);
});

test('a press outside a picker closes only the picker, not the sheet below it, and opens no card there', async () => {
  const onClose = vi.fn();
  const onCard = vi.fn();
  const card = makeDiv('', 'Card');
  card.addEventListener('click', onCard);
  const button = opener('Day');
  openSheet({ kind: 'test-back', head: 'New task', body: [button, card], onClose });
  const corner = { position: { x: 2, y: 2 } };
  const backdrop = document.querySelector('.test-back') ?? document.body;

  for (const [target, options] of [[backdrop, corner], [card]] as const) {
    await userEvent.click(button);
    await userEvent.click(target, options);
    expect([opens(), onClose.mock.calls.length, onCard.mock.calls.length]).toEqual([[], 0, 0]);
  }
  await userEvent.click(card);
  await userEvent.click(backdrop, corner);
  expect([onCard.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 1]);
});

test('the next press counts, however soon it follows the one that closed a picker', () => {
  const onClose = vi.fn();
  openSheet({ kind: 'test-back', head: 'New task', body: opener('Day'), onClose });
  document.querySelector<HTMLElement>('.test-back button:not(.key-sheet-x)')?.click();
  const press = () => {
    for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
      const init = { bubbles: true, cancelable: true, composed: true, detail: 1 };
      const event = type.startsWith('pointer') ? new PointerEvent(type, init) : new MouseEvent(type, init);
      document.querySelector('.test-back')?.dispatchEvent(event);
    }
  };
  press();
  expect([opens(), onClose.mock.calls.length]).toEqual([[], 0]);
  press();
  expect(onClose).toHaveBeenCalledOnce();
});

test('a double click only opens or closes a window, without pressing what is there afterwards', async () => {
  const under = vi.fn();
  const done = makeButton('', () => close?.(), 'Done');
  const field = document.createElement('input');
  let close: (() => void) | undefined;
  const open = makeButton(
    '',
    () => {
      close = openSheet({
        kind: 'test-back',
        head: 'New task',
        body: makeDiv('', field, done),
        focus: field,
      });
    },
    'Open',
  );
  const page = makeDiv('', open);
  page.addEventListener('click', ({ target }) => target === page && under());
  page.style.cssText = 'position: fixed; inset: 0';
  document.body.append(page);
  await userEvent.dblClick(open);
  expect([document.querySelectorAll('.test-back').length, document.activeElement]).toEqual([1, field]);
  await userEvent.dblClick(done);
  expect([document.querySelectorAll('.test-back').length, under.mock.calls.length]).toEqual([0, 0]);
});

test('a control in a picker can handle Escape before the picker does', async () => {
  const field = document.createElement('input');
  takeEscape(field, () => {
    const hadText = field.value !== '';
    field.value = '';
    return hadText;
  });
  const button = opener('Icons', field);
  document.body.append(button);
  button.click();
  field.focus();
  await userEvent.keyboard('gym{Escape}');
  expect([field.value, opens()]).toEqual(['', ['Icons']]);
  await userEvent.keyboard('{Escape}');
  expect([opens(), document.activeElement]).toEqual([[], button]);
});

test('Back closes the front overlay, and one that was closed by its own button leaves no history entry behind', async () => {
  const stepsBack = () => new Promise((done) => window.addEventListener('popstate', done, { once: true }));
  const closed: string[] = [];
  const first = pushOverlayHistory(() => closed.push('window'));
  pushOverlayHistory(() => closed.push('picture'));
  history.back();
  await stepsBack();
  expect(closed).toEqual(['picture']);

  first();
  await stepsBack();
  expect([closed, Object.keys(history.state ?? {})]).toEqual([['picture'], []]);

  // An overlay that opens while the browser is still going back stays open.
  const goBack = history.back.bind(history);
  const back = vi.spyOn(history, 'back').mockImplementation(() => {});
  pushOverlayHistory(() => closed.push('sheet'))();
  await vi.waitFor(() => expect(back).toHaveBeenCalled());
  pushOverlayHistory(() => closed.push('palette'));
  goBack();
  await stepsBack();
  expect(closed).toEqual(['picture']);
  goBack();
  await stepsBack();
  expect(closed).toEqual(['picture', 'palette']);
  back.mockRestore();

  // When the front two of three overlays close at once, they leave no history entries either, and the third stays open.
  closed.length = 0;
  pushOverlayHistory(() => closed.push('note'));
  const closeSketch = pushOverlayHistory(() => closed.push('sketch'));
  pushOverlayHistory(() => closed.push('question'));
  history.back();
  await stepsBack();
  expect(closed).toEqual(['question']);
  pushOverlayHistory(() => closed.push('question'))();
  closeSketch();
  await stepsBack();
  expect(closed).toEqual(['question']);
  history.back();
  await stepsBack();
  expect(closed).toEqual(['question', 'note']);

  // An overlay that leads to another one hands its history entry over to it.
  const release = pushOverlayHistory(() => {});
  const { length } = history;
  release();
  pushOverlayHistory(() => {})();
  expect(history.length).toBe(length);
  await stepsBack();
});

test('a menu follows its button when the on-screen keyboard opens or closes', () => {
  const { visualViewport: seen, innerHeight } = window;
  if (!seen) throw new Error('no visual viewport');
  const height = vi.spyOn(seen, 'height', 'get').mockReturnValue(innerHeight - 300);
  const menu = opener('Menu');
  // As if it were placed right above the keyboard.
  Object.assign(menu.style, { position: 'fixed', bottom: '300px' });
  document.body.append(menu);
  menu.click();
  const gap = () => {
    const { top = 0, bottom = 0 } = document.querySelector('.floating')?.getBoundingClientRect() ?? {};
    const button = menu.getBoundingClientRect();
    return Math.round(Math.max(top - button.bottom, button.top - bottom));
  };
  const before = gap();
  height.mockReturnValue(innerHeight);
  menu.style.bottom = '0';
  seen.dispatchEvent(new Event('resize'));
  expect([before, gap()]).toEqual([6, 6]);
});
