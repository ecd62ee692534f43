import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { makeNote, makeTask } from '#kit/plans.ts';
import { press as pressButton, toastText } from '#kit/screen.ts';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import { makeStore } from '#kit/stores.ts';
import { shellToast } from '#shell/toast.ts';
import { undoNewest } from '#shell/undo.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { closeNote, openNote } from './open-note.ts';

let store: PlanStore;

beforeEach(() => {
  document.body.replaceChildren();
  store = makeStore({
    notes: [makeNote('Plan', { body: 'Go north' }), makeNote('List', { body: 'Tea' })],
    tasks: [makeTask('Pack')],
  });
});
afterEach(closeNote);

const textOf = (id: string) => store.data.notes.find((note) => note.id === id)?.body;

/** Opens a note, presses some keys with the cursor at the end of its text, and closes it. */
async function writeIn(id: string, typed: string): Promise<void> {
  openNote(store, id);
  const text = document.querySelector<HTMLElement>('.tw .rich-body') as HTMLElement;
  text.focus();
  getSelection()?.selectAllChildren(text);
  getSelection()?.collapseToEnd();
  await userEvent.keyboard(typed);
}

/** Presses Ctrl+Z on the page, and returns what the person reads then. */
function undo(): string | undefined {
  undoNewest({ store, current: 'notes', query: '', go: vi.fn(), toast: shellToast(store) });
  return toastText();
}

test('texts of closed notes come back in the order in which they and everything else were changed', async () => {
  store.batch('Something older', () => store.updateTask('t-pack', { deadline: '2026-03-09' }));
  await writeIn('n-plan', '{Control>}a{/Control}{Delete}');
  closeNote();
  expect(textOf('n-plan')).toBe('');
  store.toggleTaskDone('t-pack');
  await writeIn('n-list', ' and milk');
  closeNote();
  // Meanwhile, another device has added a line.
  store.applying(() => store.updateNote('n-list', { html: '<p>Tea and milk</p><p>Jam</p>', body: '' }));

  expect(undo()).toBe('Undone — wrote in “List”.');
  expect(store.data.notes[1]?.html).toBe('<p>Tea</p><p>Jam</p>');
  expect([undo(), store.data.tasks[0]?.status]).toEqual(['Undone — marked done.', 'open']);
  expect([undo(), textOf('n-plan')]).toEqual(['Undone — wrote in “Plan”.', 'Go north']);
  expect(store.data.tasks[0]?.deadline).toBe('2026-03-09');
  // What was undone can be done again in the note itself.
  await writeIn('n-plan', '{Control>}y{/Control}');
  closeNote();
  expect(textOf('n-plan')).toBe('');
  expect([undo(), undo()]).toEqual(['Undone — wrote in “Plan”.', 'Undone — something older.']);
});

test('in a text, Ctrl+Z changes only that, and outside it takes back drawing, which can be put back', async () => {
  const sketches = () => store.data.notes[0]?.sketches;
  const begun = makeSketch({ id: 'sk-map' });
  const drawn = { ...begun, strokes: [makeStroke([[10, 20]])] };
  await writeIn('n-plan', ' soon');
  store.batch('Added a sketch', () => store.updateNote('n-plan', { sketches: [begun] }));
  store.batch('Drew on the sketch', () => store.updateNote('n-plan', { sketches: [drawn] }));
  const press = () => userEvent.keyboard('{Control>}z{/Control}');
  await press();
  await press();
  expect([document.querySelector('.tw .rich-body')?.textContent, sketches()]).toEqual(['Go north', [drawn]]);
  closeNote();
  expect([undo(), sketches()]).toEqual(['Undone — drew on the sketch.', [begun]]);
  pressButton('Put it back');
  expect(sketches()).toEqual([drawn]);
  removeToasts();
  expect([undo(), undo(), sketches()]).toEqual([
    'Undone — drew on the sketch.',
    'Undone — added a sketch.',
    undefined,
  ]);
  pressButton('Put it back');
  expect(sketches()).toEqual([begun]);
});
