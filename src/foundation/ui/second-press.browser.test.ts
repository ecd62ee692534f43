/*
 * Checks which presses are ignored because the person can't have seen yet what is under the
 * pointer, and which ones still count. Most tests put buttons in one place, press there and
 * compare what was called. Some presses are real clicks, others are built by `press`, which can
 * also choose their time. The module under test remembers the last press and the place of the
 * mouse between calls, so the order of steps matters.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { makeButton, makeDiv } from './element.ts';
import { textInput } from './fields.ts';
import { expectSameControl, forgetPress } from './second-press.ts';
import { closeWindows, openWindow } from './windows.ts';

afterEach(() => {
  closeWindows();
  document.body.replaceChildren();
});

const place = { x: 40, y: 40 };

/** Presses what is at a place, with all events that the browser fires. */
function press(pointerType: string, { x, y } = place, timeStamp = performance.now()): void {
  // A click with `detail` 0 would be taken for one by key or from code, and would get past the
  // check.
  const at = {
    bubbles: true,
    cancelable: true,
    composed: true,
    clientX: x,
    clientY: y,
    detail: 1,
    pointerType,
  };
  const target = document.elementFromPoint(x, y);
  const mouse = ['mousedown', 'mouseup', 'click'];
  // After a touch or a pen, the mouse events only follow when the pointer is up. The listeners use
  // this order to tell whether a press is over.
  const types =
    pointerType === 'mouse'
      ? ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']
      : ['pointerdown', 'pointerup', ...mouse];
  for (const type of types) {
    const event = mouse.includes(type) ? new MouseEvent(type, at) : new PointerEvent(type, at);
    // `timeStamp` is read-only on events, but deadlines are compared with it, so it is redefined
    // on the event itself.
    Object.defineProperty(event, 'timeStamp', { value: timeStamp });
    target?.dispatchEvent(event);
  }
}

/** Covers the page with a button, or a window above it. */
function cover(name: string, onPress: () => void): HTMLElement {
  const button = makeButton('', onPress, name);
  button.style.cssText = 'position: fixed; inset: 0';
  return button;
}

// The limit is 8 pixels for a mouse and 24 for the others, so `near` is within it and `beside` is
// past it.
test.each([
  { pointer: 'mouse', near: 4, beside: 12 },
  { pointer: 'pen', near: 16, beside: 30 },
  { pointer: 'touch', near: 16, beside: 30 },
])(
  'a second press by $pointer does not press what the first has just opened',
  async ({ pointer, near, beside }) => {
    const pressed: string[] = [];
    const open = () => {
      pressed.push('page');
      openWindow({
        box: makeDiv(
          '',
          cover('Window', () => pressed.push('window')),
        ),
      });
    };
    document.body.append(cover('Page', open));
    press(pointer);
    press(pointer);
    // Ignored presses don't become the last one, so the distance is still measured from the first
    // press.
    press(pointer, { x: 40 + near, y: 40 });
    expect(pressed).toEqual(['page']);
    press(pointer, { x: 40 + beside, y: 40 });
    expect(pressed).toEqual(['page', 'window']);
    // The press beside is now the last one. The old place is 12 or 30 pixels away from it, so it
    // counts as another place.
    await vi.waitFor(() => {
      press(pointer);
      expect(pressed).toEqual(['page', 'window', 'window']);
    });
  },
);

test('presses count that open nothing, and those that follow a key', async () => {
  const steps = vi.fn();
  const field = textInput('Name');
  const add = () => {
    field.value = '';
    field.focus();
  };
  document.body.append(makeButton('', steps, 'Next day'), makeButton('', add, 'Add'), field);
  // The name and state of the button stay the same and nothing opens, so no click is taken for a
  // mistake.
  await userEvent.tripleClick(page.getByText('Next day'));
  expect(steps).toHaveBeenCalledTimes(3);
  // Focusing the field marks the first press on Add as one that has opened something. Typing
  // forgets that press, so the second click in the same place isn't ignored.
  for (const name of ['Milk', 'Bread']) {
    await userEvent.click(page.getByText('Add'));
    expect(field.value).toBe('');
    await userEvent.keyboard(name);
    expect(field.value).toBe(name);
  }
});

test('a double click presses only one control, and switches it only once', async () => {
  const cancel = makeButton('', () => cancel.remove(), 'Cancel');
  const remove = vi.fn();
  // `aria-expanded` is part of what identifies a control. After the first click it is "true", so
  // the second one finds another control and is ignored.
  const fold = makeButton('', () => (fold.ariaExpanded = String(fold.ariaExpanded === 'false')), 'Steps');
  fold.ariaExpanded = 'false';
  document.body.append(fold, cancel, makeButton('', remove, 'Delete'));
  await userEvent.dblClick(page.getByText('Steps'));
  expect(fold.ariaExpanded).toBe('true');
  await userEvent.dblClick(page.getByText('Cancel'));
  expect(remove).not.toHaveBeenCalled();
  await vi.waitFor(async () => {
    await userEvent.click(page.getByText('Steps'));
    expect(fold.ariaExpanded).toBe('false');
  });
});

test('whoever gives one thing after the other the same answer does not give another one', async () => {
  const given: string[] = [];
  const ask = (answer: string) => {
    const button = cover(answer, () => given.push(answer));
    document.body.replaceChildren(button);
  };
  // The clock stands still, so deadlines are counted from 5,000, and the times passed to `press`
  // decide whether they are over.
  vi.spyOn(performance, 'now').mockReturnValue(5_000);
  onTestFinished(() => void vi.restoreAllMocks());
  // After two frames, the time of a double click runs.
  const twoFrames = async () => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  };
  ask('Done');
  press('touch');
  ask('Delete all');
  expectSameControl();
  await twoFrames();
  press('touch', place, 5_600);
  ask('Done');
  // The ignored press left the first one in place. This one has the same name and nothing has
  // opened, so it counts even at the same time.
  press('touch', place, 5_600);
  expect(given).toEqual(['Done', 'Done']);
  ask('Delete all');
  await twoFrames();
  press('touch', place, 7_000);
  expect(given).toEqual(['Done', 'Done', 'Delete all']);
});

test('a press does not reach a row that has just come under a resting mouse, unless nothing else was there', () => {
  const pressed: string[] = [];
  const main = document.createElement('main');
  document.body.append(main);
  const pointer = (type: string, { x, y } = place) =>
    document
      .elementFromPoint(x, y)
      ?.dispatchEvent(
        new PointerEvent(type, { bubbles: true, clientX: x, clientY: y, pointerType: 'mouse' }),
      );
  const comes = (...names: string[]) => {
    for (const name of names) {
      const row = cover(name, () => pressed.push(name));
      row.dataset.record = name;
      main.replaceChildren(row);
      // The event comes from the same place as the last one, which is how a browser reports
      // something that has come under a resting mouse.
      pointer('pointerover');
    }
    press('mouse');
    // Otherwise, what comes next could be the result of this press.
    forgetPress();
    return pressed.splice(0);
  };
  // Moving away and back makes the empty page what was last seen at this place, so the first row
  // is no surprise.
  pointer('pointermove', { x: 300, y: 300 });
  pointer('pointermove');
  expect(comes('first on the page')).toEqual(['first on the page']);
  expect(comes('newcomer')).toEqual([]);
  // While a surprise lasts, what was seen before it is kept. "list" doesn't replace it, so the row
  // that returns is recognized.
  expect(comes('list', 'first on the page'), 'only redrawn').toEqual(['first on the page']);
  expect(comes('newcomer')).toEqual([]);
  // This is about 28 pixels away, more than the 8 allowed for a resting hand, so the row there now
  // counts as seen.
  pointer('pointermove', { x: 60, y: 60 });
  pointer('pointermove');
  expect(comes('newcomer'), 'after the hand has moved').toEqual(['newcomer']);
});
