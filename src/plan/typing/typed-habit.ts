import { everyWeekday, todayKey } from '#foundation/dates.ts';
import { withoutTail } from '#foundation/text.ts';
import type { HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { danglingEnd, weekdayWords } from './phrase-words.ts';
import type { TypedRepeat } from './phrases.ts';
import { mostWords, type PhraseContext, readPhrases } from './read-phrases.ts';
import { readSmartAddPrefs } from './typed-line.ts';

/** What the typed name of a habit says of when it is due. */
export interface TypedHabit {
  /** The name without the words that were understood. */
  title: string;
  rule: HabitRecurrence;
  /** The words that say how often. */
  from: string;
}

const daysOfUnit = { day: 1, week: 7, month: 30, year: 365 } as const;

/** The rule of a habit that comes about as often as a repeating task. */
function habitRuleOf({ unit, n, days }: TypedRepeat): HabitRecurrence {
  if (n > 1 || unit === 'year') return { kind: 'after', everyDays: n * daysOfUnit[unit] };
  if (unit === 'day') return { kind: 'fixed', days: [...everyWeekday] };
  return days ? { kind: 'fixed', days } : { kind: 'quota', times: 1, per: unit };
}

/** Whether a repeat says more than the rule of a habit can: "every other sunday", "every day until friday". */
function saysMoreThanHabit({ n, days, fixed, until, count }: TypedRepeat): boolean {
  return Boolean((n > 1 && days) || fixed || until || count);
}

/** How often a habit is due whose name has no exception. */
function readHowOften(plan: PlanDocument, line: string, kept: ReadonlySet<string>): TypedHabit | null {
  const words = line.split(' ');
  const today = todayKey();
  const context: PhraseContext = { plan, today, repeatsFrom: today, nowMin: null, kind: 'habit', kept };
  const read = (typed: readonly string[]): TypedHabit | null => {
    const reading = readPhrases(typed, context);
    const rule = reading?.timesPerPeriod ?? (reading?.repeat && habitRuleOf(reading.repeat));
    if (!reading || !rule) return null;
    const { often: from, repeat, part } = reading;
    // "Every morning" says more than "every day", and "meatless monday" is a name.
    const isName = part !== null || weekdayWords.has(from.toLowerCase());
    if (isName || (repeat && saysMoreThanHabit(repeat))) return { title: line, rule, from };
    const at = line.lastIndexOf(from);
    const title = [
      line.slice(0, at).trim().replace(danglingEnd, ''),
      line.slice(at + from.length).trim(),
    ].join(' ');
    return { title: withoutTail(title, ' ,;:–-'), rule, from };
  };
  const found = read(words);
  if (found || kept.size) return found;
  // "Weekly review", "read on sundays except holidays", "yoga every 3-4 days": the name stays whole.
  const rough = line
    .replace(/\b(\d\d?)(?: ?[-–] ?| or | to )\d\d?\b/, '$1')
    .replace(/\bfew\b/, '3')
    .replace(/\bcouple of\b/, '2')
    .split(' ');
  for (let to = Math.min(rough.length, mostWords); to > 0; to -= 1) {
    const early = read(['do', ...rough.slice(0, to)]);
    // "Sun" and "mon" begin other names, too.
    if (early && early.from.length > 4) return { ...early, title: line };
  }
  // "Read a book a month"
  const [from, per] = /\b(?:a|per) (week|month)$/i.exec(line) ?? [];
  if (!from || !per) return null;
  return { title: line, rule: { kind: 'quota', times: 1, per: /^w/i.test(per) ? 'week' : 'month' }, from };
}

const exception = /^(.+?),? (?:except|excluding|apart from|but)(?: not)?(?: for)?(?: on)? (.+)$/i;

/** Takes weekdays that are excepted out of a rule: "every day except sunday" is due on the other six. */
function readWithException(plan: PlanDocument, line: string, kept: ReadonlySet<string>): TypedHabit | null {
  const [, before = '', excepted = ''] = exception.exec(line) ?? [];
  const habit = before ? readHowOften(plan, before, kept) : null;
  if (!habit) return readHowOften(plan, line, kept);
  const { title, rule } = habit;
  const others = readHowOften(plan, `rest ${excepted}`, kept);
  // A time stays in the name.
  const [time = ''] = / at \S+$/.exec(excepted) ?? [];
  const from = line.slice(before.lastIndexOf(habit.from), line.length - time.length);
  if (kept.has(from.toLowerCase())) return null;
  // "Except sundays and holidays" says more than weekdays.
  const isClear = others !== null && others.from + time === excepted;
  if (!isClear || others.rule.kind !== 'fixed' || rule.kind !== 'fixed') return { ...habit, title: line };
  const free = others.rule.days;
  const days = rule.days.filter((day) => !free.includes(day));
  if (!days.length) return { ...habit, title: line };
  return { title: title === before ? line : title + time, rule: { ...rule, days }, from };
}

/**
 * Reads how often a habit is due from its typed name, such as "yoga every tue and thu" or "run 3 times a week". Days
 * and times stay in the name, and so does everything if it says more than a habit can keep to. Null if it doesn't say how
 * often.
 *
 * `keep` are words that the person wants to keep in the name.
 */
export function readTypedHabit(
  plan: PlanDocument,
  name: string,
  keep: readonly string[] = [],
): TypedHabit | null {
  if (!readSmartAddPrefs(plan).dates) return null;
  const line = name.trim().replace(/\s+/g, ' ');
  const kept = new Set(keep.map((text) => text.toLowerCase()));
  return readWithException(plan, line, kept);
}
