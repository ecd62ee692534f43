import type { BoardKind, IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { keptColumn } from '#plan/boards/own-columns.ts';
import { derivedOfEach } from '#plan/document/derived.ts';
import type { Block } from '#plan/document/layout-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { tasksOnBoard } from '#plan/lists/board-tasks.ts';
import { isSecludedItem } from '#plan/lists/lists-on-pages.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import { blockBoardRef, visibleRowBlocks, visibleRows } from '#plan/pages/layout-model.ts';
import { textBlockHtml } from '#plan/pages/text-block.ts';
import {
  laneSummaries,
  type Share,
  type SharedKind,
  type SharedLook,
  type SharedViewBlock,
  type ShareMeta,
} from '#plan/sharing/share-state.ts';
import {
  historyOnShare,
  type SharedNoteData,
  type SharedTaskData,
  sharedNoteData,
  sharedPageData,
  sharedTaskData,
} from '#plan/sharing/shared-data.ts';
import { listShapeOf } from '#store/list-shape.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A task or note of the plan in the form in which it is shared. */
export type LocalRecord = { kind: 'task'; data: SharedTaskData } | { kind: 'note'; data: SharedNoteData };

export type LocalRecords = Map<string, LocalRecord>;

interface Board {
  kind: BoardKind;
  id: string;
}

/** A shared object in the plan. Undefined if it no longer exists. */
export function sharedObject(store: PlanStore, kind: SharedKind, id: string): { name: string } | undefined {
  if (kind === 'notebook') return store.notepad(id);
  if (kind === 'view') return recordById(store.data.dashboards, id);
  return store.boardInfo(kind, id);
}

/** The board whose items a block shows. */
function boardOfBlock(store: PlanStore, block: Block): Board | undefined {
  const board = block.kind === 'items' ? (blockBoardRef(block) as Board | undefined) : undefined;
  return board && store.boardInfo(board.kind, board.id) && board;
}

/** The boards whose items a view shows, without duplicates. */
export function viewLists(store: PlanStore, viewId: string): Board[] {
  const view = recordById(store.data.dashboards, viewId);
  const boards = view ? visibleRowBlocks(view).flatMap((block) => boardOfBlock(store, block) ?? []) : [];
  return [...new Map(boards.map((board) => [refOf(board), board])).values()];
}

const refOf = ({ kind, id }: Board): string => `${kind}:${id}`;

function viewBlock(store: PlanStore, block: Block): SharedViewBlock[] {
  if (block.kind === 'text') {
    const html = textBlockHtml(block.config);
    return html.trim() ? [{ kind: 'text', html }] : [];
  }
  const board = boardOfBlock(store, block);
  const info = board && store.boardInfo(board.kind, board.id);
  if (!info) return [];
  return [{ kind: 'list', board: refOf(board), name: info.name, lanes: laneSummaries(info.lanes) }];
}

function metaOfView(store: PlanStore, id: string): ShareMeta {
  const view = recordById(store.data.dashboards, id);
  const rows = view ? visibleRows(view) : [];
  const shared = rows.map(({ part, columns }) => ({
    ...(part && { part }),
    columns: columns.map(({ span, blocks }) => ({
      span: span || 1,
      blocks: blocks.flatMap((block) => viewBlock(store, block)),
    })),
  }));
  return { view: { rows: shared.filter(({ columns }) => columns.some(({ blocks }) => blocks.length > 0)) } };
}

function metaOfNotebook(store: PlanStore, id: string): ShareMeta {
  const { sections = [], glyph, hue } = store.notepad(id) ?? {};
  return {
    lanes: sections.map((section, order) => ({ id: section.id, name: section.name, order })),
    ...(glyph && { glyph }),
    ...(hue !== undefined && { hue }),
  };
}

const textOf = (value: unknown): string | undefined =>
  typeof value === 'string' && value ? value : undefined;

/** The appearance of a board, in the form in which it is shared. */
function lookOfBoard(store: PlanStore, kind: BoardKind, id: string): SharedLook {
  const { shape, group, sort, dir, pinnedFirst } = store.mainBlockView(kind, id);
  const [groupName, sortName] = [textOf(group), textOf(sort)];
  return {
    shape: kind === 'list' ? listShapeOf(store, id) : shape === 'list' ? 'list' : 'kanban',
    ...(groupName && { group: groupName }),
    ...(sortName && { sort: sortName }),
    ...(dir === 'desc' && { dir }),
    ...(pinnedFirst === false && { pinnedFirst }),
  };
}

function metaOfBoard(store: PlanStore, kind: BoardKind, id: string): ShareMeta {
  const info = store.boardInfo(kind, id);
  const lanes = laneSummaries(info?.lanes ?? []);
  const layout = store.activeLayout(layoutKeyFor(kind, id));
  const texts = (layout ? visibleRows(layout) : []).flatMap(({ part = 'body', columns }) =>
    columns.flatMap(({ blocks }) =>
      blocks
        .filter((block) => block.kind === 'text')
        .map(({ config }) => ({ part, html: textBlockHtml(config) }))
        .filter(({ html }) => html.trim()),
    ),
  );
  return {
    lanes,
    look: lookOfBoard(store, kind, id),
    ...(info?.glyph && { glyph: info.glyph }),
    ...(info?.hue !== undefined && { hue: info.hue }),
    ...(texts.length > 0 && { texts }),
  };
}

/** The shared description of an object in the plan, such as its columns. */
export function metaFor(store: PlanStore, kind: SharedKind, id: string): ShareMeta {
  if (kind === 'view') return metaOfView(store, id);
  return kind === 'notebook' ? metaOfNotebook(store, id) : metaOfBoard(store, kind, id);
}

/** Creates a function that returns the shared data of a record. It returns the same object until the record changes. */
const sharedDataOfEach = <Item extends { id: string }, Data>(dataOf: (item: Item) => Data) =>
  derivedOfEach(
    (item: Item) => item,
    () => (item: Item) => ({ id: item.id, data: dataOf(item) }),
  );

const sharedTasks = sharedDataOfEach(sharedTaskData);
const sharedNotes = sharedDataOfEach(sharedNoteData);
const sharedPages = sharedDataOfEach(sharedPageData);

const placed = new WeakMap<object, Map<string, object>>();

/**
 * Adds a position to shared data. Returns the same object for the same position, so that its fingerprint can be cached.
 */
function inPlace<Data extends object>(data: Data, place: Partial<Data>): Data {
  const known = placed.get(data) ?? new Map<string, object>();
  placed.set(data, known);
  const key = JSON.stringify(place);
  const there = known.get(key) ?? { ...data, ...place };
  known.set(key, there);
  return there as Data;
}

const toldTasks = new WeakMap<SharedTaskData, Map<string, SharedTaskData>>();

/** Removes from a task the history that others aren't told. Returns the same object for the same share. */
function withToldHistory(task: SharedTaskData, sharedAt: IsoTime, seesList: boolean): SharedTaskData {
  const { history: whole, ...others } = task;
  if (!whole) return task;
  const known = toldTasks.get(task) ?? new Map<string, SharedTaskData>();
  toldTasks.set(task, known);
  const key = `${sharedAt} ${seesList}`;
  const history = known.has(key) ? [] : historyOnShare(whole, sharedAt, seesList);
  const data = known.get(key) ?? { ...others, ...(history.length > 0 && { history }) };
  known.set(key, data);
  return data;
}

/** The lists that are themselves shared with some boards: these, and those that belong to a goal or project. */
function listsSharedWith({ lists }: PlanDocument, boards: readonly Board[]): Set<string> {
  const shared = new Set(boards.map(({ id }) => id));
  const isOf = (owner: string | null | undefined) => !!owner && shared.has(owner);
  const own = lists.filter(({ goalId, projectId }) => isOf(goalId) || isOf(projectId));
  return new Set([...shared, ...own.map(({ id }) => id)]);
}

/**
 * Adds the tasks and notes of a board. What is on a secluded list or in a secluded notebook isn't shared with a board
 * to which it belongs as well, unless that list is among the `sharedLists`.
 */
function addBoard(
  records: LocalRecords,
  store: PlanStore,
  { kind, id }: Board,
  place: { board?: string },
  { sharedAt, sharedLists }: { sharedAt: IsoTime; sharedLists: ReadonlySet<string> },
) {
  const { data } = store;
  const tasks = tasksOnBoard(data, kind, id).filter(
    (task) => !task.releasedAt && !isSecludedItem(data, { task }, sharedLists),
  );
  const notes = store
    .notesFor(kind, id)
    .filter(
      (note) =>
        !recordById(data.notepads, note.notebookId)?.secluded && !isSecludedItem(data, { note }, sharedLists),
    );
  const lanes = kind === 'goal' ? laneSummaries(recordById(data.goals, id)?.lanes ?? []) : [];
  for (const { id: taskId, data: shared } of sharedTasks(data, tasks)) {
    const task = recordById(data.tasks, taskId);
    const told = withToldHistory(shared, sharedAt, sharedLists.has(task?.listId ?? ''));
    // A column that is gone, or of another goal, would look to others like one that the task keeps on its list.
    const isInNone = kind === 'goal' && task && !recordById(lanes, task.laneId) && !keptColumn(data, task);
    records.set(taskId, {
      kind: 'task',
      data: inPlace(told, { ...place, ...(isInNone && { laneId: null }) }),
    });
  }
  addNotes(records, sharedNotes(data, notes), place);
}

function addNotes(
  records: LocalRecords,
  notes: readonly { id: string; data: SharedNoteData }[],
  place: { board?: string } = {},
): void {
  notes.forEach(({ id, data }, order) => {
    records.set(id, { kind: 'note', data: inPlace(data, { ...place, order }) });
  });
}

const hasWords = ({ title, body }: Note): boolean => title.trim() !== '' || body.trim() !== '';

/** The tasks and notes of the plan that belong to a share, by id. */
export function localRecords(
  store: PlanStore,
  { board_kind: kind = 'list', object_id: id, created_at: sharedAt }: Share,
): LocalRecords {
  const records: LocalRecords = new Map();
  if (kind === 'notebook') {
    addNotes(records, sharedPages(store.data, store.notebookPages(id).filter(hasWords)));
    return records;
  }
  const boards = kind === 'view' ? viewLists(store, id) : [{ kind, id }];
  const sharedLists = listsSharedWith(store.data, boards);
  for (const board of boards) {
    const place = kind === 'view' ? { board: refOf(board) } : {};
    addBoard(records, store, board, place, { sharedAt, sharedLists });
  }
  return records;
}
