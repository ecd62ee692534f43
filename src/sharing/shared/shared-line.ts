import type { NewSharedTask } from '#cloud/sharing/record-operations.ts';
import { noPlan } from '#plan/document/empty-plan.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { readLineOf } from '#tasks/capture/typed-task.ts';

/** How the typed name of a new shared task was understood. */
interface SharedLine {
  title: string;
  said: {
    details: Pick<NewSharedTask, 'scheduledFor' | 'scheduledStart' | 'impact'>;
    /** What somebody might expect of such a name, but won't get. Empty if there is nothing. */
    limits: string;
  };
}

/**
 * Interprets the name of a new task for somebody else's plan like any other line. It is without the words for what could
 * be set, unless they also ask for more, such as a repetition: the owner then needs all of them.
 */
export function readSharedLine(
  { data: { settings } }: PlanStore,
  text: string,
  typedAt: number,
  noDates: boolean,
): SharedLine {
  // The person's own lists, goals and keywords mean nothing there.
  const line = readLineOf({ data: { ...noPlan, settings } }, text, typedAt, { noDates });
  const { title, scheduledFor, scheduledStart, impact, estimateMin, shortlisted, repeat, remind } = line;
  const asksForMore = estimateMin || shortlisted || repeat || remind;
  const limits = [
    (scheduledFor || remind) && 'It won’t remind you.',
    repeat && 'Only the owner can make it repeat.',
  ];
  return {
    title: asksForMore ? text.trim() : title,
    said: {
      details: {
        ...(scheduledFor && { scheduledFor }),
        ...(scheduledStart && { scheduledStart }),
        ...(impact && { impact }),
      },
      limits: limits.filter(Boolean).join(' '),
    },
  };
}
