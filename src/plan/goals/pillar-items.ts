import { calendarSources } from '#plan/calendar/calendar-sources.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { LinkedTests } from '#plan/links/linked-items.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { pillarsOfNote } from '#plan/rules/rule-values.ts';
import { goalsOfPillar } from './goal-queries.ts';
import { eventPillars } from './pillar-time.ts';
import { pillarOfList, pillarsOfTask } from './pillars.ts';

/**
 * Tests for what belongs to a pillar: by a pillar of its own, else through the list or goal it is on. Goals are left
 * out, because they are shown separately.
 */
export function pillarItemTests(plan: PlanDocument, pillarId: string): LinkedTests {
  const goals = new Set(goalsOfPillar(plan, pillarId).map(({ id }) => id));
  const sourcePillars = new Map(calendarSources(plan).map((source) => [source.id, source.pillarId]));
  return {
    lists: (list) => {
      const own = pillarIdsOf(list);
      return own.length > 0 ? own.includes(pillarId) : pillarOfList(plan, list.id) === pillarId;
    },
    tasks: (task) => pillarsOfTask(plan, task).includes(pillarId),
    habits: (habit) => pillarIdsOf(habit).includes(pillarId) || goals.has(habit.goalId ?? ''),
    notes: (note) => pillarsOfNote(plan, note).includes(pillarId),
    events: (event) => eventPillars(event, sourcePillars).includes(pillarId),
    goals: () => false,
  };
}
