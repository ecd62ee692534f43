import './habit-review.css';
import { shortDayLabel, todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  longestStreak,
  type ReviewedDay,
  type ReviewedHabit,
  reviewedHabits,
  reviewedWeeks,
} from '#plan/habits/habit-review.ts';
import { describeHabitRule, habitRule } from '#plan/habits/habit-rules.ts';
import { openScreen } from '#shell/openers.ts';
import type { PageContext } from '#shell/page-builders.ts';

/** The legend below the grid. */
const keyOfCells = [
  ['done', 'Done'],
  ['auto', 'Covered'],
  ['skipped', 'Skipped'],
  ['unknown', 'Not done'],
  ['off', 'Not asked'],
] as const;

/** A day as a small square. There are hundreds of them, so they are created directly, without the usual helper. */
function cell(state: string, title?: string): HTMLElement {
  const square = document.createElement('i');
  square.className = `hr-cell is-${state}`;
  if (title) square.title = title;
  return square;
}

/** The tooltip of a day. */
function dayWords(state: ReviewedDay, isToday: boolean): string {
  if (state === 'before') return 'not started';
  if (state !== 'unknown') return state;
  return isToday ? 'today' : 'not done';
}

/** Describes the squares of a habit for screen readers. */
function gridWords(days: readonly ReviewedDay[], labels: readonly string[]): string {
  const on = (state: ReviewedDay) => labels.filter((_, index) => days[index] === state);
  const told = [
    ['Done', on('done')],
    ['Missed', on('missed')],
  ] as const;
  const words = told.map(([word, dates]) => dates.length > 0 && `${word} ${dates.join(', ')}`);
  return words.filter(Boolean).join('. ') || 'No day done or missed';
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
  const streak = longestStreak(plan, todayKey());
  return makeDiv(
    'hr-stats',
    figure('On track', `${count('ok')} of ${reviewed.length}`),
    figure('Best streak', streak ? plural(streak.days, 'day') : '—', streak?.habit.label),
    figure('Needs a look', String(count('slip', 'behind'))),
  );
}

function habitRow(
  { store }: PageContext,
  { habit, look, word, rate, days }: ReviewedHabit,
  labels: readonly string[],
): HTMLElement {
  const cells = days.map((state, index) =>
    cell(state, `${labels[index]} · ${dayWords(state, index === days.length - 1)}`),
  );
  const open = () => openScreen('openHabitWindow', store, habit.id);
  const name = makeButton('hr-name', open, habit.label);
  name.title = 'Open the habit';
  return buildElement(
    'li',
    { class: `hr-row is-${look}`, dataset: { record: `habit:${habit.id}` } },
    makeDiv('hr-habit', name, makeSpan('hr-rule', describeHabitRule(habitRule(habit)))),
    buildElement('div', { class: 'hr-grid', role: 'img', 'aria-label': gridWords(days, labels) }, cells),
    makeSpan('hr-rate', rate),
    makeDiv(
      'hr-state',
      makeSpan(`hr-word is-${look}`, word),
      (look === 'slip' || look === 'behind') && makeButton('mini-btn', open, 'Habit Settings'),
    ),
  );
}

/** The page that shows how each habit went in the last four weeks. Habits that need attention come first. */
export function renderHabitReview(context: PageContext): HTMLElement {
  const { data } = context.store;
  const reviewed = reviewedHabits(data, todayKey());
  const labels = reviewedWeeks(todayKey()).map((day) => shortDayLabel(day));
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
            reviewed.map((habit) => habitRow(context, habit, labels)),
          ),
          buildElement(
            'div',
            { class: 'hr-key', 'aria-hidden': 'true' },
            keyOfCells.map(([state, word]) => makeSpan('', cell(state), word)),
          ),
        ]
      : [
          emptyText('No habits yet.'),
          makeButton('mini-btn rv-btn', () => context.go('habits'), 'Go to habits'),
        ],
  );
}
