import type { Comment } from '#plan/document/history-types.ts';
import type { SharedRecord, WrittenWords } from '#plan/sharing/share-state.ts';
import { deletedText, movedAway, unreadDeletion } from './refusal-words.ts';
import type { SharesOnDevice } from './shares-on-device.ts';
import type { UnsentChange } from './unsent-changes.ts';
import type { LostWords, PlacedWords } from './written-words.ts';

/** Whoever deletes something so soon after somebody else has written in it has hardly read that. */
const hardlyReadMs = 2 * 60_000;
/** How long a deletion that was made without a network can take to arrive. */
const keptMs = 24 * 60 * 60_000;

const wordFields = ['title', 'note', 'body', 'comments'];

/** What the person has written in a change, by field. Each comment counts as a field. */
function textsIn({ change, over }: Pick<UnsentChange, 'change' | 'over'>): Record<string, string> {
  const { title, note, body, comments = [] } = change.data ?? {};
  const before = (over.comments ?? []) as readonly Comment[];
  const isNew = ({ id, text }: Comment) => !before.some((known) => known.id === id && known.text === text);
  return Object.fromEntries([
    ...Object.entries({ title, note, body }).filter(([, text]) => typeof text === 'string'),
    ...(comments as readonly Comment[]).filter(isNew).map(({ id, text }) => [id, text]),
  ]);
}

function rowOf({ st }: SharesOnDevice, { shareId, recordId }: Pick<WrittenWords, 'shareId' | 'recordId'>) {
  return st.records[shareId]?.find((record: SharedRecord) => record.record_id === recordId);
}

/** Remembers what the person has written on a share. If it was refused, they have it back already. */
export function noteWritten(book: SharesOnDevice, unsent: UnsentChange, isWritten: boolean): void {
  const { shareId, recordId, change, added, over } = unsent;
  const texts = textsIn({ change: { data: { ...added?.data, ...change.data } }, over });
  if (Object.keys(texts).length === 0) return;
  const { written = [] } = book.st;
  const isSame = (one: WrittenWords) => one.shareId === shareId && one.recordId === recordId;
  const isRecent = ({ at }: WrittenWords) => Date.now() - Date.parse(at) < keptMs;
  const others = Object.entries(written.find(isSame)?.texts ?? {}).filter(([field]) => !(field in texts));
  const at = rowOf(book, unsent)?.updated_at ?? new Date().toISOString();
  book.st.written = [
    ...written.filter((one) => !isSame(one) && isRecent(one)),
    { shareId, recordId, at, texts: { ...Object.fromEntries(others), ...(isWritten && texts) } },
  ];
}

/**
 * Returns what the person has written in things that somebody else has deleted without having read it, each text only
 * once, and as it was in the end.
 */
export function takeLostWords(book: SharesOnDevice): LostWords[] {
  const { written = [] } = book.st;
  const lost: LostWords[] = [];
  const isStillThere = (one: WrittenWords) => {
    const row = rowOf(book, one);
    const isListGone = book.share(one.shareId)?.meta?.gone;
    const deletedAt = isListGone ? new Date().toISOString() : row?.deleted_at;
    if (!deletedAt) return true;
    const [how] = row?.writes ?? [];
    const revs = row?.member_revs ?? {};
    // Nobody deletes a new task before they have it. Only words that were changed since can be unread.
    const hasFirstWords = wordFields.every((field) => (revs[field] ?? 1) === 1);
    const isAsAdded = !isListGone && Object.values(revs).includes(1) && hasFirstWords;
    const isRecent = Date.parse(deletedAt) - Date.parse(one.at) < hardlyReadMs;
    const latest = Object.entries(one.texts).map(([field, text]) => [
      field,
      (row && Reflect.get(row.data, field)) || text,
    ]);
    // If somebody has gone on writing there, be it the person on another device, the unread words are theirs.
    const isLast = latest.some(([field, text]) => text === one.texts[field]);
    const isUnread = (isRecent && how !== movedAway) || (isLast && how === unreadDeletion);
    if (latest.length > 0 && isUnread && !isAsAdded && (isListGone || row?.updated_by !== book.me)) {
      const { shareId, recordId } = one;
      const reason = row?.deleted_at ? deletedText(book, row) : '';
      lost.push({ shareId, recordId, texts: Object.fromEntries(latest), reason });
    }
    return false;
  };
  book.st.written = written.filter(isStillThere);
  return lost;
}

/** Whether texts are where the person has written them, such as after somebody has restored what they were in. */
export function isInPlace(book: SharesOnDevice, { texts, ...place }: PlacedWords): boolean {
  const row = rowOf(book, place);
  if (!row || row.deleted_at || book.share(place.shareId)?.meta?.gone) return false;
  const there = textsIn({ change: { data: { ...row.data } }, over: {} });
  return Object.entries(texts).every(([field, text]) => (there[field] ?? '') === text);
}
