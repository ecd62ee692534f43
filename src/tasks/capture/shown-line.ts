import { shortDayOrYear, todayKey } from '#foundation/dates.ts';
import { Trigger, track } from '#foundation/signals.ts';
import { describeHabitRule } from '#plan/habits/habit-rules.ts';
import type { UnderstoodPiece } from '#plan/typing/phrase-passes.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import type { CreateKind } from '#shell/openers.ts';
import { eventDaysText, newEventTime } from './new-event-time.ts';
import { type NewItem, readGoal, readHabit, readTitle } from './new-item.ts';
import { namesDay } from './typed-task.ts';

/** Kinds whose title is interpreted while it is typed. */
export const readKinds: ReadonlySet<CreateKind> = new Set(['task', 'event', 'habit', 'goal']);

/** The parts of an interpreted line that the sheet shows, for comparing. */
function shownOf(item: NewItem, line: SmartAddResult): string {
  const { title: _, destination, ...fields } = line;
  const habit = item.kind === 'habit' && readHabit(item);
  const goal = item.kind === 'goal' ? readGoal(item) : null;
  return JSON.stringify([fields, destination?.id, habit && [habit.from, habit.rule], goal?.targetDate]);
}

/** What the title of an event leaves open: which day it is on, unless the person has chosen it, and whether all day. */
function impliedTime({ event, options }: NewItem, line: SmartAddResult): UnderstoodPiece[] {
  const time = newEventTime({ event }, line);
  const isToday = time.day === todayKey();
  const day = isToday ? 'today' : eventDaysText(time);
  const labels: string[] = [];
  if (event.day === undefined) {
    const isOpen = !options.slot && !(line.scheduledFor && namesDay(line));
    if (line.isHalfRead) labels.push(`${day}: no other day was understood`);
    else if (isOpen && (!isToday || line.scheduledStart)) labels.push(day);
  }
  if (time.allDay && !line.allDay && !options.slot && event.allDay === undefined) labels.push('all day');
  return labels.map((label) => ({ label, from: '' }));
}

/**
 * The title of a new item as it is understood while it is typed. What is drawn from it is only redrawn when the meaning
 * changes, not at each keystroke.
 */
export class ShownLine {
  readonly #item: NewItem;
  readonly #changes = new Trigger();
  #shown = '';

  constructor(item: NewItem) {
    this.#item = item;
  }

  /** Interprets the title for a part that is being drawn. */
  read(): SmartAddResult {
    track(this.#changes);
    const line = readTitle(this.#item);
    this.#shown = shownOf(this.#item, line);
    return line;
  }

  /** What was understood of the title, for a part that shows it beside the fields. */
  readPieces(): readonly UnderstoodPiece[] {
    const line = this.read();
    const { destination, understood } = line;
    const { kind, options, task } = this.#item;
    if (kind === 'habit') {
      const habit = readHabit(this.#item);
      return habit ? [{ label: describeHabitRule(habit.rule), from: habit.from }] : [];
    }
    if (kind === 'goal') {
      const goal = readGoal(this.#item);
      return goal ? [{ label: `Target date: ${shortDayOrYear(goal.targetDate)}`, from: goal.from }] : [];
    }
    if (kind === 'event') return [...understood.filter(({ from }) => from), ...impliedTime(this.#item, line)];
    // The list already shows in the fields. A typed time only stands for today if no other day is given.
    const hasDay = options.day !== undefined || task.day !== undefined;
    return understood.filter(({ label, from }) => label !== destination?.name && (from !== '' || !hasDay));
  }

  /** Sets the current title. */
  write(title: string): void {
    Object.assign(this.#item.typed, { title, titleAt: Date.now() });
    if (!readKinds.has(this.#item.kind)) return;
    if (shownOf(this.#item, readTitle(this.#item)) !== this.#shown) this.#changes.note();
  }
}
