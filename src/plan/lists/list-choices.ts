import type { PlanList } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { pillarOfList } from '#plan/goals/pillars.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { listBoards } from './board-reads.ts';
import { boardOfList, isListLive, listLabel } from './owned-lists.ts';

/** One entry of a menu of lists; an empty id stands for no list. */
export interface ListChoice {
  id: string;
  label: string;
}

const kindOrder = ['goal', 'project', 'list'];

/**
 * The lists that tasks can be put on: those of goals first, then those of projects, then others, each in sidebar order.
 */
function liveLists(plan: PlanDocument): PlanList[] {
  const positions = new Map(
    listBoards(plan, { includeHidden: true }).map((board, index) => [board.id, index]),
  );
  return plan.lists
    .filter((list) => isListLive(plan, list))
    .map((list) => {
      const board = boardOfList(plan, list.id) ?? { kind: 'list', id: list.id };
      const place = positions.get(board.id) ?? positions.size;
      return { list, kind: kindOrder.indexOf(board.kind), place };
    })
    .sort(
      (a, b) =>
        a.kind - b.kind ||
        a.place - b.place ||
        (a.list.order ?? 0) - (b.list.order ?? 0) ||
        a.list.name.localeCompare(b.list.name),
    )
    .map(({ list }) => list);
}

function belongsToPillar(plan: PlanDocument, list: PlanList, pillarId: string): boolean {
  const isHiddenListOfPillar = list.isDefault && !list.goalId && !list.projectId;
  if (list.isInbox || isHiddenListOfPillar) return false;
  const own = pillarIdsOf(list);
  return own.length ? own.includes(pillarId) : pillarOfList(plan, list.id) === pillarId;
}

/** The lists offered for something of a pillar, or for something without one: the Inbox, then plain lists. */
export function listChoices(
  plan: PlanDocument,
  pillarId?: string | null,
  options: { forHabit?: boolean | undefined } = {},
): ListChoice[] {
  const lists = liveLists(plan);
  const choiceOf = (list: PlanList): ListChoice => ({ id: list.id, label: listLabel(plan, list) });
  if (pillarId) return lists.filter((list) => belongsToPillar(plan, list, pillarId)).map(choiceOf);

  const inbox = lists.find((list) => list.isInbox);
  const first = options.forHabit
    ? [{ id: '', label: 'No list' }]
    : inbox
      ? [{ id: inbox.id, label: `${inbox.name} — Default` }]
      : [];
  const free = lists.filter((list) => !list.isInbox && !list.isDefault && !pillarOfList(plan, list.id));
  return [...first, ...free.map(choiceOf)];
}
