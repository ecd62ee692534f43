import { buildConfig } from '#foundation/build-settings.ts';
import { todayKey } from '#foundation/dates.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import { androidTaskId, googleTaskId, onboardingTasks, sampleHabit } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { ensureInbox } from '#plan/lists/inbox.ts';

/** Whether nothing was ever added to a plan. */
export function isUntouched({ goals, tasks, habits, notes, projects }: PlanDocument): boolean {
  return [goals, tasks, habits, notes, projects].every((records) => !records.length);
}

/** Whether a sample task can be done here. Nobody is asked to connect or install what isn't available. */
function isPossible({ id }: { id: string }): boolean {
  if (id === googleTaskId) return buildConfig.googleClientId !== '';
  return id !== androidTaskId || hasServerPart('apk');
}

/** Gives a new plan a few tasks and a habit to try things out with. */
export function addSamples(plan: PlanDocument): void {
  if (!isUntouched(plan)) return;
  const inbox = ensureInbox(plan);
  const today = todayKey();
  onboardingTasks.filter(isPossible).forEach(({ starred, ...sample }, order) => {
    plan.tasks.push({
      ...sample,
      kind: 'action',
      listId: inbox.id,
      decision: null,
      waiting: null,
      goalId: null,
      pillarId: null,
      estimateMin: 30,
      scheduledFor: today,
      scheduledStart: null,
      status: 'open',
      context: 'anytime',
      shortlisted: false,
      ...(starred && { starred }),
      doneAt: null,
      releasedAt: null,
      releasedReason: null,
      createdAt: new Date().toISOString(),
      order,
    });
  });
  plan.habits.push({
    ...sampleHabit,
    pillarId: null,
    goalId: null,
    projectId: null,
    timesPerWeek: 7,
    recurrence: { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] },
    status: 'tracking',
    graduatedAt: null,
    createdAt: today,
    order: 0,
  });
}
