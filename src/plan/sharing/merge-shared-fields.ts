import { mergeCommentLists } from '#plan/changes/comments.ts';
import type { Comment, HistoryEntry } from '#plan/document/history-types.ts';
import { sharedHistoryLimit } from './shared-data.ts';

type Fields = Record<string, unknown>;

interface Talk {
  comments?: Comment[];
  history?: HistoryEntry[];
}

/**
 * What becomes of something that was changed here and by somebody else, both going on from the same data. Where both
 * changed a field, the other's value stands; where nobody knows what they went on from, all of theirs does.
 */
export function mergeSharedFields<Data extends object>(
  base: object | undefined,
  mine: Data,
  incoming: Data,
): Data {
  if (!base) return incoming;
  const merged = { ...mine } as Fields;
  const [before, theirs] = [base, incoming] as [Fields, Fields];
  for (const key of Object.keys({ ...mine, ...incoming })) {
    if (JSON.stringify(theirs[key]) === JSON.stringify(before[key])) continue;
    if (theirs[key] === undefined) delete merged[key];
    else merged[key] = theirs[key];
  }
  const [one, other] = [mine, incoming] as [Talk, Talk];
  const comments = mergeCommentLists(one.comments, other.comments);
  const history = mergeCommentLists(one.history, other.history, sharedHistoryLimit);
  return {
    ...(merged as Data),
    ...(comments?.length && { comments }),
    ...(history?.length && { history }),
  };
}
