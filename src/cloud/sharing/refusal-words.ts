import { failureMessage, outOfReach, wordFailure } from '#cloud/failure-words.ts';
import { clockText, shortDayOrYear } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import { customAssigneeRef } from '#plan/document/assignees.ts';
import { changesSince } from '#plan/sharing/merge-shared-fields.ts';
import { roleDefaults, shareRights } from '#plan/sharing/rights.ts';
import type { Share, SharedRecord, SharedTask } from '#plan/sharing/share-state.ts';
import type { SharedTaskData } from '#plan/sharing/shared-data.ts';
import type { SharesOnDevice } from './shares-on-device.ts';
import { holds, type UnsentChange } from './unsent-changes.ts';
import { hasWords } from './written-words.ts';

/** What a deletion is called if the owner's plan never had what others have written there last. */
export const unreadDeletion = 'unread';
/** What a deletion is called if the owner has only moved the record elsewhere, and still has all of its words. */
export const movedAway = 'moved';

const titleLength = 40;

const nameOf = ({ title }: SharedRecord['data']): string => `“${cutText(title, titleLength)}”`;

function assigneeName(book: SharesOnDevice, shareId: string, ref: string): string {
  if (ref === book.me) return 'you';
  const custom = book.assigneesOf(shareId).find(({ id }) => customAssigneeRef(id) === ref);
  return custom?.name ?? book.personName(ref) ?? 'somebody else';
}

/** What a task is like, by field, in words that follow "It’s now". */
function stateOf(book: SharesOnDevice, { share_id: shareId, data }: SharedTask) {
  const { status, laneId, assignee, scheduledFor, scheduledStart, deadline, impact, starred } = data;
  return {
    status: status === 'done' ? 'done' : 'not done',
    laneId: `in ${recordById(book.lanesFor(shareId), laneId)?.name ?? 'another column'}`,
    assignee: `assigned to ${assignee ? assigneeName(book, shareId, assignee) : 'nobody'}`,
    scheduledFor: scheduledFor ? `planned for ${shortDayOrYear(scheduledFor)}` : 'without a day',
    scheduledStart: scheduledStart ? `at ${clockText(scheduledStart)}` : 'without a time',
    deadline: deadline ? `due ${shortDayOrYear(deadline)}` : 'without a deadline',
    impact: `of ${impact ?? 'low'} impact`,
    starred: starred ? 'pinned' : 'not pinned',
  } satisfies { [Field in keyof SharedTaskData]?: string };
}

/** The person who has last changed a field. Undefined if that isn't known. */
function writerOf({ owner_id: owner }: Share, row: SharedRecord, field: string): string | null | undefined {
  const { member_revs: revs, member_id: member, updated_by: last } = row;
  if (!revs) return last;
  const rev = revs[field];
  if (rev === undefined) return owner;
  return rev === Math.max(...Object.values(revs)) ? member : undefined;
}

/**
 * Says what holds if somebody else has chosen something else for the same task or page at the same time. `over` has the
 * values from before. Undefined if nobody has, and empty if it was the person on another device.
 */
export function overruledText(
  book: SharesOnDevice,
  row: SharedRecord,
  chosen: object,
  over: object,
): string | undefined {
  const share = book.share(row.share_id);
  if (!share) return undefined;
  const valueIn = (data: object, field: string) => ({ [field]: Reflect.get(data, field) });
  const isChosen = (field: string) => field in chosen && !holds(over, valueIn(chosen, field));
  const isOverruled = ([field]: [string, string]) =>
    isChosen(field) && !changesSince({ ...over }, valueIn(chosen, field), { ...row.data });
  const states = { title: `called ${nameOf(row.data)}`, ...(row.kind === 'task' && stateOf(book, row)) };
  const changed = Object.entries(states).filter(isOverruled);
  const [first] = changed;
  if (!first) return undefined;
  const writer = writerOf(share, row, first[0]);
  if (writer === book.me) return '';
  const who = (writer && book.personName(writer)) || 'Somebody';
  // People know it by the name that they have given it, and may want that back.
  const known = nameOf({ ...row.data, ...(first[0] === 'title' && chosen) });
  return `${who} has changed ${known} too. It’s now ${changed.map(([, says]) => says).join(' and ')}.`;
}

/**
 * Says what holds if somebody has replaced a choice of the person without having seen it, for example the owner on a
 * device that was offline. Their entry in the history of the task then goes on from the same value as the person's, or
 * both from none.
 * `known` is the task as the person has last seen it.
 */
export function replacedText(
  book: SharesOnDevice,
  row: SharedRecord,
  known: SharedRecord,
): string | undefined {
  if (row.kind !== 'task' || known.kind !== 'task') return undefined;
  const { history = [] } = row.data;
  const seen = new Set(known.data.history?.map(({ id }) => id));
  const replaced = history.flatMap(({ id, field = '', from, by }, place) => {
    const before = history.slice(0, place).findLast((entry) => entry.field === field);
    const isUnseen = by.uid !== book.me && before?.by.uid === book.me && before?.from === from;
    return isUnseen && !seen.has(id) ? [[field, Reflect.get(known.data, field)]] : [];
  });
  return overruledText(book, row, Object.fromEntries(replaced), {});
}

/** Why the account has refused something. Without an error, the person's role has changed. */
export function reasonOf(failure: unknown): string {
  const isForbidden = failure instanceof Error && 'status' in failure && failure.status === 403;
  if (isForbidden || !failureMessage(failure)) return 'You can’t do that here any more.';
  return wordFailure(failure, [outOfReach]);
}

/** Says that something was deleted, and by whom if that is known. */
export function deletedText(book: SharesOnDevice, { data, updated_by: by, writes }: SharedRecord): string {
  // Older backends don't tell whether it was only moved elsewhere.
  const who = writes && writes[0] !== movedAway && by !== book.me && book.personName(by ?? '');
  return who ? `${who} has deleted ${nameOf(data)}.` : `${nameOf(data)} is no longer here.`;
}

/** Says why a change of a shared task or note was reverted, and what holds instead. Empty if they know. */
export function refusalText(book: SharesOnDevice, unsent: UnsentChange, failure: unknown): string {
  const { shareId, recordId, change, over } = unsent;
  if (change.data?.comments) return '';
  const row = book.st.records[shareId]?.find((record) => record.record_id === recordId);
  const canOnlyView = shareRights.every(({ id }) => book.can(shareId, id) === roleDefaults.viewer[id]);
  const reason = canOnlyView ? 'You can only view this now.' : reasonOf(failure);
  // The person gets their words back, and perhaps they were to become something new.
  const isText = hasWords(unsent);
  if (!row) return isText ? reason : 'This is no longer here.';
  if (row.deleted_at) return deletedText(book, row);
  const overruled = change.data && overruledText(book, row, change.data, over);
  return overruled ?? (isText ? reason : `${nameOf(row.data)} stays as it was. ${reason}`);
}

/** Says that the account doesn't take something that the owner has on a share. Mostly, its name or text is too long. */
export const unsharedText = (data: SharedRecord['data']): string =>
  `Others can’t see ${nameOf(data)} as it is now. It may be too long.`;
