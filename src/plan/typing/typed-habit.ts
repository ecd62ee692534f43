import { everyWeekday, todayKey } from '#foundation/dates.ts';
import { withoutTail } from '#foundation/text.ts';
import type { HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { parseRepeatRule } from '#plan/tasks/repeat-words.ts';
import { weekdayWords } from './phrase-words.ts';
import { readTimesPerPeriod, type TypedRepeat } from './phrases.ts';
import { readPhrases } from './read-phrases.ts';
import { readSmartAddPrefs } from './typed-line.ts';

/** What the typed name of a habit says of when it is due. */
export interface TypedHabit {
  /** The name without the words that were understood. */
  title: string;
  rule: HabitRecurrence;
  /** The words that say how often. */
  from: string;
}

/** The rule of a habit that comes as often as a repeating task; none if a habit can't keep to it. */
function habitRuleOf({ unit, n, days, fixed, until, count }: TypedRepeat): HabitRecurrence | null {
  if (fixed || until || count || unit === 'year') return null;
  if (days) return n === 1 ? { kind: 'fixed', days } : null;
  if (unit === 'month') return n === 1 ? { kind: 'quota', times: 1, per: 'month' } : null;
  if (n === 1) {
    return unit === 'day'
      ? { kind: 'fixed', days: [...everyWeekday] }
      : { kind: 'quota', times: 1, per: 'week' };
  }
  return { kind: 'after', everyDays: unit === 'day' ? n : 7 * n };
}

/** How often a habit is due whose name begins with that, such as "weekly review". The name stays whole. */
function readNameStart(words: readonly string[], kept: ReadonlySet<string>): TypedHabit | null {
  for (let n = Math.min(words.length - 1, 6); n > 0; n -= 1) {
    const from = words.slice(0, n).join(' ');
    // "Sun" and "mon" begin other names, too.
    const isClear = from.length > 4 && !kept.has(from.toLowerCase());
    const repeat = isClear ? parseRepeatRule(from) : null;
    const rule = repeat ? habitRuleOf(repeat) : isClear && readTimesPerPeriod(from.toLowerCase());
    if (rule) return { title: words.join(' '), rule, from };
  }
  return null;
}

/**
 * Reads how often a habit is due from its typed name, such as "yoga every tue and thu" or "run 3 times a week". Days
 * and times stay in the name. Null if it doesn't say how often, or says more than a habit can keep to.
 *
 * `keep` are words that the person wants to keep in the name.
 */
export function readTypedHabit(
  plan: PlanDocument,
  name: string,
  keep: readonly string[] = [],
): TypedHabit | null {
  if (!readSmartAddPrefs(plan).dates) return null;
  const words = name.trim().split(/\s+/);
  const today = todayKey();
  const kept = new Set(keep.map((text) => text.toLowerCase()));
  const reading = readPhrases(words, {
    plan,
    today,
    repeatsFrom: today,
    nowMin: null,
    kind: 'habit',
    kept,
  });
  if (!reading) return null;
  const rule = reading.timesPerPeriod ?? (reading.repeat && habitRuleOf(reading.repeat));
  const line = words.join(' ');
  if (!rule) return reading.repeat ? null : readNameStart(words, kept);
  const from = reading.often;
  // "Every morning" says more than "every day", and "meatless monday" is a name.
  if (reading.part || weekdayWords.has(from.toLowerCase())) return { title: line, rule, from };
  const at = line.lastIndexOf(from);
  const title = [line.slice(0, at), line.slice(at + from.length)].map((part) => part.trim()).join(' ');
  return { title: withoutTail(title, ' ,;:–-'), rule, from };
}
