import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makeNote, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, choose, press, pressKey, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openNew } from '#tasks/capture/create-sheet.ts';
import { openTaskWindow } from '#tasks/window/task-window.ts';
import { closeNote, openNote } from './open-note.ts';

registerOpeners({ openNew, openNote, openTaskWindow });

beforeEach(() => {
  setClock('2026-03-04T10:00:00.000Z');
  document.body.replaceChildren();
});
afterEach(closeNote);

const windows = () => [...document.querySelectorAll('.tw')].map((each) => each.className);
const note = ({ data }: PlanStore) => data.notes.find(({ id }) => id === 'n-plan');
const text = () => document.querySelector<HTMLElement>('.tw .rich-body');

function open(fields = {}, large = false): PlanStore {
  const store = makeStore({
    notes: [makeNote('Plan', { body: 'Go north', ...fields })],
    tasks: [makeTask('Pack', { noteId: 'n-plan' })],
    lists: [makeList('Trip')],
  });
  openNote(store, 'n-plan', undefined, { large });
  return store;
}

test('a note can only be open once: pressing it again closes it, and its other window size replaces it', () => {
  const store = open();
  expect(windows()).toEqual(['tw is-note']);
  press('Pop it open');
  expect(windows()).toEqual(['tw is-note is-sheet']);
  press('Make it small again');
  openNote(store, 'n-plan');
  expect(windows()).toEqual([]);
});

test('typed text is saved however the note is closed', async () => {
  const store = open({}, true);
  closeNote();
  for (const [word, leave] of [
    [' 1', () => press('Save')],
    [' 2', () => press('Make it small again')],
    [' 3', closeNote],
  ] as const) {
    openNote(store, 'n-plan', undefined, { large: true });
    text()?.focus();
    getSelection()?.selectAllChildren(text() as HTMLElement);
    getSelection()?.collapseToEnd();
    await userEvent.keyboard(word);
    leave();
    expect(note(store)?.body).toContain(word.trim());
    closeNote();
  }
});

test('whoever has written in a note goes on there in its other window', async () => {
  open({ html: '<p>Go north</p><p>Rest</p>' });
  text()?.focus();
  await userEvent.keyboard('{End} b');
  press('Pop it open');
  await userEvent.keyboard('y');
  press('Make it small again');
  await userEvent.keyboard('e');
  expect(text()?.textContent).toContain('Go north bye');
});

test('a note closes when one of its tasks opens, or when it becomes a task', () => {
  const store = open({ title: '', body: '\n Go north\nRest' });
  buttonsNamed('Pack')
    .find(({ role }) => role !== 'checkbox')
    ?.click();
  expect(windows()).toEqual(['tw']);
  pressKey('Escape');
  openNote(store, 'n-plan');
  press('+ Make this a task');
  expect([windows(), document.querySelector('textarea')?.value]).toEqual([[], 'Go north']);
  pressKey('Escape');
});

test('text on a note that another device deletes in the meantime gets a new note', async () => {
  const store = open();
  text()?.focus();
  await userEvent.keyboard('Bring tea. ');
  store.applying(() => store.discard(() => store.deleteNote('n-plan')));
  closeNote();
  expect(store.data.notes.map(({ body }) => body)).toEqual(['Bring tea. Go north']);
});

test('a press in a note means what it shows, also if that was changed elsewhere while one writes', async () => {
  const store = open({ imageUrl: 'data:,old' });
  // A picture that doesn't load can be removed, too.
  await expect.poll(() => document.querySelector('.tw')?.textContent).toContain('That link did not load.');
  text()?.focus();
  await userEvent.keyboard('Bring tea. ');
  store.applying(() => {
    store.updateNote('n-plan', { imageUrl: 'data:,new' });
    store.toggleTaskDone('t-pack');
  });
  buttonsNamed('Pack')
    .find(({ title }) => title === 'Mark done')
    ?.click();
  press('Remove');
  expect([note(store)?.imageUrl, store.data.tasks[0]?.status]).toEqual(['data:,new', 'done']);
});

test('a removed picture can be brought back', () => {
  const store = open({ imageUrl: 'data:,old' });
  press('Remove');
  expect(note(store)?.imageUrl).toBeUndefined();
  press('Undo');
  expect(note(store)?.imageUrl).toBe('data:,old');
});

test('all fields of a note can be changed in its window, each as one step to undo', () => {
  const store = open();
  const pad = store.addNotepad('Trips', { section: 'North' });
  store.addSection(pad.id, 'South');
  press('Pink');
  choose('Notebook', 'Trips › South');
  choose('Type', 'Idea');
  expect(note(store)).toMatchObject({
    colour: 'pink',
    type: 'idea',
    sectionId: store.notepad(pad.id)?.sections[1]?.id,
  });
  expect([store.undo(), store.undo(), store.undo()]).toEqual([
    'Changed the type',
    'Filed in Trips',
    'Changed the color',
  ]);
  expect(buttonsNamed('Pack').map(({ role }) => role)).toContain('checkbox');
  press('Delete');
  expect([windows(), note(store), toastText()]).toEqual([[], undefined, 'Deleted']);
  press('Undo');
  expect(note(store)).toBeDefined();
});

test('the large window offers the columns of a goal, but not those of a list, which don’t show notes', () => {
  const lanes = ['Ideas', 'Doing'].map((name, order) => ({ id: `ln-${order}`, name, order }));
  const store = makeStore({
    notes: [
      makeNote('Route', { attachedToType: 'list', attachedToId: 'l-trip', laneId: 'ln-1' }),
      makeNote('Diet', { attachedToType: 'goal', attachedToId: 'g-run', laneId: 'ln-1' }),
    ],
    lists: [makeList('Trip', { lanes })],
    goals: [makeGoal('Run', { lanes })],
  });
  const columnOf = (noteId: string) => {
    openNote(store, noteId, undefined, { large: true });
    return document.querySelector('[aria-label="Column"]');
  };
  expect(columnOf('n-diet')).toHaveProperty('value', 'ln-1');
  expect(columnOf('n-route')).toBeNull();
  expect(document.querySelector('.note-sheet-strip')?.textContent).toContain('written');
});

test('Escape first leaves the field and then closes the note, but closes the large window at once', async () => {
  const store = open({ body: '' }, true);
  await userEvent.keyboard('Go south{Escape}');
  expect([windows(), note(store)?.body]).toEqual([[], 'Go south']);
  open();
  button('Plan').click();
  pressKey('Escape');
  expect(windows()).toHaveLength(1);
  text()?.focus();
  pressKey('Escape');
  expect(windows()).toHaveLength(1);
  pressKey('Escape');
  expect(windows()).toHaveLength(0);
});

test('on a phone, the first press after writing reaches what is below the text', async () => {
  await page.viewport(390, 844);
  const store = open();
  text()?.focus();
  await userEvent.keyboard('Bring tea. ');
  await userEvent.click(button('Pink'));
  expect(note(store)?.colour).toBe('pink');
});
