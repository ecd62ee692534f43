import { expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import type { ViewPlacement } from '#plan/document/settings-types.ts';
import { noteBlockNoteId } from '#plan/notes/note-block.ts';
import { allLayoutBlocks, layoutColumns } from '#plan/pages/layout-model.ts';

const layout = (name: string, fields: Partial<Dashboard> = {}): Dashboard => ({
  id: `db-${name}`,
  name,
  order: 0,
  rows: [
    { id: 'dr-1', height: 0, columns: [{ id: 'dc-1', blocks: [{ id: 'bl-1', kind: 'text', config: {} }] }] },
  ],
  ...fields,
});

const idsIn = ({ id, rows }: Dashboard): string[] => [
  id,
  ...rows.map((row) => row.id),
  ...layoutColumns({ rows }).flatMap((column) => [column.id, ...column.blocks.map((block) => block.id)]),
];

test('a page shows the layout picked for it or else its default, and a board without any shows that of its kind', () => {
  const dashboards = [
    layout('shared', { target: 'list', isDefault: true }),
    layout('own', { target: 'list:l-1', isDefault: true }),
    layout('other', { target: 'list:l-1', order: 1 }),
  ];
  const store = makeStore({ dashboards });
  const shown = (target: string) => store.activeLayout(target)?.name;
  expect([shown('list:l-1'), shown('list:l-2'), shown('today')]).toEqual(['own', 'shared', undefined]);
  expect(store.layoutsOffered('list:l-1').map(({ name }) => name)).toEqual(['own', 'other', 'shared']);

  store.setActiveLayout('list:l-1', 'db-other');
  store.setActiveLayout('list:l-1', 'db-shared', 'phone');
  store.setActiveLayout('list:l-2', 'db-other');
  expect([shown('list:l-1'), shown('list:l-2')]).toEqual(['other', 'other']);

  store.deleteDashboard('db-other');
  expect([shown('list:l-1'), shown('list:l-2')]).toEqual(['own', 'shared']);
  store.undo();
  expect([shown('list:l-1'), shown('list:l-2')]).toEqual(['other', 'other']);
});

test('arranging a board without a layout of its own starts from the one of its kind, which stays as it is', () => {
  const store = makeStore({ dashboards: [layout('shared', { target: 'list', isDefault: true })] });
  const before = structuredClone(store.data.dashboards);
  const own = store.editableDefault('list:l-1');
  expect(own).toMatchObject({ name: 'Default Preset', target: 'list:l-1', isDefault: true, order: 1 });
  expect(store.editableDefault('list:l-1').id).toBe(own.id);

  store.editDashboard(own.id, ({ rows }) => rows[0]?.columns[0]?.blocks.pop());
  expect(store.data.dashboards[0]).toEqual(before[0]);
  expect(idsIn(own).filter((id) => before.flatMap(idsIn).includes(id))).toEqual([]);
  expect(store.data.settings.layouts).toEqual({ 'list:l-1': own.id });

  store.resetDefaultLayout('list:l-1');
  expect(store.activeLayout('list:l-1')?.name).toBe('shared');
});

test('the default layout of a page is made once, even within one batch, and an old one gets today’s blocks', () => {
  const view = layout('old', { target: 'week', isDefault: true });
  view.rows[0]?.columns[0]?.blocks.splice(0, 1, { id: 'bl-1', kind: 'view', config: { view: 'week' } });
  const store = makeStore({ dashboards: [view] });
  expect(allLayoutBlocks(store.editableDefault('week')).length).toBeGreaterThan(1);
  store.batch('Arranged', () => expect(store.editableDefault('today')).toBe(store.editableDefault('today')));
  expect(store.data.dashboards.map(({ target }) => target)).toEqual(['week', 'today']);
});

test('a page is as it was built again after one reset, even if two devices had each arranged it', () => {
  const arranged = { target: 'today', isDefault: true };
  const store = makeStore({ dashboards: [layout('here', arranged), layout('there', arranged)] });
  store.resetDefaultLayout('today');
  expect(store.activeLayout('today')).toBeNull();
  store.undo();
  expect(store.layouts('today')).toHaveLength(2);
});

test('a copied layout is a view of its own with a free name', () => {
  const store = makeStore({
    dashboards: [layout('Plan', { target: 'today', isDefault: true, mobile: true })],
  });
  const messages: string[] = [];
  store.onNameClash = (message) => messages.push(message);

  const copy = store.duplicateAsView({ target: 'today' }, ' plan ', 'thisWeek');
  expect(copy).toMatchObject({ name: 'plan 2', dates: 'thisWeek', order: 1 });
  expect(['target', 'isDefault', 'mobile'].filter((field) => field in copy)).toEqual([]);
  expect(allLayoutBlocks(copy).map(({ kind }) => kind)).toEqual(['text']);
  expect(idsIn(copy).filter((id) => idsIn(store.data.dashboards[0] as Dashboard).includes(id))).toEqual([]);

  store.updateDashboard(copy.id, { name: 'PLAN', width: 'wide' });
  expect(store.data.dashboards.at(-1)).toMatchObject({ name: 'plan 2', width: 'wide' });
  expect(messages).toEqual([
    'You already have a view called “plan”, so this one is “plan 2”.',
    'You already have a view called “PLAN”. Pick another name.',
  ]);
  expect(store.addDashboard(' ').name).toBe('My view');
});

test.each([
  ['a view', 'view:db-mine', { board: layout('mine') }],
  ['The week', 'week', { target: 'week' }],
])('a copy of %s shows the same lists, notebooks and date', (_, key, from) => {
  const out: ViewPlacement = { mode: 'out', ids: ['l-home'] };
  const pick: ViewPlacement = { mode: 'pick', ids: ['np-work'] };
  const settings = {
    placeLists: { [key]: out, calendar: pick },
    placeNotebooks: { [key]: pick },
    titleDate: { [key]: true },
    rowsStacked: [key.replace('view:', '')],
  };
  const store = makeStore({ dashboards: [layout('mine')], settings });
  const copy = store.duplicateAsView(from, 'Copy');
  const { placeLists, placeNotebooks, titleDate, rowsStacked } = store.data.settings;
  const place = `view:${copy.id}`;
  expect([placeLists?.[place], placeNotebooks?.[place], titleDate?.[place]]).toEqual([out, pick, true]);
  expect(rowsStacked).toContain(copy.id);
});

test('a copied view has its own copies of notes, but not of those that also lie elsewhere', () => {
  const noteBlock = (id: string, config: Block['config']): Block => ({ id, kind: 'notepad', config });
  const tabs = [{ id: 'tab', block: noteBlock('bl-in-tab', { noteId: 'n-client' }) }];
  const blocks = [
    noteBlock('bl-note', { source: 'note', noteId: 'n-client' }),
    noteBlock('bl-page', { notepadId: 'np', pageId: 'n-page' }),
    noteBlock('bl-attached', { source: 'note', noteId: 'n-plan' }),
    noteBlock('bl-notebook', { source: 'notebook', notepadId: 'np' }),
    { id: 'bl-tabs', kind: 'tabs', config: { tabs } },
  ];
  const store = makeStore({
    dashboards: [layout('mine', { rows: [{ id: 'dr-1', height: 0, columns: [{ id: 'dc-1', blocks }] }] })],
    notepads: [
      { id: 'np', name: 'Work', sections: [{ id: 'ns', name: 'Notes' }], order: 0, createdAt: '2026-01-01' },
    ],
    notes: [
      makeNote('Client', { body: 'Client A', html: '<p>Client A</p>', starred: true, pinned: true }),
      makeNote('Page', { body: 'Quick', notebookId: 'np', sectionId: 'ns' }),
      makeNote('Plan', { attachedToType: 'list', attachedToId: 'l-inbox' }),
    ],
  });
  const before = structuredClone(store.data);

  const copy = store.duplicateAsView({ board: store.data.dashboards[0] }, 'Copy');
  const [note, page, attached, notebook, , inTab] = allLayoutBlocks(copy);
  const [own = '', ...others] = [note, inTab, page, attached].map((block) => block && noteBlockNoteId(block));
  expect(others).toEqual([own, 'n-page', 'n-plan']);
  expect(inTab?.id).not.toBe('bl-in-tab');
  expect(notebook?.config).toEqual({ source: 'notebook', notepadId: 'np' });
  expect(recordById(store.data.notes, own)).toMatchObject({ html: '<p>Client A</p>', pinned: false });
  store.updateNote(own, { body: 'Client B', html: '<p>Client B</p>' });
  expect(store.data.notes.filter(({ id }) => id !== own)).toEqual(before.notes);
  expect(store.data.dashboards[0]).toEqual(before.dashboards[0]);
});

test('resetting a page deletes its old phone layout and the pick of it in one step, unless a page shows the layout', () => {
  const store = makeStore({ dashboards: [layout('Today', { target: 'today', isDefault: true })] });
  const phone = store.forkPhoneLayout('today');
  expect(store.forkPhoneLayout('today')).toBe(phone);
  expect(store.activeLayout('today')?.name).toBe('Today');
  const [block] = allLayoutBlocks(phone);
  expect(store.otherScreenTwin(phone.id, block?.id ?? '')).toMatchObject({
    screen: 'Desktop',
    block: { id: 'bl-1' },
  });

  store.resetPhoneLayout('today');
  expect([store.data.dashboards.length, store.data.settings.layoutsPhone]).toEqual([1, {}]);
  store.undo();
  expect([store.data.dashboards.length, store.data.settings.layoutsPhone]).toEqual([2, { today: phone.id }]);
  store.setActiveLayout('week', phone.id);
  store.resetPhoneLayout('today');
  expect([store.data.dashboards.length, store.data.settings.layoutsPhone]).toEqual([2, {}]);
});
