import { isChangeMade } from '#assistant/changes/change-event.ts';
import { groupBy } from '#foundation/grouping.ts';
import { recordById } from '#foundation/records.ts';
import { sameName } from '#foundation/text.ts';
import { isMadeSince, isTaskMade, nameKey, type Offer } from '#plan/assistant/offered-tasks.ts';
import type { AssistantProposal, ZoneProposal } from '#plan/assistant/proposals.ts';
import type { ContainerProposal } from '#plan/assistant/sibling-proposals.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import { derived } from '#plan/document/derived.ts';
import { nameTaken } from '#plan/document/names.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { isEventMade } from './event-write.ts';

const madeByAssistant = ({ createdBy }: { createdBy?: string }) => createdBy === 'coach';
const habitLabels = derived(
  ({ habits }) =>
    new Set(
      habits
        .filter((habit) => madeByAssistant(habit) && isHabitTracking(habit))
        .map(({ label }) => nameKey(label)),
    ),
);
const notesByTitle = derived(({ notes }) =>
  groupBy(notes.filter(madeByAssistant), ({ title }) => nameKey(title)),
);

/**
 * Whether a zone matches a proposal. For a repeating zone, the date is ignored, because a proposal always has the next
 * possible date.
 */
function isZoneOf({ name, start, date, repeat, windows }: TimeBlock, item: ZoneProposal): boolean {
  const isWeekly = item.days !== undefined && Boolean(repeat?.length || windows?.length);
  return sameName(name, item.title) && start === item.time && (isWeekly || date === item.scheduledFor);
}

/**
 * Finds the list that was created for a name. It has a number after the name if another board already had that name.
 */
function listNamed(plan: PlanDocument, title: string): string | undefined {
  const find = (name: string) => plan.lists.find((list) => !list.archivedAt && sameName(list.name, name))?.id;
  let name = title;
  for (let n = 2; !find(name) && nameTaken(plan, 'board', name); n += 1) name = `${title} ${n}`;
  return find(name);
}

/** The id of the goal, pillar, list or notebook that a proposal has created, or that already existed with its name. */
export function createdRecordId({ data: plan }: PlanStore, item: ContainerProposal): string | undefined {
  const isNamed = (name: string) => sameName(name, item.title);
  switch (item.type) {
    case 'goal':
      return plan.goals.findLast((goal) => !goal.archivedAt && isNamed(goal.title))?.id;
    case 'pillar':
      return plan.pillars.find(({ name }) => isNamed(name))?.id;
    case 'list':
      return listNamed(plan, item.title);
    case 'notebook':
      return plan.notepads.find(({ name }) => isNamed(name))?.id;
  }
}

/** Whether the plan already contains what a proposal would add or change. */
export function proposalDone(store: PlanStore, item: AssistantProposal, offer?: Offer): boolean {
  const { data: plan } = store;
  switch (item.type) {
    case 'task':
      return isTaskMade(plan, item, offer);
    case 'habit':
      return habitLabels(plan).has(nameKey(item.title));
    case 'note':
      return (notesByTitle(plan).get(nameKey(item.title)) ?? []).some((note) => isMadeSince(note, offer));
    case 'event':
      return isEventMade(store, item);
    case 'block':
      return (plan.timeBlocks ?? []).some((zone) => isZoneOf(zone, item));
    case 'vision':
      return plan.pillarVisions.some(
        ({ pillarId, title }) => pillarId === item.pillarId && sameName(title, item.title),
      );
    case 'delete': {
      const places = { task: plan.tasks, habit: plan.habits, note: plan.notes };
      return !recordById<{ id: string }>(places[item.kind], item.targetId);
    }
    case 'change':
      return isChangeMade(store, item);
    default:
      return createdRecordId(store, item) !== undefined;
  }
}
