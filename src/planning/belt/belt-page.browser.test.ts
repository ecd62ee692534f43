import '#foundation/theme.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { addDays } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { type makePlan, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, press, pressKey, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Task } from '#plan/document/task-types.ts';
import { beltBlockLength } from '#plan/planning/belt/belt-layout.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderPriorityBelt } from './belt-page.ts';
import type { BeltPoint } from './belt-space.ts';
import { beltState, openDrawers } from './belt-state.ts';

// A Wednesday.
const today = '2026-03-04';
const inDays = (days: number) => addDays(today, days);
const openTaskWindow = vi.fn();

beforeEach(async () => {
  await screen.viewport(1400, 900);
  setClock(`${today}T10:00:00Z`);
  registerOpeners({ openTaskWindow });
  openTaskWindow.mockClear();
});

function open(records: Parameters<typeof makePlan>[0]): PlanStore {
  const store = makeStore(records);
  const main = document.createElement('main');
  document.body.append(main);
  showInParts(main, () => renderPriorityBelt({ store }));
  onTestFinished(() => {
    document.body.replaceChildren();
    Object.assign(beltState, {
      selectedId: undefined,
      runDays: undefined,
      drawnOn: undefined,
      stage: undefined,
    });
    openDrawers.someday.value = openDrawers.done.value = false;
  });
  return store;
}

const tasks = (...made: Task[]) => ({ tasks: made });
const planned = (title: string, days: number | null, fields: Partial<Task> = {}) =>
  makeTask(title, { scheduledFor: days === null ? null : inDays(days), impact: 'low', ...fields });

const stage = () => {
  if (!beltState.stage) throw new Error('There is no belt.');
  return beltState.stage;
};
const block = (title: string) =>
  buttonsNamed(`${title}. Drag to move.`)[0] ?? button(`${title}, Priority Pin. Drag to move.`);

/** The place of a scene point in the window. */
function placeOf([x, y]: BeltPoint): { clientX: number; clientY: number } {
  const { left, top, width } = stage().element.getBoundingClientRect();
  const { frame } = stage().space;
  const pixel = width / (frame.right - frame.left);
  return { clientX: left + (x - frame.left) * pixel, clientY: top + (y - frame.top) * pixel };
}

/** Drags an element from one point of the scene to another. Returns the function that drops it. */
function carry(held: Element, from: BeltPoint, to: BeltPoint): () => void {
  const tell = (type: string, at: BeltPoint) =>
    held.dispatchEvent(
      new PointerEvent(type, { ...placeOf(at), pointerType: 'mouse', isPrimary: true, bubbles: true }),
    );
  tell('pointerdown', from);
  tell('pointermove', [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]);
  tell('pointermove', to);
  return () => void tell('pointerup', to);
}

/** The middle of a lane, at a place along the only belt. */
const onBelt = (place: number, lane: number): BeltPoint => stage().space.at(place, lane + 0.5);
const crate = (name: 'someday' | 'done'): BeltPoint => {
  const { u, v, z } = stage().space.crates[name];
  return stage().space.at((u[0] + u[1]) / 2, (v[0] + v[1]) / 2, z[0]);
};
const footOf = (title: string): BeltPoint =>
  stage().feet.get(`t-${title.toLowerCase().replace(/\W+/g, '-')}`) ?? [0, 0];
const dropWords = () => document.querySelector('.pb-ghost')?.textContent;

test('a block is dragged to another day and row, and its Undo takes back only that', () => {
  const store = open(tasks(planned('Call', 1, { scheduledStart: '09:00' }), planned('Buy milk', 7)));
  const letGo = carry(block('Call'), footOf('Call'), onBelt(9.1, 0));
  expect(dropWords()).toBe('Planned Wed Mar 11 · High impact');
  letGo();
  const [call] = store.data.tasks;
  expect(call).toMatchObject({ scheduledFor: inDays(7), scheduledStart: null, impact: 'high' });
  expect(toastText()).toBe('Planned Wed Mar 11 · High impact');
  store.batch('Renamed', () => store.updateTask('t-buy-milk', { title: 'Buy oat milk' }));
  press('Undo');
  expect(
    store.data.tasks.map(({ title, scheduledStart, impact }) => [title, scheduledStart, impact]),
  ).toEqual([
    ['Call', '09:00', 'low'],
    ['Buy oat milk', null, 'low'],
  ]);
});

test('a block that others have pushed back keeps its day when a hand drags it across', () => {
  const store = open(tasks(planned('One', 0), planned('Two', 0), planned('Three', 0)));
  const from = footOf('Three');
  const place = stage().space.surfaceAt(from);
  expect(place.u).toBeLessThan(13 - 2 * beltBlockLength);
  carry(block('Three'), from, onBelt(place.u - 0.6, 1))();
  expect(store.data.tasks[2]).toMatchObject({ scheduledFor: today, impact: 'medium' });
  // Dropped at its own place, and beside the belt.
  const { lastUndo } = store;
  for (const to of [footOf('Two'), [0, -200] as const]) carry(block('Two'), footOf('Two'), to)();
  expect(store.lastUndo).toBe(lastUndo);
});

test('a task that is done elsewhere while it is carried to the done ones is not reopened', () => {
  const store = open(tasks(planned('Call', 1)));
  const letGo = carry(block('Call'), footOf('Call'), crate('done'));
  store.toggleTaskDone('t-call');
  letGo();
  expect(store.data.tasks[0]?.status).toBe('done');
});

test('many tasks with nearly the same date are one block, which can be dropped into crates and the wastebasket as a whole', async () => {
  const many = [1, 2, 3, 4].map((n) => planned(`Task ${n}`, 3));
  // With so many tasks in the other row, this row gets only one lane.
  const others = Array.from({ length: 6 }, (_, n) => planned(`Other ${n}`, 60, { impact: null }));
  const store = open({ tasks: [...many, ...others] });
  const stack = () => block('4 tasks');
  const drop = (to: BeltPoint) => carry(stack(), stage().feet.get('t-task-1') ?? [0, 0], to)();

  drop(crate('someday'));
  expect(toastText()).toBe('4 tasks: Moved to Someday');
  expect(store.data.tasks.filter(({ reviewOff }) => reviewOff)).toHaveLength(4);
  expect(store.undo()).toBe('4 tasks: Moved to Someday');
  press('Low');
  press('Low');

  stack().click();
  press('Task 2');
  expect(openTaskWindow.mock.lastCall?.[1]).toBe('t-task-2');

  stack().focus();
  pressKey('Delete');
  expect([toastText(), store.data.tasks.length]).toEqual(['4 tasks: Moved to Trash', 6]);
  await expect.poll(() => store.trash).toHaveLength(1);
  press('Undo');
  expect(store.data.tasks).toHaveLength(10);
});

test.each([320, 390, 800, 1400])('a crate takes drops on its whole surface, %d px wide', async (width) => {
  await screen.viewport(width, 800);
  open(tasks(planned('Call', 1)));
  const from = footOf('Call');
  for (const [name, words] of [
    ['done', 'Mark done'],
    ['someday', 'Into the Someday crate'],
  ] as const) {
    const { u, v, z } = stage().space.crates[name];
    for (const [along, across] of [
      [0, 0],
      [0, 1],
      [1, 0],
      [1, 1],
    ] as const) {
      const corner = stage().space.at(u[along], v[across], z[0]);
      carry(block('Call'), from, corner);
      expect(dropWords()).toBe(words);
      block('Call').dispatchEvent(new PointerEvent('pointercancel', { isPrimary: true, bubbles: true }));
    }
  }
});

test('arrow keys move the focus, and with Alt they move the block until Alt is released', () => {
  const store = open(tasks(planned('Now', 0), planned('Later', 3), planned('High', 3, { impact: 'high' })));
  const at = () => document.activeElement?.ariaLabel?.split('.')[0];
  const letGoOfAlt = () =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keyup', { key: 'Alt', bubbles: true }));
  document.querySelector<HTMLElement>('.pb-blocks [tabindex="0"]')?.focus();
  const seen = [at()];
  for (const key of ['ArrowLeft', 'ArrowUp', 'ArrowDown', 'ArrowRight']) {
    pressKey(key);
    seen.push(at());
  }
  expect(seen).toEqual(['Now', 'Later', 'High', 'Later', 'Now']);

  for (const key of ['ArrowLeft', 'ArrowLeft', 'ArrowUp']) pressKey(key, { altKey: true });
  expect([dropWords(), store.data.tasks[0]?.impact]).toEqual(['Planned Fri Mar 6 · Medium impact', 'low']);
  pressKey('Escape');
  letGoOfAlt();
  expect(store.canUndo).toBe(false);

  pressKey('ArrowRight', { altKey: true });
  expect(dropWords()).toBe('Mark done');
  letGoOfAlt();
  expect(store.data.tasks[0]?.status).toBe('done');
  expect(store.undo()).toBe('Done');
});

test('tasks in Someday and done tasks can be put back onto the belt by pointer and by keys', () => {
  const store = open(
    tasks(
      planned('Ride', 0),
      planned('Rest', null, { reviewOff: true }),
      planned('Did', 0, { status: 'done', doneAt: `${today}T09:00:00.000Z` }),
    ),
  );
  press('Someday: 1 task. Open the list.');
  press('Done today: 1 task. Open the list.');
  const letGo = carry(button('Rest. Drag onto the belt to bring it back.'), [0, 0], onBelt(12, 0));
  expect(document.querySelector('.pb-sd-ghost')?.textContent).toBe('Planned tomorrow · High');
  letGo();
  expect(store.data.tasks[1]).toMatchObject({ reviewOff: false, scheduledFor: inDays(1), impact: 'high' });

  button('Did. Drag onto the belt to reopen it.').focus();
  pressKey('ArrowLeft', { altKey: true });
  expect([store.data.tasks[2]?.status, toastText()]).toEqual(['open', 'Back on the belt']);
  press('Close Done today');
  expect(buttonsNamed('Close Done today')).toEqual([]);
});

test('hovering a block redraws only the detail card, and not while the person types there', async () => {
  const store = open(tasks(planned('Call', 1), planned('Buy milk', 7)));
  const { element } = stage();
  const changes: MutationRecord[] = [];
  const watch = new MutationObserver((found) => changes.push(...found));
  watch.observe(document.body, { childList: true, subtree: true });
  const title = () => document.querySelector('.pb-detail .peek-title, .pb-detail .tw-title')?.textContent;
  block('Call').dispatchEvent(new PointerEvent('pointerenter'));
  expect(title()).toBe('Call');
  await Promise.resolve();
  expect(changes.every(({ target }) => target instanceof Element && target.closest('.pb-detail'))).toBe(true);
  watch.disconnect();

  block('Call').click();
  expect([title(), stage().element === element]).toEqual(['Call', true]);
  block('Call').dispatchEvent(new PointerEvent('pointerenter'));
  const note = document.querySelector<HTMLTextAreaElement>('.pb-detail textarea');
  note?.focus();
  block('Buy milk').dispatchEvent(new PointerEvent('pointerenter'));
  expect(title()).toBe('Call');
  if (note) note.value = 'About the roof';
  note?.blur();
  expect(store.data.tasks[0]?.note).toBe('About the roof');
  press('Close', document.querySelector('.pb-detail') ?? document);
  expect(document.querySelector('.pb-detail h2')?.textContent).toBe('Task');
});

test.each([
  ['beside the belt, where the card has room', 960, true],
  ['in its window, where the card would be below', 880, false],
])('a pressed task is shown %s', async (_where, width, isInCard) => {
  await screen.viewport(width, 800);
  open(tasks(planned('Call', 1)));
  block('Call').click();
  expect(!!document.querySelector('.pb-detail .tw-title')).toBe(isInCard);
  expect(openTaskWindow).toHaveBeenCalledTimes(isInCard ? 0 : 1);
});

test.each([
  ['never', undefined, 0],
  ['three days ago', inDays(-3), 3],
  ['long ago', inDays(-45), 30],
  ['tomorrow, on a device ahead', inDays(1), 0],
])('a belt last seen %s runs forward by the days since, once', async (_when, seen, days) => {
  vi.useFakeTimers({ now: new Date(`${today}T10:00:00Z`) });
  const store = open({
    ...tasks(planned('Call', 1)),
    settings: { priorityBelt: { ...(seen && { seen }), mode: 'impact' } },
  });
  const isRunning = () => stage().element.matches('.is-running');
  expect(isRunning()).toBe(days > 0);
  press('Due');
  expect(isRunning()).toBe(false);
  vi.advanceTimersByTime(1_600);
  expect(store.data.settings.priorityBelt).toEqual({ seen: today, mode: 'impact', basis: 'due' });
  press('Run the belt');
  expect(isRunning()).toBe(true);
});

test('rows can be hidden and shown, and an empty stage explains itself', () => {
  open(tasks(planned('Call', 1)));
  const says = () => document.querySelector('.pb-stage .empty')?.textContent;
  for (const row of ['High', 'Medium', 'Low', 'None']) press(row);
  expect(says()).toBe('Every impact row is switched off.');
  press('High');
  press('Pillar');
  expect(says()).toBe('Nothing open to put on the belt.');
  press('Low');
  expect(block('Call').checkVisibility()).toBe(true);
});

test('on a phone, the row of controls stays where it is scrolled to when one is pressed', async () => {
  await screen.viewport(390, 800);
  document.documentElement.classList.add('is-phone');
  onTestFinished(() => document.documentElement.classList.remove('is-phone'));
  const store = open(tasks(planned('Call', 1)));
  const placeOfPillar = () => button('Pillar').getBoundingClientRect().left;
  const isScrolled = new Promise((done) => addEventListener('scroll', done, { capture: true, once: true }));
  button('Pillar').scrollIntoView({ inline: 'center' });
  await isScrolled;
  const before = placeOfPillar();
  press('Pillar');
  await expect.poll(placeOfPillar).toBe(before);
  expect(store.data.settings.priorityBelt?.mode).toBe('pillar');
});
