import type { ItemLink } from '#foundation/basic-types.ts';
import { sameName } from '#foundation/text.ts';
import { forgetGoogleTask } from '#plan/calendar/google-removals.ts';
import { mergeCommentLists } from '#plan/changes/comments.ts';
import type { IdMaker } from '#plan/document/ids.ts';
import { numberRecords } from '#plan/document/neighbours.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import type { Task, TaskStep } from '#plan/document/task-types.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { findTwinTasks, type TwinGroup, twinHasOtherGoogleId } from '#plan/tasks/duplicate-tasks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Prepares the tasks that a merge removes for an undo, after which the next redraw must not merge them again. So they
 * are marked as kept apart on purpose. A Google task that both had stays linked to the kept task only.
 */
function keepApart(store: PlanStore, { keep, drop }: TwinGroup): void {
  for (const task of drop.map((each) => store.edit(each))) {
    task.twinKept = true;
    if (task.gtaskId === keep.gtaskId) forgetGoogleTask(task);
  }
}

/** The items of one list, followed by those of another that it lacks; undefined when both are empty. */
function joined<T>(
  mine: readonly T[] | undefined,
  theirs: readonly T[] | undefined,
  keyOf: (item: T) => string,
): T[] | undefined {
  const own = mine ?? [];
  const keys = new Set(own.map(keyOf));
  const items = [...own, ...(theirs ?? []).filter((item) => !keys.has(keyOf(item)))];
  return items.length ? items : undefined;
}

/** The combined steps of two tasks. A step that both have appears once, and is done when it is done in either. */
function joinedSteps(mine: TaskStep[], theirs: readonly TaskStep[], makeId: IdMaker): TaskStep[] {
  const steps = mine.map((step) => ({ ...step }));
  const unmatched = [...steps];
  for (const step of theirs) {
    const match = unmatched.findIndex(({ text }) => sameName(text, step.text));
    const [own] = match < 0 ? [] : unmatched.splice(match, 1);
    if (own) own.done ||= step.done;
    else steps.push({ ...step, id: makeId('st') });
  }
  numberRecords(steps);
  return steps;
}

function takeOver(keep: Task, dropped: Task, makeId: IdMaker): void {
  const { noteId, links = [], steps } = dropped;
  const note: ItemLink[] = noteId && noteId !== keep.noteId ? [{ kind: 'note', id: noteId }] : [];
  assignChanges(keep, {
    tags: joined(keep.tags, dropped.tags, (tag) => tag),
    attachments: joined(keep.attachments, dropped.attachments, ({ id }) => id),
    links: joined(keep.links, [...links, ...note], ({ kind, id }) => `${kind}:${id}`),
    comments: mergeCommentLists(keep.comments, dropped.comments),
    ...(steps?.length && { steps: joinedSteps(keep.steps ?? [], steps, makeId) }),
  });
}

/** Makes everything that refers to a dropped task refer to the task that was kept instead. */
function repoint(store: PlanStore, keptFor: ReadonlyMap<string, string>): void {
  const { data } = store;
  const now = new Date().toISOString();
  for (const task of data.tasks) {
    const seriesId = keptFor.get(task.seriesId ?? '');
    if (seriesId) store.edit(task).seriesId = seriesId;
  }
  for (const note of data.notes) {
    const kept = note.attachedToType === 'task' && keptFor.get(note.attachedToId ?? '');
    if (kept) Object.assign(store.edit(note), { attachedToId: kept, updatedAt: now });
  }
  for (const checkIn of data.checkIns) {
    const kept = checkIn.targetType === 'task' && keptFor.get(checkIn.targetId);
    if (kept) store.edit(checkIn).targetId = kept;
  }
}

/** Tasks that are in the plan more than once. */
export const duplicateTaskOperations = {
  /** Merges duplicate tasks into one each, and returns how many were removed. */
  mergeTwinTasks(this: PlanStore): number {
    const groups = findTwinTasks(this.data);
    if (!groups.length) return 0;
    for (const group of groups) keepApart(this, group);
    this.commitQuiet();

    this.checkpoint('Merged duplicate tasks');
    const keptFor = new Map<string, string>();
    for (const group of groups) {
      const keep = this.edit(group.keep);
      for (const dropped of group.drop) {
        keptFor.set(dropped.id, keep.id);
        if (twinHasOtherGoogleId({ keep }, dropped)) this.deletedByHand.add(dropped.id);
        takeOver(keep, dropped, this.id);
      }
    }
    this.data.tasks = this.data.tasks.filter((task) => !keptFor.has(task.id));
    repoint(this, keptFor);
    trackEvent('task_twins_merged');
    return keptFor.size;
  },

  /**
   * Keeps tasks that were moved together from being merged with equal ones. Where they were before, they stood apart,
   * so none of them was written down twice. The caller wraps this in a batch with the move.
   */
  keepMovedApart(this: PlanStore, ids: readonly string[]): void {
    const moved = new Set(ids);
    const alike = findTwinTasks(this.data).flatMap(({ keep, drop }) => [keep, ...drop]);
    for (const task of alike) if (moved.has(task.id)) this.edit(task).twinKept = true;
  },
};
