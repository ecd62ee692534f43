import type { PlanDocument } from '#plan/document/plan-document.ts';
import { type AssistantArea, anyPillarPrivate, assistantMay, isPrivateItem } from './assistant-access.ts';
import type { RawProposal } from './proposals.ts';

/** The part of the plan to which each kind of proposal adds something. */
const areasOfAdditions: ReadonlyMap<unknown, AssistantArea> = new Map([
  ['task', 'tasks'],
  ['list', 'tasks'],
  ['habit', 'habits'],
  ['event', 'events'],
  ['block', 'events'],
  ['note', 'notes'],
  ['notebook', 'notes'],
  ['goal', 'goals'],
  ['project', 'goals'],
  ['pillar', 'pillars'],
  ['vision', 'pillars'],
]);

const areasOfDeletions: ReadonlyMap<unknown, AssistantArea> = new Map([
  ['task', 'tasks'],
  ['habit', 'habits'],
  ['note', 'notes'],
]);

const areasOfChanges: ReadonlyMap<unknown, AssistantArea> = new Map([
  ['pillar', 'pillars'],
  ['goal', 'goals'],
  ['vision', 'pillars'],
  ['task', 'tasks'],
  ['habit', 'habits'],
  ['project', 'goals'],
  ['event', 'events'],
  ['block', 'events'],
]);

// Ids are trimmed here because they are trimmed later, when they are used. Otherwise, spaces could hide a private
// record.
const idIn = (value: unknown) => (typeof value === 'string' ? value.trim() : undefined);

/** Whether a proposal would put something where the person has told the Assistant to keep out. */
function touchesPrivate({ settings: { coach } }: PlanDocument, raw: RawProposal): boolean {
  const named = Array.isArray(raw.pillarIds) ? raw.pillarIds : [];
  const pillarIds = [raw.pillarId, ...named].map(idIn).filter((id) => id !== undefined);
  return (
    anyPillarPrivate(coach, pillarIds) ||
    isPrivateItem(coach, 'calendar', idIn(raw.calendarId)) ||
    isPrivateItem(coach, 'notebook', idIn(raw.notebookId))
  );
}

/** Whether the person allows the Assistant to offer this at all. */
export function proposalAllowed(plan: PlanDocument, raw: RawProposal): boolean {
  const { coach } = plan.settings;
  const may = (area: AssistantArea | undefined, need: 'create' | 'delete') =>
    area !== undefined && assistantMay(coach, area, need);
  if (raw.type === 'delete') return may(areasOfDeletions.get(raw.kind), 'delete');
  if (raw.type === 'change') return may(areasOfChanges.get(raw.kind), 'create');
  return may(areasOfAdditions.get(raw.type), 'create') && !touchesPrivate(plan, raw);
}
