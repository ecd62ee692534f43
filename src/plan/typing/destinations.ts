import { recordById } from '#foundation/records.ts';
import { loweredScore } from '#foundation/text-match.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { SmartKeyword } from '#plan/document/settings-types.ts';
import { isActiveGoal } from '#plan/goals/goal-categories.ts';

/** Where a typed item goes. */
export interface ItemDestination {
  kind: 'pillar' | 'goal' | 'list';
  id: string;
  /** The same as `id` if the destination is a list, else null. */
  listId: string | null;
  name: string;
}

interface Candidate {
  destination: ItemDestination;
  lowered: string;
}

// Added to the score of a pillar, so that it wins over a list that matches equally well.
const pillarBonus = 40;

function candidate(kind: ItemDestination['kind'], id: string, name: string): Candidate {
  return {
    destination: { kind, id, listId: kind === 'list' ? id : null, name },
    lowered: name.toLowerCase(),
  };
}

/** Everything that a typed item can be filed under: pillars, then goals, then lists. */
export const typedDestinations = derived((plan: PlanDocument) => {
  const candidates: Candidate[] = [
    ...plan.pillars.filter(({ system }) => !system).map(({ id, name }) => candidate('pillar', id, name)),
    ...plan.goals.filter(isActiveGoal).map(({ id, title }) => candidate('goal', id, title)),
    ...plan.lists
      .filter((list) => !list.archivedAt && (list.isInbox || !list.isDefault))
      .map(({ id, name }) => candidate('list', id, name)),
  ];
  const byName = new Map<string, ItemDestination>();
  for (const { lowered, destination } of candidates) {
    if (!byName.has(lowered)) byName.set(lowered, destination);
  }
  const mostWords = Math.max(0, ...candidates.map(({ lowered }) => lowered.split(' ').length));
  return { candidates, byName, mostWords };
});

/** The pillar, goal or list that matches a typed name best. */
export function matchDestination(plan: PlanDocument, text: string): ItemDestination | null {
  const query = text.toLowerCase();
  let best = { score: 0, destination: null as ItemDestination | null };
  for (const { lowered, destination } of typedDestinations(plan).candidates) {
    const match = loweredScore(lowered, query);
    const score = match && destination.kind === 'pillar' ? match + pillarBonus : match;
    if (score > best.score) best = { score, destination };
  }
  return best.destination;
}

/** The longest run of words from a "#" word on that is exactly the name of a destination. It has at least two words. */
export function exactDestinationRun(
  plan: PlanDocument,
  words: readonly string[],
  index: number,
): { dest: ItemDestination; text: string; words: number } | null {
  if (!/^#./u.test(words[index] ?? '')) return null;
  const { byName, mostWords } = typedDestinations(plan);
  for (let count = Math.min(words.length - index, mostWords); count >= 2; count -= 1) {
    const text = words
      .slice(index, index + count)
      .join(' ')
      .slice(1);
    const dest = byName.get(text.toLowerCase());
    if (dest) return { dest, text, words: count };
  }
  return null;
}

/** Where a keyword files a task, or nowhere when its target is gone; a project is never a target. */
export function resolveKeywordDestination(
  plan: PlanDocument,
  keyword: Pick<SmartKeyword, 'kind' | 'id'>,
): ItemDestination | null {
  if (keyword.kind === 'project') return null;
  if (keyword.kind === 'list') {
    const list = recordById(plan.lists, keyword.id);
    return list && !list.archivedAt ? { kind: 'list', id: list.id, listId: list.id, name: list.name } : null;
  }
  const goal = recordById(plan.goals, keyword.id);
  return goal ? { kind: 'goal', id: goal.id, listId: null, name: goal.title } : null;
}

/** A pattern that finds a keyword as whole words. All characters of the keyword are matched literally. */
function keywordPattern(word: string): RegExp {
  const literal = word.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&').replace(/\s+/g, '\\s+');
  return new RegExp(`(?<![\\p{L}\\p{N}])${literal}(?![\\p{L}\\p{N}])`, 'iu');
}

/** The first keyword in a title, as typed there, and where it files the task; the longer of two wins. */
export function fileByKeyword(
  plan: PlanDocument,
  title: string,
  keep: ReadonlySet<string> = new Set(),
): { word: string; dest: ItemDestination } | null {
  let best: { at: number; word: string; dest: ItemDestination } | null = null;
  for (const keyword of plan.settings.smartKeywords ?? []) {
    const word = keyword.word.trim();
    if (!word || keep.has(word.toLowerCase())) continue;
    const match = keywordPattern(word).exec(title);
    const dest = match && resolveKeywordDestination(plan, keyword);
    if (!dest) continue;
    const sooner =
      !best || match.index < best.at || (match.index === best.at && match[0].length > best.word.length);
    if (sooner) best = { at: match.index, word: match[0], dest };
  }
  return best && { word: best.word, dest: best.dest };
}
