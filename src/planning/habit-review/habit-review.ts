import './habit-review.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, shortDayLabel, todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { longestStreak, type ReviewedHabit, reviewedHabits } from '#plan/habits/habit-review.ts';
import { describeHabitRule, habitDayState, habitRule, isBeforeStart } from '#plan/habits/habit-rules.ts';
import { openScreen } from '#shell/openers.ts';
import { type PageContext, registerPages } from '#shell/page-builders.ts';

const shownDays = 28;

/** What the cells of the grid mean, for the key below it. */
const keyOfCells = [
  ['done', 'Done'],
  ['auto', 'Covered'],
  ['skipped', 'Skipped'],
  ['unknown', 'Not done'],
  ['off', 'Not asked'],
] as const;

const cell = (state: string, title?: string) => buildElement('i', { class: `hr-cell is-${state}`, title });

/** How a day went, as its cell is coloured and as it says when it is pointed at. */
function dayState(
  plan: PlanDocument,
  habit: Habit,
  day: DayKey,
  today: DayKey,
): { state: string; words: string } {
  if (isBeforeStart(habit, day)) return { state: 'before', words: 'not started' };
  const state = habitDayState(plan, habit, day);
  if (state !== 'unknown') return { state, words: state };
  return { state, words: day === today ? 'today' : 'not done' };
}

/** A day of the grid, with what it is called. */
interface ReviewedDay {
  readonly day: DayKey;
  readonly label: string;
}

/** The days that are shown of every habit, the oldest first. */
function reviewedDays(today: DayKey): ReviewedDay[] {
  return Array.from({ length: shownDays }, (_, index) => {
    const day = addDays(today, index + 1 - shownDays);
    return { day, label: shortDayLabel(day) };
  });
}

function figure(label: string, value: string, note?: string): HTMLElement {
  return makeDiv(
    'hr-stat',
    makeSpan('hr-stat-label', label),
    buildElement('b', null, value),
    note && makeSpan('hr-stat-note', note),
  );
}

function figures(plan: PlanDocument, reviewed: readonly ReviewedHabit[]): HTMLElement {
  const count = (...looks: string[]) => reviewed.filter(({ look }) => looks.includes(look)).length;
  const habits = reviewed.map(({ habit }) => habit);
  const streak = longestStreak(plan, habits);
  return makeDiv(
    'hr-stats',
    figure('On track', `${count('ok')} of ${habits.length}`),
    figure('Best streak', streak ? plural(streak.days, 'day') : '—', streak?.habit.label),
    figure('Needs a look', String(count('slip', 'behind'))),
  );
}

function habitRow(
  { store, rerender }: PageContext,
  { habit, look, word, rate }: ReviewedHabit,
  days: readonly ReviewedDay[],
): HTMLElement {
  const today = todayKey();
  const cells = days.map(({ day, label }) => {
    const { state, words } = dayState(store.data, habit, day, today);
    return cell(state, `${label} · ${words}`);
  });
  const open = () => openScreen('openHabitWindow', store, habit.id, rerender);
  const name = makeButton('hr-name', open, habit.label);
  name.title = 'Open the habit';
  return buildElement(
    'li',
    { class: `hr-row is-${look}`, dataset: { record: `habit:${habit.id}` } },
    makeDiv('hr-habit', name, makeSpan('hr-rule', describeHabitRule(habitRule(habit)))),
    makeDiv('hr-grid', cells),
    makeSpan('hr-rate', rate),
    makeDiv(
      'hr-state',
      makeSpan(`hr-word is-${look}`, word),
      (look === 'slip' || look === 'behind') && makeButton('mini-btn', open, 'Habit Settings'),
    ),
  );
}

/** How each habit went over the last four weeks, those first that need a look. */
function renderHabitReview(context: PageContext): HTMLElement {
  const { data } = context.store;
  const reviewed = reviewedHabits(data, todayKey());
  const days = reviewedDays(todayKey());
  return makeDiv(
    'view habit-review',
    makeDiv(
      'hr-head',
      buildElement('h1', { class: 'page-title' }, 'Habit review'),
      makeSpan('hr-sub', 'Last 4 weeks'),
    ),
    reviewed.length > 0
      ? [
          figures(data, reviewed),
          buildElement(
            'ul',
            { class: 'hr-list' },
            reviewed.map((habit) => habitRow(context, habit, days)),
          ),
          makeDiv(
            'hr-key',
            keyOfCells.map(([state, word]) => makeSpan('', cell(state), word)),
          ),
        ]
      : [
          emptyText('No habits yet.'),
          makeButton('mini-btn rv-btn', () => context.go('habits'), 'Go to habits'),
        ],
  );
}

registerPages({ habitreview: renderHabitReview });
