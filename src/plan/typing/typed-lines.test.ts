import { describe, expect, test } from 'vitest';
import { makePlan } from '#kit/plans.ts';
import { plainTasks, typedAt, typedEvents, typedHabits, typedTasks } from '#kit/typed-lines.ts';
import { describeHabitRule } from '#plan/habits/habit-rules.ts';
import { describeRepeatRule } from '#plan/tasks/repeat-words.ts';
import { readTypedHabit } from './typed-habit.ts';
import { parseTypedLine } from './typed-line.ts';

const plan = makePlan();
const today = typedAt.slice(0, 10);

/** What a line gives, as the table has it. Days of this year are written without it. */
function read(line: string, forEvent = false): string {
  const result = parseTypedLine(plan, line, today, { nowMin: 600, forEvent });
  const { title, scheduledFor, lastDay, scheduledStart, allDay, estimateMin, repeat } = result;
  const when = [
    scheduledFor,
    lastDay && `to ${lastDay}`,
    scheduledStart,
    allDay && 'all day',
    estimateMin && `${estimateMin}m`,
  ];
  const days = when.filter(Boolean).join(' ').replaceAll('2026-', '');
  return [title, days, repeat && describeRepeatRule({ ...repeat })].filter(Boolean).join(' | ');
}

describe('a line as people type it', () => {
  test.each(typedTasks)('the task "%s"', (line, expected) => {
    expect(read(line)).toBe(expected);
  });

  test.each(plainTasks)('the plain task "%s"', (line) => {
    expect(read(line)).toBe(line);
  });

  test.each(typedEvents)('the event "%s"', (line, expected) => {
    expect(read(line, true)).toBe(expected);
  });

  test.each(typedHabits)('the habit "%s"', (line, expected) => {
    const habit = readTypedHabit(plan, line);
    expect(habit ? `${habit.title} | ${describeHabitRule(habit.rule)}` : line).toBe(expected);
  });

  test('never leaves a name that ends in half a phrase, however far it has been typed', () => {
    const rows = [...typedTasks, ...typedEvents, ...typedHabits];
    const lines = rows.map(([line]) => line);
    // "Put the oven on"
    const meant = new Set(rows.map(([, expected]) => expected.split(' | ')[0]));
    for (const line of [...lines, ...plainTasks]) {
      const words = line.split(' ');
      for (const n of words.keys()) {
        const typed = words.slice(0, n + 1).join(' ');
        const names = [false, true].map((forEvent) => parseTypedLine(plan, typed, today, { forEvent }).title);
        for (const name of [...names, readTypedHabit(plan, typed)?.title ?? typed]) {
          if (name === typed || meant.has(name)) continue;
          expect(name, typed).not.toMatch(/ (?:at|on|by|for|from|until|the|every)$/i);
        }
      }
    }
  });
});
