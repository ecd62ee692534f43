import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import './double-click.ts';
import { buildElement, makeButton, makeDiv, setChildren } from './element.ts';
import { smallCheckbox, textInput } from './fields.ts';
import { wholeCardOpener } from './whole-card.ts';

beforeEach(() => setChildren(document.body));

const pressed: string[] = [];
const button = (name: string, press = () => {}) => {
  const onClick = () => {
    pressed.push(name);
    press();
  };
  return makeButton('', onClick, name);
};

async function doubleClicked(element: Element): Promise<string[]> {
  pressed.length = 0;
  await userEvent.dblClick(element);
  return pressed;
}

test('a double click presses only what was there at first', async () => {
  const row = (name: string): HTMLElement => {
    const element = buildElement(
      'div',
      { dataset: { record: name } },
      button('Delete', () => element.remove()),
    );
    return element;
  };
  const rows = ['a', 'b', 'c'].map(row);
  document.body.append(...rows);
  await doubleClicked(rows[0]?.firstElementChild as Element);
  expect(document.body.children).toHaveLength(2);
  await userEvent.tripleClick(rows[1]?.firstElementChild as Element);
  expect(document.body.children).toHaveLength(0);

  const open = button('Open', () => open.replaceWith(button('Done')));
  document.body.replaceChildren(open);
  expect(await doubleClicked(open)).toEqual(['Open']);

  const field = textInput('Name');
  const add = button('Add', () => field.focus());
  document.body.replaceChildren(add, field);
  expect([await doubleClicked(add), document.activeElement]).toEqual([['Add'], field]);
});

test('a double click does not take back what it has switched, also if the control is drawn again', async () => {
  const box = smallCheckbox(false, 'Short');
  const label = buildElement('label', null, box, makeDiv('', 'Long'));
  document.body.append(label);
  await doubleClicked(box);
  expect(box.checked).toBe(true);
  await userEvent.click(box);
  await doubleClicked(label.lastElementChild as Element);
  expect(box.checked).toBe(true);

  const place = makeDiv('');
  const draw = (isOn: boolean) => {
    const pin = button('Pin', () => draw(!isOn));
    pin.ariaPressed = String(isOn);
    place.replaceChildren(pin);
  };
  draw(false);
  document.body.replaceChildren(place);
  expect(await doubleClicked(place.firstElementChild as Element)).toEqual(['Pin']);

  const name = button('Details');
  name.ariaPressed = 'false';
  const card = makeDiv('', name, makeDiv('', '—'));
  wholeCardOpener(card, () => {
    name.ariaPressed = String(name.ariaPressed === 'false');
  });
  card.style.userSelect = 'none';
  document.body.replaceChildren(card);
  await doubleClicked(card.lastElementChild as Element);
  expect(name.ariaPressed).toBe('true');
});

test('each click counts on what steps on, and on a name that is renamed by a double click', async () => {
  let minutes = 0;
  const place = makeDiv('');
  const draw = () => {
    const step = button('More', () => {
      minutes += 5;
      draw();
    });
    place.replaceChildren(step, String(minutes));
  };
  draw();
  const name = button('Home');
  name.ariaExpanded = 'false';
  name.dataset.double = '';
  name.title = 'Click to open';
  name.addEventListener('click', () => {
    name.ariaExpanded = 'true';
    name.title = 'Click to close';
  });
  document.body.append(place, name);
  await doubleClicked(place.firstElementChild as Element);
  expect(minutes).toBe(10);
  expect(await doubleClicked(name)).toEqual(['Home', 'Home']);
});

test('after a press that was broken off, the next one counts, although the browser calls it a second click', async () => {
  const other = button('Other');
  const next = button('Next');
  document.body.append(other, next);
  const send = (element: Element, event: MouseEvent) => element.dispatchEvent(event);
  const pressNext = () => {
    send(next, new PointerEvent('pointerdown'));
    send(next, new MouseEvent('mousedown', { detail: 2 }));
    send(next, new MouseEvent('click', { detail: 2, bubbles: true }));
  };
  await userEvent.click(other);
  pressed.length = 0;
  send(next, new PointerEvent('pointerdown'));
  pressNext();
  expect(pressed).toEqual(['Next']);

  // The pointer has slipped off.
  send(next, new PointerEvent('pointerdown'));
  send(document.body, new MouseEvent('click', { detail: 1 }));
  pressNext();
  expect(pressed).toEqual(['Next', 'Next']);
});

const touch = (element: Element, clientY: number) =>
  element.dispatchEvent(new PointerEvent('pointerdown', { pointerType: 'touch', clientY, bubbles: true }));

function tap(element: Element, clientY = 0): void {
  touch(element, clientY);
  element.dispatchEvent(new MouseEvent('click', { detail: 1, clientY, bubbles: true }));
}

test('the second of two quick taps presses only what was there at first, although phones call it a first click', async () => {
  const open = button('Open');
  const below = button('At 9');
  document.body.append(open, below);
  pressed.length = 0;
  tap(open);
  tap(below);
  expect(pressed).toEqual(['Open']);
  // A tap elsewhere counts, and so does one that takes its time.
  tap(below, 60);
  await new Promise((done) => setTimeout(done, 600));
  tap(open, 60);
  expect(pressed).toEqual(['Open', 'At 9', 'Open']);
});

test('two quick taps are a double click, although phones don’t report one, but not a tap after a scroll', () => {
  const edited = vi.fn();
  const words = makeDiv('', 'Words');
  words.addEventListener('dblclick', edited);
  document.body.append(words);
  touch(words, 90);
  tap(words, 90);
  expect(edited).not.toHaveBeenCalled();
  for (const _ of [2, 3]) tap(words, 90);
  expect(edited).toHaveBeenCalledOnce();
});

test('an Enter key that is held presses a button only once', async () => {
  const add = button('Add');
  document.body.append(add);
  add.focus();
  pressed.length = 0;
  await userEvent.keyboard('{Enter>4/}');
  expect(pressed).toEqual(['Add']);
});
