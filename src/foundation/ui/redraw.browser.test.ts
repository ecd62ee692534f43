import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { reactive, Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv } from './element.ts';
import { effect, followedDiv, memo, ownSignal, part, storingShown } from './parts.ts';
import { drawNow, keepSteady } from './redraw.ts';

const word = new Signal('milk');
const turn = () => new Promise((done) => setTimeout(done, 20));

beforeEach(() => {
  word.value = 'milk';
});
afterEach(() => document.body.replaceChildren());

test('an element follows what it has read, with one redraw for several changes, until it leaves the page', async () => {
  const draw = vi.fn(() => [new Text(word.value)]);
  const shown = followedDiv('', draw);
  document.body.append(shown);
  word.value = 'bread';
  word.value = 'butter';
  expect(shown.textContent).toBe('milk');
  await turn();
  expect([shown.textContent, draw.mock.calls.length]).toEqual(['butter', 2]);
  word.value = 'eggs';
  drawNow();
  expect(shown.textContent).toBe('eggs');
  shown.remove();
  word.value = 'salt';
  await turn();
  expect(draw).toHaveBeenCalledTimes(3);
});

test("an error in one drawing doesn't keep the others from being drawn", async () => {
  const told = vi.spyOn(globalThis, 'reportError').mockReturnValue();
  told.mockClear();
  const broken = followedDiv('', () => {
    if (word.value !== 'milk') throw new Error('no');
    return [];
  });
  const good = followedDiv('', () => [new Text(word.value)]);
  document.body.append(broken, good);
  word.value = 'bread';
  await turn();
  expect([good.textContent, told.mock.calls.length]).toEqual(['bread', 1]);
});

test('a line that fails keeps its place in the list, and is shown again once it can be drawn', async () => {
  const told = vi.spyOn(globalThis, 'reportError').mockReturnValue();
  told.mockClear();
  const line = memo(
    (name: string) => name,
    (name: string) => {
      if (name === word.value) throw new Error('no');
      return makeDiv('', name);
    },
  );
  word.value = 'bread';
  const list = followedDiv('', () => ['milk', 'bread', 'eggs'].map((name) => line(name)));
  document.body.append(list);
  expect([...list.children].map(({ textContent }) => textContent)).toEqual([
    'milk',
    'This could not be shown.',
    'eggs',
  ]);
  expect(told).toHaveBeenCalledTimes(1);
  word.value = '';
  await turn();
  expect(list.textContent).toBe('milkbreadeggs');
});

/** A form with a field and a word beside it. With `isApart`, the word is a part of its own. */
function openForm(isApart: boolean): { field: () => HTMLInputElement; text: () => string | null } {
  const form = makeDiv('');
  document.body.append(form);
  effect(form, () => {
    const shown = isApart ? part('word', () => makeDiv('', word.value)) : makeDiv('', word.value);
    const change = makeButton('', () => (word.value = 'pressed'), 'Change');
    form.replaceChildren(buildElement('input', { 'aria-label': 'Name' }), shown, change);
  });
  return {
    field: () => form.querySelector('input') as HTMLInputElement,
    text: () => form.querySelector('div')?.textContent ?? null,
  };
}

test("a part isn't redrawn while the person types in it, unless they press something", async () => {
  const { field, text } = openForm(false);
  const typedIn = field();
  await userEvent.type(typedIn, 'Ann');
  word.value = 'bread';
  await turn();
  expect([text(), field()]).toEqual(['milk', typedIn]);
  typedIn.blur();
  await expect.poll(text).toBe('bread');

  await userEvent.type(field(), 'Ben');
  await userEvent.click(page.getByRole('button', { name: 'Change' }));
  expect(text()).toBe('pressed');
});

test('a value entered in a field is shown as soon as Tab leads to the next field, but later changes wait while the person types there', async () => {
  const form = makeDiv('');
  document.body.append(form);
  const store = (event: Event) => (word.value = (event.target as HTMLInputElement).value);
  effect(form, () =>
    form.replaceChildren(
      makeDiv('', word.value),
      buildElement('input', { 'aria-label': 'Word', onChange: store }),
      buildElement('input', { 'aria-label': 'Next', value: 'as it was' }),
    ),
  );
  const shown = () => [form.firstChild?.textContent, document.activeElement?.ariaLabel];
  await userEvent.click(page.getByLabelText('Word'));
  await userEvent.keyboard('bread{Tab}');
  await expect.poll(shown).toEqual(['bread', 'Next']);
  await userEvent.keyboard('more');
  word.value = 'from elsewhere';
  await turn();
  expect([...shown(), (document.activeElement as HTMLInputElement).value]).toEqual(['bread', 'Next', 'more']);
});

test('after Enter, changes from the network are shown at once until the person types again', async () => {
  const { field, text } = openForm(false);
  await userEvent.type(field(), 'Ann{Enter}');
  word.value = 'bread';
  await expect.poll(text).toBe('bread');
  await userEvent.type(field(), 'a');
  word.value = 'butter';
  await turn();
  expect(text()).toBe('bread');
});

test('an empty field holds back no redraw, and parts without the field are redrawn at once', async () => {
  const empty = openForm(false);
  empty.field().focus();
  word.value = 'bread';
  await expect.poll(empty.text).toBe('bread');
  await expect.poll(() => document.activeElement).toBe(empty.field());

  const apart = openForm(true);
  const typedIn = apart.field();
  await userEvent.type(typedIn, 'Ann');
  word.value = 'butter';
  await expect.poll(apart.text).toBe('butter');
  expect([apart.field(), typedIn.value]).toEqual([typedIn, 'Ann']);
});

test('while the person types in a part, the parts beside the field are redrawn, and the rest afterwards', async () => {
  const field = buildElement('input', { type: 'text' });
  const list = () => part('list', () => makeDiv('', word.value));
  const shown = followedDiv('', () => [makeDiv('', word.value), list(), field]);
  document.body.append(shown);
  await userEvent.type(field, 'a');
  word.value = 'bread';
  await turn();
  expect([...shown.children].map(({ textContent }) => textContent)).toEqual(['milk', 'bread', '']);
  expect(document.activeElement).toBe(field);
  field.blur();
  await expect.poll(() => shown.textContent).toBe('breadbread');
});

test('a change from elsewhere during a press is drawn after the press', async () => {
  const pressed = vi.fn();
  const shown = followedDiv('', () => [makeButton('', pressed, word.value)]);
  document.body.append(shown);
  const tell = (type: string) =>
    shown.firstChild?.dispatchEvent(new PointerEvent(type, { bubbles: true, button: 0 }));
  tell('pointerdown');
  word.value = 'bread';
  await turn();
  expect(shown.textContent).toBe('milk');
  tell('pointerup');
  await expect.poll(() => shown.textContent).toBe('bread');
});

test('what is kept steady waits for changes from elsewhere, and moves with the next one that is asked for', async () => {
  const row = makeDiv('');
  const shown = followedDiv('', () => [row, new Text(word.value)]);
  const beside = followedDiv('', () => [new Text(word.value)]);
  document.body.append(shown, beside);
  const move = vi.fn((draw: () => void) => draw());
  keepSteady(row, move);
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  word.value = 'bread';
  document.body.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  await turn();
  expect([shown.textContent, beside.textContent, move.mock.calls.length]).toEqual(['milk', 'bread', 0]);

  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  word.value = 'eggs';
  await turn();
  document.body.addEventListener('drop', () => (word.value = 'salt'), { once: true });
  document.body.dispatchEvent(new DragEvent('drop'));
  document.body.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  await turn();
  expect([shown.textContent, beside.textContent, move.mock.calls.length]).toEqual(['salt', 'salt', 1]);
});

test("state of a part survives its redraws, and storing what a part shows already doesn't redraw it", async () => {
  const draw = vi.fn(() => {
    const isOpen = ownSignal('open', false);
    const say = storingShown((text: string) => {
      word.value = text;
    });
    const toggle = makeButton('', () => (isOpen.value = true), 'Unfold');
    return [toggle, makeButton('', () => say('shown'), 'Say'), new Text(`${word.value} ${isOpen.value}`)];
  });
  const own = followedDiv('', draw);
  const other = followedDiv('', () => [new Text(word.value)]);
  document.body.append(own, other);
  const press = (name: string) => page.getByRole('button', { name }).click();
  await press('Unfold');
  word.value = 'bread';
  await turn();
  expect(own.lastChild?.textContent).toBe('bread true');
  const before = draw.mock.calls.length;
  await press('Say');
  expect([other.textContent, draw.mock.calls.length]).toEqual(['shown', before]);
});

test('the fields of a remembered object are followed separately', async () => {
  const form = reactive({ name: 'Ann', age: 7 });
  const draw = vi.fn(() => [new Text(form.name)]);
  const shown = followedDiv('', draw);
  document.body.append(shown);
  form.age += 1;
  await turn();
  expect(draw).toHaveBeenCalledTimes(1);
  form.name = 'Ben';
  await turn();
  expect(shown.textContent).toBe('Ben');
});

test('a tall part can be redrawn around the focus without the page scrolling away', async () => {
  const tall = () => {
    const change = makeButton('', () => {}, 'Change');
    // Whoever asks for a size when the focus leaves makes the browser lay out the page in the middle of the redraw.
    change.addEventListener('blur', () => scroller.getBoundingClientRect());
    return makeDiv('', change, buildElement('p', { style: { height: '3000px' } }, word.value));
  };
  const scroller = buildElement('div', { style: { height: '300px', overflow: 'auto' } });
  document.body.append(scroller);
  scroller.append(followedDiv('', () => [part('tall', tall)]));
  scroller.scrollTop = 15;
  await turn();
  scroller.querySelector('button')?.focus({ preventScroll: true });
  word.value = 'bread';
  drawNow();
  await turn();
  expect(scroller.textContent).toContain('bread');
  expect(scroller.scrollTop).toBeLessThan(100);
});

test('the page stays where it is when all rows of a list are redrawn and one of them has the focus', async () => {
  const row = (at: number) => {
    const change = makeButton('', () => {}, `${word.value} ${at}`);
    change.addEventListener('blur', () => scroller.getBoundingClientRect());
    return buildElement('div', { style: { height: '100px' } }, change);
  };
  const scroller = buildElement('div', { style: { height: '300px', overflow: 'auto' } });
  document.body.append(scroller);
  scroller.append(followedDiv('', () => Array.from({ length: 20 }, (_, at) => row(at))));
  scroller.scrollTop = 500;
  await turn();
  scroller.querySelectorAll('button')[6]?.focus({ preventScroll: true });
  word.value = 'bread';
  drawNow();
  await turn();
  expect([document.activeElement?.textContent, scroller.scrollTop]).toEqual(['bread 6', 500]);
});
