import { calendarName, calendarSources, sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { AssistantRef } from '#plan/document/settings-types.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { linkTargetName } from '#plan/links/linked-objects.ts';
import { linkKindLabels } from '#plan/links/object-links.ts';

/** Something that the Assistant can be pointed at. */
export interface RefCandidate extends AssistantRef {
  readonly name: string;
}

type RefKind = AssistantRef['kind'];
type Named = Pick<RefCandidate, 'id' | 'name'>;

const recordsOf: Readonly<Record<RefKind, (plan: PlanDocument) => readonly Named[]>> = {
  notebook: (plan) => plan.notepads,
  list: (plan) => plan.lists,
  pillar: (plan) => userPillars(plan).filter(({ name }) => name.trim()),
  goal: (plan) =>
    plan.goals.filter(({ status }) => status !== 'released').map(({ id, title }) => ({ id, name: title })),
  calendar: (plan) =>
    calendarSources(plan)
      .filter(({ enabled }) => enabled)
      .map((source) => ({ id: source.id, name: calendarName(source) })),
};

/** Everything of a kind that the Assistant can be pointed at. */
export function refCandidates(plan: PlanDocument, kind: RefKind): RefCandidate[] {
  return recordsOf[kind](plan).map(({ id, name }) => ({ kind, id, name }));
}

/** The name of something that the Assistant is pointed at. If it no longer exists, this is just its kind. */
export function refDisplayName(plan: PlanDocument, ref: AssistantRef): string {
  const source = ref.kind === 'calendar' ? sourceById(plan, ref.id) : undefined;
  const name = source ? calendarName(source) : linkTargetName(plan, ref);
  return name || `A ${linkKindLabels[ref.kind].toLowerCase()}`;
}
