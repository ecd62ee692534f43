import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Note } from '#plan/document/note-types.ts';

const now = '2026-03-04T10:00:00.000Z';
const old = '2026-01-01T10:00:00.000Z';

beforeEach(() => setClock(now));

const titles = (notes: readonly Note[]) => notes.map((note) => note.title);

/** A notebook with the sections Plans (three pages) and Ideas (one page), and a loose note. */
function notebook() {
  const page = (title: string, sectionId: string, pageOrder: number, fields: Partial<Note> = {}) =>
    makeNote(title, { notebookId: 'np', sectionId, pageOrder, updatedAt: old, ...fields });
  const sections = [
    { id: 'ns-plans', name: 'Plans' },
    { id: 'ns-ideas', name: 'Ideas' },
  ];
  return makeStore({
    notepads: [{ id: 'np', name: 'Work', sections, order: 0, createdAt: old }],
    notes: [
      page('Three', 'ns-plans', 2, { attachedToType: 'list', attachedToId: 'l-inbox' }),
      page('One', 'ns-plans', 0),
      page('Two', 'ns-plans', 1),
      page('Idea', 'ns-ideas', 0),
      makeNote('Loose', { updatedAt: old }),
    ],
  });
}

test('a notebook and each new section begin with a page', () => {
  const store = makeStore();
  const pad = store.addNotepad(' ');
  expect([pad.name, pad.sections[0]?.name]).toEqual(['Notebook', 'Notes']);
  const other = store.addNotepad('Trip', { section: 'Ideas', title: 'First', body: 'Go north' });
  expect(store.notebookPages(other.id)).toMatchObject([{ title: 'First', body: 'Go north', pageOrder: 0 }]);
  store.addSection(other.id, 'Packing');
  expect(titles(store.notebookPages(other.id))).toEqual(['First', '']);
  store.moveNotepad(other.id, 0);
  expect(store.data.notepads.map((each) => each.order)).toEqual([1, 0]);
});

test('pages move within their notebook, and a section keeps at least one', () => {
  const store = notebook();
  const stamps = () => store.sectionPages('ns-plans').map((page) => page.updatedAt);
  expect(store.movePage('n-two', 'ns-plans', 0)).toBe(true);
  expect(titles(store.notebookPages('np'))).toEqual(['Two', 'One', 'Three', 'Idea']);
  expect(stamps()).toEqual([now, now, old]);

  expect(store.movePage('n-idea', 'ns-plans', 0)).toBe(false);
  store.deletePage('n-idea');
  expect(store.movePage('n-loose', 'ns-plans', 0)).toBe(false);
  expect(store.movePage('n-one', 'ns-ideas', 9)).toBe(true);
  store.deletePage('n-idea');
  expect(titles(store.notebookPages('np'))).toEqual(['Two', 'Three', 'One']);
  expect(store.undo()).toBe('Deleted the note');
  expect(titles(store.sectionPages('ns-ideas'))).toEqual(['Idea', 'One']);
});

test('notes that are filed in one step come one after the other', () => {
  const store = notebook();
  store.batch('Filed', () => {
    const note = store.addNote({ title: 'New' });
    store.fileNote('n-loose', 'np', 'ns-ideas');
    store.fileNote(note.id, 'np', 'ns-ideas');
    store.fileNote(note.id, 'np-gone');
  });
  expect(titles(store.sectionPages('ns-ideas'))).toEqual(['Idea', 'Loose', 'New']);
  store.fileNote('n-idea', null);
  expect(store.findPage('n-idea')).toBeNull();
  expect(store.data.notes.find((note) => note.id === 'n-idea')).not.toHaveProperty('pageOrder');
});

test('deleting a notebook or section keeps pages that are attached to something', () => {
  const store = notebook();
  store.deleteSection('np', 'ns-plans');
  expect(titles(store.data.notes)).toEqual(['Three', 'Idea', 'Loose']);
  expect(store.data.notes[0]).toMatchObject({ attachedToId: 'l-inbox', updatedAt: now });
  expect(store.findPage('n-three')).toBeNull();
  expect(store.data.tombs).toHaveProperty('ns-plans');
  store.deleteSection('np', 'ns-ideas');
  expect(store.data.notepads[0]?.sections).toHaveLength(1);

  expect(store.undo()).toBe('Deleted a section');
  expect(titles(store.notebookPages('np'))).toEqual(['One', 'Two', 'Three', 'Idea']);
  expect(store.data.tombs).not.toHaveProperty('ns-plans');

  store.deleteNotepad('np');
  expect(titles(store.data.notes)).toEqual(['Three', 'Loose']);
  store.undo();
  expect(titles(store.notebookPages('np'))).toEqual(['One', 'Two', 'Three', 'Idea']);
});

test('a deleted section comes back from the trash with its pages, and a page that comes back alone is shown in the first one', async () => {
  const store = notebook();
  store.addPage('np', 'ns-ideas', 'Later');
  store.deleteSection('np', 'ns-ideas');
  await Promise.resolve();
  store.renameSection('np', 'ns-plans', 'Big plans');
  const id = store.trash[0]?.id ?? '';
  expect(store.restoreFromTrash(id, 'n-idea')).toBe(true);
  expect(titles(store.sectionPages('ns-plans'))).toContain('Idea');
  expect(store.findPage('n-idea')?.section.id).toBe('ns-plans');

  expect(store.restoreFromTrash(id)).toBe(true);
  expect(store.data.notepads[0]?.sections.map(({ name }) => name)).toEqual(['Big plans', 'Ideas']);
  expect(titles(store.sectionPages('ns-ideas'))).toEqual(['Idea', 'Later']);
  expect(store.data.tombs).not.toHaveProperty('ns-ideas');

  store.deleteSection('np', 'ns-ideas');
  await Promise.resolve();
  store.deleteNotepad('np');
  await Promise.resolve();
  expect(store.restoreFromTrash(store.trash[1]?.id ?? '')).toBe(true);
  expect([store.data.notepads, titles(store.data.notes)]).toEqual([
    [],
    expect.arrayContaining(['Idea', 'Later']),
  ]);
  // The notebook was deleted without the section. When it comes back, it has the pages in its first one.
  expect(store.restoreFromTrash(store.trash[0]?.id ?? '')).toBe(true);
  expect(store.data.notepads[0]?.sections.map(({ name }) => name)).toEqual(['Big plans']);
  expect(titles(store.sectionPages('ns-plans'))).toEqual(expect.arrayContaining(['Idea', 'Later']));
});
