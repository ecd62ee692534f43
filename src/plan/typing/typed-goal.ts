import type { DayKey } from '#foundation/basic-types.ts';
import { foldSpaces } from '#foundation/text.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { parseTypedLine } from './typed-line.ts';

/** What the name of a new goal says. */
export interface TypedGoal {
  title: string;
  targetDate: DayKey;
  /** The words that named the day, which the person may want to keep in the name. */
  from: string;
}

/**
 * Reads the target date of a goal from its typed name, such as "finish the attic by 30 June". Null if the name doesn't
 * end in "by" and a day.
 *
 * `keep` are words that the person wants to keep in the name.
 */
export function readTypedGoal(
  plan: PlanDocument,
  name: string,
  keep: readonly string[] = [],
): TypedGoal | null {
  const [, goal = '', ending = ''] = /^(.+) (by .+)$/i.exec(foldSpaces(name)) ?? [];
  if (!ending) return null;
  // Without its other words, so that nothing but the day is read.
  const line = parseTypedLine(plan, `it ${ending}`, undefined, { keep });
  const [{ from = '' } = {}, ...others] = line.understood;
  const { scheduledFor: targetDate, scheduledStart, repeat } = line;
  if (!targetDate || scheduledStart || repeat || others.length) return null;
  if (![ending, ending.slice('by '.length)].includes(from)) return null;
  // People can have dates stay in the name.
  return { title: goal + line.title.slice('it'.length), targetDate, from };
}
