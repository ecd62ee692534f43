import type { Weekday } from '#foundation/basic-types.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Habit, HabitRecurrence } from '#plan/document/habit-types.ts';
import { habitTime } from '#plan/habits/habit-day-plan.ts';
import {
  describeHabitRule,
  habitRule,
  perWords,
  sortedWeekdays,
  timesPerDay,
} from '#plan/habits/habit-rules.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { ringLine } from '#tasks/pickers/ring-line.ts';
import { weekdayButtons } from '#tasks/pickers/weekday-buttons.ts';
import { type TriButton, triButtons } from '#tasks/tri-buttons.ts';
import { changeHabit } from './change-habit.ts';
import { habitFieldRow } from './habit-field-row.ts';
import { habitReminderTriButtons, habitTimeTriButtons } from './habit-time-buttons.ts';

type Rule<Kind extends HabitRecurrence['kind']> = Extract<HabitRecurrence, { kind: Kind }>;

const limitChoices: readonly (Omit<Rule<'limit'>, 'kind'> & { label: string; hint: string })[] = [
  { per: 'day', atMost: 0, label: 'Never', hint: 'Not once. A slip on any day is a slip.' },
  {
    per: 'week',
    atMost: 1,
    label: '1 a week',
    hint: 'One is allowed. The second in a week is over the line.',
  },
  { per: 'week', atMost: 2, label: '2 a week', hint: 'Two are allowed. Held at two, lost at three.' },
  { per: 'week', atMost: 3, label: '3 a week', hint: 'Three are allowed.' },
  { per: 'day', atMost: 1, label: '1 a day', hint: 'One a day is fine; twice in a day is not.' },
  { per: 'month', atMost: 2, label: '2 a month', hint: 'Twice a month is fine. The third is over.' },
  {
    per: 'month',
    atMost: 4,
    label: '4 a month',
    hint: 'Four a month — about one a week, counted by the month.',
  },
];

type QuotaPeriod = 'week' | 'month';

/** The choices for how often a habit is due in a week or in a month. */
const quotaChoices: Readonly<Record<QuotaPeriod, readonly number[]>> = {
  week: [1, 2, 3, 4, 5, 6, 7],
  month: [1, 2, 3, 4, 6, 8, 10, 12, 16, 20],
};

const restDayChoices: readonly number[] = [1, 2, 3, 4, 7, 10, 14, 30];
const dailyTimesChoices: readonly number[] = [1, 2, 3, 4, 5, 6, 8, 10];

/** The choice that is closest to a number. If two are equally close, the first one. */
function nearestChoice(number: number, choices: readonly number[]): number {
  return choices.reduce((best, choice) =>
    Math.abs(choice - number) < Math.abs(best - number) ? choice : best,
  );
}

/** Converts a rule from times per week to times per month or back, as closely as the choices allow. */
export function quotaPer(rule: Rule<'quota'>, per: QuotaPeriod): Rule<'quota'> {
  if (rule.per === per) return rule;
  const times =
    per === 'month'
      ? nearestChoice(rule.times * 4, quotaChoices.month)
      : Math.min(7, Math.max(1, Math.round(rule.times / 4)));
  return { ...rule, per, times };
}

function choice(label: string | number, isOn: boolean, run: () => void, hint?: string): HTMLButtonElement {
  const button = makeButton(isOn ? 'tri-b hab-choice on' : 'tri-b hab-choice', run, label);
  button.ariaPressed = String(isOn);
  if (hint) button.title = hint;
  return button;
}

const choices = (name: string, ...children: Child[]) =>
  buildElement('div', { class: 'hab-choices wrap-row', role: 'group', 'aria-label': name }, children);

type SetRule = (rule: HabitRecurrence) => void;

function fixedParts(rule: Rule<'fixed'>, set: SetRule): HTMLElement {
  const buttons = weekdayButtons(rule.days, (days) => set({ ...rule, days: sortedWeekdays(days) }));
  return choices('Days', buttons);
}

function quotaParts(rule: Rule<'quota'>, set: SetRule): HTMLElement[] {
  const period = rule.per === 'month' ? 'month' : 'week';
  const times = quotaChoices[period].map((count) =>
    choice(count, count === rule.times, () => set({ ...rule, times: count })),
  );
  const periods = (['week', 'month'] as const).map((per) =>
    choice(perWords(per), per === rule.per, () => set(quotaPer(rule, per))),
  );
  return [choices('How many times', times, makeSpan('', 'times')), choices('Counted by', periods)];
}

function afterParts(rule: Rule<'after'>, set: SetRule): HTMLElement {
  const days = restDayChoices.map((everyDays) =>
    choice(everyDays, everyDays === rule.everyDays, () => set({ ...rule, everyDays })),
  );
  return choices('How many days', days, makeSpan('', 'days after the last time'));
}

function kindBar(rule: HabitRecurrence, set: SetRule): HTMLElement {
  const kinds: [label: string, rule: HabitRecurrence][] = [
    ['Certain days', rule.kind === 'fixed' ? rule : { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] }],
    ['A number per week or month', rule.kind === 'quota' ? rule : { kind: 'quota', times: 3, per: 'week' }],
    ['Every few days', rule.kind === 'after' ? rule : { kind: 'after', everyDays: 3 }],
  ];
  return triButtons(
    'How often',
    kinds.map(([label, next]): TriButton => ({ label, on: next.kind === rule.kind, run: () => set(next) })),
  );
}

function dailyTimes(rule: Rule<'fixed'> | Rule<'quota'>, set: SetRule): HTMLSelectElement {
  const times = timesPerDay(rule);
  const offered = dailyTimesChoices.includes(times)
    ? dailyTimesChoices
    : [...dailyTimesChoices, times].sort((a, b) => a - b);
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': 'Times a day',
      onChange: () => {
        const { timesPerDay: _, ...once } = rule;
        const picked = Number(select.value);
        set(picked > 1 ? { ...once, timesPerDay: picked } : once);
      },
    },
    offered.map((count) => buildElement('option', { value: count }, count)),
  );
  select.value = String(times);
  return select;
}

/** The settings for when a habit is due: its rule, its time and its reminder. */
export function habitRuleRows(store: PlanStore, habit: Habit): HTMLElement[] {
  const rule = habitRule(habit);
  const set: SetRule = (recurrence) => changeHabit(store, habit.id, 'Changed the rule', { recurrence });
  const words = makeDiv('hab-rule-words', describeHabitRule(rule));

  if (rule.kind === 'limit') {
    const allowed = limitChoices.map(({ per, atMost, label, hint }) => {
      const isOn = per === rule.per && atMost === rule.atMost;
      return choice(label, isOn, () => set({ kind: 'limit', atMost, per }), hint);
    });
    return [habitFieldRow('Allowed', [choices('Allowed', allowed), words], { wide: true })];
  }

  const parts =
    rule.kind === 'fixed'
      ? fixedParts(rule, set)
      : rule.kind === 'quota'
        ? quotaParts(rule, set)
        : afterParts(rule, set);
  const planDays = habit.planDays ?? [];
  const setPlanDays = (days: Weekday[]) =>
    changeHabit(store, habit.id, 'Changed the planned days', { planDays: sortedWeekdays(days) });
  const time = habitTime(habit);
  const ring = habit.remind && ringLine(store, { kind: 'habit' });
  return [
    habitFieldRow('Repeat', [kindBar(rule, set), parts, words], { wide: true }),
    ...(rule.kind === 'after' ? [] : [habitFieldRow('Times a day', dailyTimes(rule, set))]),
    habitFieldRow('Time', habitTimeTriButtons(store, habit, time), {
      blurb: 'None lit means any time that day.',
    }),
    habitFieldRow('Reminder', habitReminderTriButtons(store, habit, time)),
    ...(rule.kind === 'fixed'
      ? []
      : [
          habitFieldRow('Planned days', choices('Planned days', weekdayButtons(planDays, setPlanDays)), {
            blurb: 'Where it shows on the calendar. A blank planned day is not a miss.',
            wide: true,
          }),
        ]),
    ...(ring ? [ring] : []),
  ];
}
