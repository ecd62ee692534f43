import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('every change of a note stamps it, and its notebook with it', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const now = new Date().toISOString();
  const store = makeStore({ notes: [makeNote('Plan'), makeNote('Loose')] });
  const pad = store.addNotepad('Work');
  store.fileNote('n-plan', pad.id);
  setClock('2026-03-04T11:00:00.000Z');
  const later = new Date().toISOString();

  const note = (id: string) => store.data.notes.find((each) => each.id === id);
  store.updateNote('n-plan', { body: 'Go', colour: undefined });
  expect([note('n-plan')?.updatedAt, store.notepad(pad.id)?.updatedAt]).toEqual([later, later]);
  expect(note('n-plan')).not.toHaveProperty('colour');
  expect(store.notebookPages(pad.id)[0]?.updatedAt).toBe(now);

  store.setNoteLane('n-loose', 'ln-1');
  expect(note('n-loose')).toMatchObject({ laneId: 'ln-1', updatedAt: later });
});

test('the pin and the star of a note are always the same', () => {
  const store = makeStore();
  const pins = ({ pinned, starred }: { pinned?: boolean; starred?: boolean }) => [pinned, starred];
  expect(pins(store.addNote({ starred: true }))).toEqual([true, true]);
  expect(pins(store.addNote({ pinned: true }))).toEqual([true, true]);
  const note = store.addNote({ starred: false, title: undefined });
  expect(note).toMatchObject({ title: '', pinned: false });
  expect(note).not.toHaveProperty('starred');
  const toggled = () => {
    store.togglePinNote(note.id);
    return store.data.notes.filter(({ id }) => id === note.id).flatMap(pins);
  };
  expect([toggled(), toggled()]).toEqual([
    [true, true],
    [false, undefined],
  ]);
});
