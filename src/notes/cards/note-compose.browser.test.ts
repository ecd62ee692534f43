import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { surroundings } from '#foundation/signals.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { drawLine } from '#kit/pointer.ts';
import { button, field, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderNoteCompose } from './note-compose.ts';

afterEach(() => document.body.replaceChildren());

function open(store: PlanStore, notebookId?: string): void {
  const line = followedDiv('', () => [renderNoteCompose(store, { notebookId })]);
  document.body.replaceChildren(line, document.createElement('button'));
}
const written = ({ data }: PlanStore) => data.notes.map(({ title, body }) => `${title}|${body}`);

test('notes can be added one after the other, and unfinished text is kept when the field is left', async () => {
  const store = makeStore();
  open(store);
  field('Take a note').focus();
  await userEvent.keyboard('  {Enter}Milk{Enter}Bread{Shift>}{Enter}{/Shift}Rye{Control>}{Enter}{/Control}');
  expect(written(store)).toEqual(['Bread|Rye', 'Milk|']);
  expect(document.activeElement).toBe(field('Take a note'));

  // Text that Escape has cleared can be restored, including the longer text below the title.
  await userEvent.keyboard('Trip{Shift>}{Enter}{/Shift}By train');
  field('Take a note').focus();
  await userEvent.keyboard('{Escape}');
  expect(field('Take a note').value).toBe('');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect([field('Take a note').value, field('More').value]).toEqual(['Trip', 'By train']);
  expect(document.activeElement).toBe(field('Take a note'));

  await userEvent.keyboard('{Escape}Gone{Escape}Kept');
  document.querySelector<HTMLElement>('body > button')?.focus();
  await vi.waitFor(() => expect(written(store)[0]).toBe('Kept|'));
  expect(store.data.notes).toHaveLength(3);

  // Another page has come in its place.
  field('Take a note').focus();
  await userEvent.keyboard('Left');
  document.body.replaceChildren();
  await vi.waitFor(() => expect(written(store)[0]).toBe('Left|'));
});

test('a note without a title is named after its first line, and belongs to the notebook in which it is written', async () => {
  const store = makeStore();
  const { id } = store.addNotepad('Trips');
  open(store, id);
  press('Write more');
  await userEvent.keyboard('North{Enter}By train');
  const long = 'word '.repeat(30).trim();
  button('Add').click();
  press('Write more');
  await userEvent.keyboard(long);
  press('Add');
  const [last, first] = store.data.notes;
  expect([first?.title, first?.body, first?.notebookId]).toEqual(['North', 'By train', id]);
  expect([last?.title.length, last?.body]).toEqual([80, long]);
});

test('a note stays in the space in which it is written, or the person is told that it is outside', async () => {
  const store = makeStore();
  setCurrentSpace(store.data, store.addSpace('University')?.id);
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  open(store);
  field('Take a note').focus();
  await userEvent.keyboard('Room B12{Enter}');
  const said = 'Note added outside this space';
  expect([toastText(), store.data.notes[0]?.notebookId]).toEqual([said, undefined]);
  removeToasts();
  open(store);
  press('New note with a sketch');
  const stage = await vi.waitUntil(() => document.querySelector('.sk-live'));
  drawLine(stage, 'pen', [
    [200, 200],
    [250, 220],
  ]);
  press('Save');
  expect(toastText()).toBe(said);

  const { id } = store.addNotepad('Lectures');
  field('Take a note').focus();
  await userEvent.keyboard('Bring ID{Enter}');
  expect(store.data.notes[0]).toMatchObject({ title: 'Bring ID', notebookId: id });
});

test('if a press elsewhere redraws the field, the unfinished text is added once, and only after the press', async () => {
  const store = makeStore();
  open(store);
  const other = document.querySelector<HTMLElement>('body > button') as HTMLElement;
  other.addEventListener('click', () => surroundings.note());
  press('Write more');
  await userEvent.keyboard('Milk');
  other.focus();
  other.click();
  await vi.waitFor(() => expect(field('Take a note').value + field('More').value).toBe(''));
  expect(written(store)).toEqual(['Milk|']);

  press('Write more');
  other.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  other.focus();
  await new Promise((done) => setTimeout(done, 20));
  expect(field('More').hidden).toBe(false);
  other.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  await vi.waitFor(() => expect(field('More').hidden).toBe(true));
});

test('several pasted lines stay separate lines, and their columns apart', () => {
  const store = makeStore();
  open(store);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'Apple pie\n4 apples\n200 g\tflour');
  field('Take a note').focus();
  // The clipboard itself is shared with tests that run at the same time.
  field('Take a note').dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  press('Add');
  // Markup would collapse a tab.
  expect(written(store)).toEqual(['Apple pie|4 apples\n200 g\u00a0\u00a0\u00a0 flour']);
});
