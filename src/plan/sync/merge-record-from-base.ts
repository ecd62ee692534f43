import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { mergeCommentLists } from '#plan/changes/comments.ts';
import { historyLimit } from '#plan/changes/history.ts';
import type { MeasureLogEntry } from '#plan/document/goal-types.ts';
import type { Comment, HistoryEntry, SharedText } from '#plan/document/history-types.ts';
import type { ReminderRule, Task } from '#plan/document/task-types.ts';
import { logLimit } from '#plan/goals/measure-log.ts';
import { htmlToPlainText, noteHtml } from '#plan/notes/markup.ts';
import { isPutOff, rederiveReminder } from '#plan/tasks/task-reminders.ts';
import { usualStart } from '#plan/tasks/task-series.ts';
import {
  comparableStamp,
  googleTaskCopy,
  lastChange,
  later,
  type MergeNotes,
  sinceEarlierGoogleSync,
} from './merge-records.ts';
import { mergeWritten, textFields } from './merge-texts.ts';
import { alike, type Fields, isTimeContested, mergeJsonValues, mergeKeyed } from './merge-values.ts';
import { mergeSharedTexts, textsBefore } from './shared-texts.ts';

/** Fields that combine the values of both copies, with the function that combines them. */
const joinedFields: Readonly<Record<string, (one: never, other: never, before: never) => unknown>> = {
  updatedAt: later,
  markedAt: later,
  syncedAt: later,
  fieldAt: (one: Record<string, string>, other: Record<string, string>) => mergeKeyed(one, other, later),
  // The merge contains what either side has heard of a share.
  sharedSeen: (one: Record<string, number>, other: Record<string, number>) =>
    mergeKeyed(one, other, Math.max),
  sharedTexts: (one: Record<string, SharedText[]>, other: Record<string, SharedText[]>) =>
    mergeKeyed(one, other, mergeSharedTexts),
  comments: (one: Comment[], other: Comment[], before?: Comment[]) =>
    mergeCommentLists(one, other, 0, before),
  history: (one: HistoryEntry[], other: HistoryEntry[]) => mergeCommentLists(one, other, historyLimit),
};

/**
 * Fields whose meaning depends on another one, such as the hour of a task on its day, or the time it was done on its
 * status. Half of one change and half of another would make no sense, so these fields are taken from the side that wins
 * the field they depend on.
 */
export const leadingFields: Readonly<Record<string, string>> = {
  ...{ doneAt: 'status', releasedAt: 'status', releasedReason: 'status' },
  ...{ achievedAt: 'status', graduatedAt: 'status' },
  ...{ stageId: 'status', doneFromLaneId: 'laneId' },
  ...{ scheduledStart: 'scheduledFor', movedDay: 'scheduledFor' },
  deadlineTime: 'deadline',
  priority: 'impact',
  attachedToType: 'attachedToId',
  ...{ sectionId: 'notebookId', pageOrder: 'notebookId' },
};

type Copy = Readonly<Fields>;

/**
 * Whether one copy contains later changes by others on a share. Two devices can each take in a new record from there,
 * and the one that is later to do so can still have the earlier state.
 */
const hasHeardMore = (one: Copy, other: Copy): boolean =>
  Object.entries((one.sharedSeen ?? {}) as Record<string, number>).some(
    ([share, rev]) => rev > (((other.sharedSeen ?? {}) as Record<string, number>)[share] ?? 0),
  );

/**
 * Merges two copies of a record that was `before` on both sides. `before` is undefined when each side has created or
 * restored the record itself.
 */
export function mergeRecordFromBase(
  before: Copy | undefined,
  mine: Copy,
  theirs: Copy,
  notes: MergeNotes,
): Fields {
  const isMineLater =
    before || alike(mine.sharedSeen, theirs.sharedSeen)
      ? lastChange(mine) > lastChange(theirs)
      : hasHeardMore(mine, theirs);
  const [winner, loser] = isMineLater ? [mine, theirs] : [theirs, mine];
  if (alike(winner, loser)) return theirs;
  const merged: Fields = {};
  const texts = before && textsBefore(before, mine, theirs);
  for (const field of new Set([...Object.keys(winner), ...Object.keys(loser)])) {
    const value = mergeField(field, before, winner, loser, texts);
    if (value !== undefined) merged[field] = value;
  }
  const { html } = merged;
  if (typeof html === 'string' && winner.html !== loser.html) {
    const side = [winner, loser].find((copy) => copy.html === html);
    merged.body = side ? side.body : htmlToPlainText(html);
  }
  if (loser.gtaskId !== before?.gtaskId) notes.copies.push(...googleTaskCopy(merged, loser));
  if (before && merged.dayStart) merged.dayStart = mergeDayStart(merged, before, winner, loser);
  return sinceEarlierGoogleSync(
    sinceEarlierGoogleSync(withReminder(merged, before, winner, loser), winner),
    loser,
  );
}

/** The start that one side has given a repeating task for one day. The other side may have changed the usual one. */
function mergeDayStart(
  { dayStart }: Fields,
  ...copies: readonly [before: Copy, one: Copy, other: Copy]
): unknown {
  const [old, own, other] = copies.map((copy) => usualStart(copy as unknown as Task));
  return { ...(dayStart as Task['dayStart']), usual: mergeJsonValues(old, own, other) };
}

const reminderKinds = ['remindRule', 'remindOffset'] as const;
const reminderFields = ['scheduledFor', 'scheduledStart', 'remindAt', ...reminderKinds] as const;

/** What a field says about when a task reminds. Whether every repeat gets the reminder changes nothing about that. */
const forReminder = (task: Fields, field: string): unknown =>
  field === 'remindRule' && task.remindRule
    ? { ...(task.remindRule as ReminderRule), every: undefined }
    : (task[field] ?? null);

/**
 * A merged task, with a reminder for its day if one side has changed the day and the other the reminder. One that was
 * put off on that day stays so, because somebody counts on it.
 */
function withReminder(merged: Fields, before: Copy | undefined, winner: Copy, loser: Copy): Fields {
  if (!('scheduledFor' in merged)) return merged;
  const putOff = [winner, loser]
    .filter((side) => side.scheduledFor === merged.scheduledFor && side.remindAt !== before?.remindAt)
    .filter((side) => isPutOff(side as unknown as Task))
    .map(({ remindAt }) => remindAt);
  if (merged.remindRule && putOff.length > 0) {
    return putOff.includes(merged.remindAt) ? merged : { ...merged, remindAt: putOff[0] };
  }
  const isLike = (side: Copy, fields: readonly string[]) =>
    fields.every((field) => alike(forReminder(side, field), forReminder(merged, field)));
  if (isLike(winner, reminderFields) || isLike(loser, reminderFields)) return merged;
  const [chosen, ...others] = [winner, loser].filter((side) => isLike(side, reminderKinds));
  const task = { ...merged, ...(chosen && others.length === 0 && { remindAt: chosen.remindAt ?? null }) };
  return { ...task, ...rederiveReminder(task as unknown as Task) };
}

function mergeField(
  field: string,
  before: Copy | undefined,
  winner: Copy,
  loser: Copy,
  texts: Copy | undefined,
): unknown {
  const [own, other] = [winner[field], loser[field]];
  const isText = texts !== undefined && Object.hasOwn(textFields, field);
  const from = isText ? texts : before;
  // A text without formats gets its markup when somebody writes there, which two devices can do at once.
  const isMarkup = field === 'html' && typeof own === 'string' && typeof other === 'string';
  const old = isMarkup && from ? noteHtml(from) : from?.[field];
  const join = joinedFields[field];
  if (join && own !== undefined && other !== undefined)
    return join(own as never, other as never, old as never);
  // The words of an event in Google were not written here, and two earlier versions of them make no new one.
  const isForeign = winner.sourceId !== undefined && !isLocalCalendarId(String(winner.sourceId));
  const written = from && (old ?? '');
  const text = isForeign
    ? undefined
    : mergeWritten(field, written, own, other, !from || from.isOlder === true);
  if (text !== undefined) return text;
  if (before && isTimeContested(field, before, winner, loser)) return own;
  const restored = before && restoredOnShare(field, winner, loser);
  if (restored) return restored[field];
  // A deadline that nobody has chosen has come with the day.
  const isOfDay = field === 'deadline' && changeOf(field, winner) === changeOf(field, loser);
  const leader = isOfDay ? 'scheduledFor' : leadingFields[field];
  // If only one side has changed the leading field, the later change of this one can be on the other side.
  const isFree = !leader || (before && !isContested(leader, before, winner, loser));
  const lead = isFree ? undefined : leader;
  const [changed, otherChanged] = [changeOf(field, winner, lead), changeOf(field, loser, lead)];
  const [first, second] = otherChanged > changed ? [loser, winner] : [winner, loser];
  // If the earlier record is not known, parts that only one side has may be new there or removed on the other side.
  if (!isText && (before ? lead : otherChanged !== changed)) return first[field];
  const merged = mergeJsonValues(old, first[field], second[field]);
  return field === 'measureLog' ? inTimeOrder(merged as MeasureLogEntry[]) : merged;
}

/**
 * The copy that has heard last what others have chosen on a share, if that is later than any change of the other. It
 * counts even if it is what was there before: one device may take in a choice that is taken back before the next one
 * hears of it. Texts and values with parts are merged in another way.
 */
function restoredOnShare(field: string, one: Copy, other: Copy): Copy | undefined {
  const hasParts = [one, other].some((copy) => typeof (copy[field] ?? '') === 'object');
  if (hasParts || Object.hasOwn(textFields, field)) return undefined;
  const leader = leadingFields[field] ?? field;
  return [[one, other] as const, [other, one] as const].find(
    ([heard, behind]) =>
      hasHeardMore(heard, behind) &&
      changeOf(field, heard) > changeOf(field, behind) &&
      changeOf(leader, heard) >= changeOf(leader, behind),
  )?.[0];
}

/** Whether both sides have changed a field, each to another value. */
function isContested(field: string, before: Copy, winner: Copy, loser: Copy): boolean {
  const [old, own, other] = [before[field], winner[field], loser[field]];
  return !alike(own, other) && !alike(own, old) && !alike(other, old);
}

/**
 * When a field was changed, as a text that can be compared; empty when that is not known. If the field has to follow a
 * leading one, that one's time comes first.
 */
function changeOf(field: string, { fieldAt, measureLog }: Copy, lead = ''): string {
  if (field === 'measure') return comparableStamp((measureLog as MeasureLogEntry[] | undefined)?.at(-1)?.at);
  const stamps = (fieldAt ?? {}) as Record<string, string>;
  return comparableStamp(stamps[lead]) + comparableStamp(stamps[field]);
}

const inTimeOrder = (log: readonly MeasureLogEntry[]): MeasureLogEntry[] =>
  log.toSorted((one, other) => (one.at < other.at ? -1 : one.at > other.at ? 1 : 0)).slice(-logLimit);
