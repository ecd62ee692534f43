import type { ItemLink } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { calendarName } from '#plan/calendar/calendar-sources.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { canLinkKinds, type LinkTarget, linkKindOrder } from './object-links.ts';
import {
  linkIdsOf,
  listLinksOf,
  listsOfCalendar,
  listsServingGoal,
  notebooksOfList,
  pillarIdsOf,
  pillarsOfCalendar,
  uniqueIds,
} from './record-links.ts';

type Linked = Readonly<Record<LinkTarget['kind'], readonly (string | null | undefined)[]>>;

const none: Linked = { pillar: [], goal: [], list: [], notebook: [], calendar: [] };

const liveLists = (plan: PlanDocument): PlanList[] => plan.lists.filter((list) => !list.archivedAt);
const sourcesOf = (plan: PlanDocument): readonly CalendarSource[] => plan.calendar.sources;

/** The ids of the records that pass a test. */
function idsWhere<Item extends { id: string }>(
  records: readonly Item[] | undefined,
  test: (record: Item) => unknown,
) {
  return (records ?? []).filter(test).map(({ id }) => id);
}

/** The links of one kind that a record stores. */
const linksOf = (record: { links?: ItemLink[] } | undefined, kind: ItemLink['kind']) =>
  record ? linkIdsOf(record, kind) : [];

const linkedTo: Readonly<Record<LinkTarget['kind'], (plan: PlanDocument, id: string) => Linked>> = {
  list(plan, id) {
    const { pillars, goals, calendars, notebooks } = listLinksOf(plan, id);
    return { ...none, pillar: pillars, goal: goals, notebook: notebooks, calendar: calendars };
  },
  calendar(plan, id) {
    const source = recordById(plan.calendar?.sources, id);
    if (!source) return none;
    const lists = listsOfCalendar(source).filter((listId) => {
      const list = recordById(plan.lists, listId);
      return list && !list.archivedAt;
    });
    return {
      ...none,
      pillar: pillarsOfCalendar(source),
      goal: linksOf(source, 'goal'),
      list: lists,
      notebook: linksOf(source, 'notebook'),
    };
  },
  notebook(plan, id) {
    const notebook = recordById(plan.notepads, id);
    if (!notebook) return none;
    return {
      ...none,
      pillar: pillarIdsOf(notebook),
      goal: linksOf(notebook, 'goal'),
      list: idsWhere(liveLists(plan), (list) => notebooksOfList(list).includes(id)),
      calendar: idsWhere(sourcesOf(plan), (source) => linksOf(source, 'notebook').includes(id)),
    };
  },
  goal(plan, id) {
    const goal = recordById(plan.goals, id);
    if (!goal) return none;
    return {
      ...none,
      pillar: [goal.pillarId],
      list: listsServingGoal(plan, id).map((list) => list.id),
      notebook: idsWhere(plan.notepads, (notebook) => linksOf(notebook, 'goal').includes(id)),
      calendar: idsWhere(sourcesOf(plan), (source) => linksOf(source, 'goal').includes(id)),
    };
  },
  pillar: (plan, id) => ({
    ...none,
    goal: idsWhere(plan.goals, (goal) => goal.pillarId === id && !goal.archivedAt),
    list: idsWhere(liveLists(plan), (list) => pillarIdsOf(list).includes(id)),
    notebook: idsWhere(plan.notepads, (notebook) => pillarIdsOf(notebook).includes(id)),
    calendar: idsWhere(sourcesOf(plan), (source) => pillarsOfCalendar(source).includes(id)),
  }),
};

/** Everything that is linked to a record, no matter which of the two stores the link. */
export function objectLinksOf(plan: PlanDocument, { kind, id }: LinkTarget): LinkTarget[] {
  const linked = linkedTo[kind](plan, id);
  return linkKindOrder.flatMap((other) =>
    uniqueIds(linked[other]).map((linkedId) => ({ kind: other, id: linkedId })),
  );
}

/** The name of something that can be linked, or undefined if it no longer exists. */
export function linkTargetName(plan: PlanDocument, { kind, id }: LinkTarget): string | undefined {
  switch (kind) {
    case 'pillar':
      return pillarById(plan, id)?.name;
    case 'goal':
      return recordById(plan.goals, id)?.title;
    case 'list':
      return recordById(plan.lists, id)?.name;
    case 'notebook':
      return recordById(plan.notepads, id)?.name;
    case 'calendar': {
      const source = recordById(plan.calendar?.sources, id);
      return source && calendarName(source);
    }
  }
}

/** Everything that could still be linked to a record. */
export function linkCandidates(plan: PlanDocument, target: LinkTarget): LinkTarget[] {
  const all: Linked = {
    pillar: idsWhere(plan.pillars, ({ system }) => !system),
    goal: idsWhere(plan.goals, ({ archivedAt, status }) => !archivedAt && status !== 'released'),
    list: idsWhere(liveLists(plan), ({ isInbox, isDefault }) => !isInbox && !isDefault),
    notebook: idsWhere(plan.notepads, () => true),
    calendar: idsWhere(sourcesOf(plan), ({ enabled }) => enabled),
  };
  const linked = objectLinksOf(plan, target);
  return linkKindOrder
    .filter((kind) => canLinkKinds(target, { kind }))
    .flatMap((kind) =>
      uniqueIds(all[kind])
        .filter((id) => !linked.some((other) => other.kind === kind && other.id === id))
        .map((id) => ({ kind, id })),
    );
}
