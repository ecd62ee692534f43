import type { BoardRef, IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { impliedLaneId, slotOfImpliedLane } from '#plan/boards/lanes.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { boardRecord } from './board-reads.ts';

/** A board that is turned into one of another kind, such as a list into a goal. */
export interface BoardChange {
  from: BoardRef;
  to: BoardRef;
  /** The list that holds its tasks afterwards. */
  listId: string;
}

const keyOf = ({ kind, id }: BoardRef): string => `${kind}:${id}`;

/** Replaces every text that is a key of `texts`, at any depth of a value. */
function replaceTexts(value: unknown, texts: ReadonlyMap<string, string>): void {
  if (typeof value !== 'object' || value === null) return;
  const container = value as Record<string, unknown>;
  for (const [key, inside] of Object.entries(container)) {
    if (typeof inside !== 'string') replaceTexts(inside, texts);
    else if (texts.has(inside)) container[key] = texts.get(inside);
  }
}

const habitFields = { goal: 'goalId', project: 'projectId', list: 'listId' } as const;

// Settings with entries for boards. Their keys are a board's id, its kind and id, or its id and the name of a strip.
const boardSettings = [
  'boardShow',
  'boardSide',
  'boardViews',
  'boardCols',
  'boardFolded',
  'listLook',
  'layouts',
  'layoutsPhone',
] as const;

/** Makes everything in a plan that refers to a board refer to the one that takes its place. */
export function moveBoardReferences(
  plan: PlanDocument,
  { from, to, listId }: BoardChange,
  now: IsoTime,
): void {
  const { settings } = plan;
  const names = new Map([
    [from.id, to.id],
    [keyOf(from), keyOf(to)],
  ]);
  const newKey = (key: string) =>
    names.get(key) ?? (key.startsWith(`${from.id}:`) ? to.id + key.slice(from.id.length) : key);

  for (const setting of boardSettings) {
    const entries = Object.entries(settings[setting] ?? {});
    if (!entries.some(([key]) => newKey(key) !== key)) continue;
    Object.assign(settings, {
      [setting]: Object.fromEntries(entries.map(([key, value]) => [newKey(key), value])),
    });
  }
  replaceTexts(settings.boardOrder, names);
  for (const { ids } of Object.values(settings.placeLists ?? {})) {
    const position = ids.indexOf(from.id);
    // A list still holds the tasks afterwards, so both ids stay.
    if (position >= 0) ids.splice(position, from.kind === 'list' ? 0 : 1, to.id);
  }
  for (const keyword of settings.smartKeywords ?? []) {
    if (keyword.kind === from.kind && keyword.id === from.id) Object.assign(keyword, to);
  }

  // Pages refer to boards, and so do the conditions of Feed Boxes and columns.
  replaceTexts(plan.dashboards, names);
  for (const board of [...plan.lists, ...plan.goals, ...plan.projects]) {
    replaceTexts(board.lanes, names);
  }
  // These refer to lists only, and dedicated zones to goals, too.
  const lists = new Map([[from.id, listId]]);
  for (const chosen of Object.values(settings.planViews ?? {})) replaceTexts(chosen.boardIds, lists);
  const zoned = to.kind === 'goal' ? names : lists;
  for (const zone of plan.timeBlocks ?? []) replaceTexts(zone.boardIds, zoned);

  const lanes = boardRecord(plan, to)?.lanes ?? [];
  for (const note of plan.notes) {
    const link = note.links?.find(({ kind, id }) => kind === from.kind && id === from.id);
    // A note cannot be linked to a project, only attached.
    if (link && to.kind !== 'project') {
      Object.assign(link, to);
      note.updatedAt = now;
    }
    if (note.attachedToType !== from.kind || note.attachedToId !== from.id) continue;
    Object.assign(note, { attachedToType: to.kind, attachedToId: to.id, updatedAt: now });
    // The id of a lane that is not stored contains the id of its board.
    const slot = note.laneId && slotOfImpliedLane(from.id, note.laneId);
    if (slot && !recordById(lanes, note.laneId)) note.laneId = impliedLaneId(to.id, slot);
  }
  for (const habit of plan.habits) {
    if (habit[habitFields[from.kind]] !== from.id) continue;
    habit[habitFields[from.kind]] = null;
    habit[habitFields[to.kind]] = to.id;
  }
  for (const checkIn of plan.checkIns) {
    if (checkIn.targetType !== from.kind || checkIn.targetId !== from.id || to.kind === 'list') continue;
    Object.assign(checkIn, { targetType: to.kind, targetId: to.id });
  }
  for (const shortcut of plan.shortcuts) {
    if (shortcut.targetId === from.id) Object.assign(shortcut, { targetType: to.kind, targetId: to.id });
  }
  for (const event of plan.events) {
    if (event.boardId === from.id) Object.assign(event, { boardId: to.id, syncedAt: now });
  }
  for (const series of plan.localSeries) if (series.boardId === from.id) series.boardId = to.id;
}
