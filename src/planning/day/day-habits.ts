import './day-habits.css';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockText } from '#foundation/dates.ts';
import { latest } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { isTouched, openPicker } from '#foundation/ui/fields.ts';
import { memo } from '#foundation/ui/parts.ts';
import { isPressing } from '#foundation/ui/pointer-press.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanViewConfig } from '#plan/document/settings-types.ts';
import { habitPlanText, habitTime, habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { isHabitSkipped } from '#plan/habits/habit-marks.ts';
import { pillarOfHabit } from '#plan/habits/habit-owners.ts';
import { habitDayResult } from '#plan/habits/habit-rules.ts';
import { habitStatusText } from '#plan/habits/habit-status.ts';
import { type DayHabitPlan, dayHabitPlan, type SuggestedHabit } from '#plan/habits/suggested-habits.ts';
import { shortDayWord } from '#plan/planning/day-words.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { keptField } from '#tasks/settled-field.ts';

/** The row whose time is being edited, as "<habit id>:<day>". */
const timeEditorFor = new Signal<string | undefined>(undefined);

/**
 * The habits of a day, and those that could be added to it. If the planner uses only some pillars, only their habits
 * are included.
 */
export function dayHabitPlanForView(
  plan: PlanDocument,
  { pillarIds = [] }: PlanViewConfig,
  day: DayKey,
): DayHabitPlan {
  const all = dayHabitPlan(plan, day);
  if (pillarIds.length === 0) return all;
  const serves = (habit: Habit) => pillarIds.includes(pillarOfHabit(plan, habit) ?? '');
  return { day: all.day.filter(serves), suggested: all.suggested.filter(({ habit }) => serves(habit)) };
}

const titleOf = (store: PlanStore, { id, label }: Habit, className: string) =>
  makeButton(className, () => openScreen('openHabitWindow', store, id), makeSign('', '↻ '), label);

/** The time of a habit on a day: a button that shows the time, or the field for changing it. */
function timeControl(store: PlanStore, habit: Habit, day: DayKey): Child {
  const { id, label } = habit;
  const key = `${id}:${day}`;
  const time = habitTimeOnDay(store.data, habit, day);
  const usual = habitTime(habit);

  /** Opens or closes the field. The focus moves to the new control, unless the person has gone elsewhere by then. */
  const edit = (what: string | undefined, byTouch = false) => {
    timeEditorFor.value = what;
    setTimeout(() => {
      // A press elsewhere has closed the field. It goes on, and may have opened another one.
      if (isPressing() || timeEditorFor.value !== what) return;
      drawNow();
      const row = document.querySelector(`.day-habit[data-record="habit:${CSS.escape(id)}"]`);
      const { activeElement } = document;
      if (activeElement !== document.body && activeElement !== row) return;
      const control = row?.querySelector<HTMLElement>('.day-habit-clock');
      control?.focus();
      if (byTouch && control instanceof HTMLInputElement) openPicker(control);
    });
  };
  const set = (wanted: ClockTime | undefined) => {
    store.batch('Changed when the habit is planned', () => store.setHabitPlanTime(id, day, wanted));
    edit(undefined);
  };
  if (timeEditorFor.value !== key) {
    const button = makeButton(
      time ? 'day-habit-clock mini-btn on' : 'day-habit-clock mini-btn',
      (press) => edit(key, isTouched(press)),
      time ? clockText(time) : 'Add a time',
    );
    const word = shortDayWord(day).toLowerCase();
    button.title = time ? `Change or clear its time ${word}` : `Put it on ${word}’s schedule`;
    button.ariaDescription = label;
    return button;
  }
  const field = keptField('time', time ?? usual, `Time of ${label}`, set);
  field.step = '900';
  field.classList.add('day-habit-clock');
  field.addEventListener('keydown', (event) => {
    if (timeEditorFor.value !== key) return;
    if (event.key === 'Escape') {
      event.stopPropagation();
      edit(undefined);
    }
    // Enter also accepts the usual time, which the field shows at first.
    if (event.key === 'Enter' && field.value && field.value !== time) set(field.value);
  });
  const cancel = makeButton('mini-btn', () => edit(undefined), 'Cancel');
  cancel.addEventListener('pointerdown', () => {
    // The press takes the focus from the field, which would store what was typed.
    field.value = time ?? usual ?? '';
  });
  return makeDiv(
    'day-habit-time wrap-row',
    field,
    // An empty time stands for "no time on this day". Without it, the usual time would apply again.
    time && makeButton('mini-btn', () => set(usual ? '' : undefined), 'Clear'),
    cancel,
  );
}

function drawHabitRow(store: PlanStore, habit: Habit, day: DayKey): HTMLElement {
  const { data } = store;
  const { id } = habit;
  const result = habitDayResult(data, habit, day);
  const mark = store.habitState(id, day);
  const word = shortDayWord(day);
  const usual = habitTime(habit);
  const status =
    (result === 'done' && 'Done') ||
    (result === 'missed' && 'Missed') ||
    (usual && `Usually ${clockText(usual)}`) ||
    habitPlanText(habit) ||
    habitStatusText(data, habit, day);

  const skip = makeButton(
    'mini-btn',
    () => {
      // A mark that another device has made since this was drawn is not replaced.
      if (store.habitState(id, day) !== mark) return;
      const says = `Skipped ${latest(data.habits, habit).label} ${word.toLowerCase()}`;
      store.batch(says, () => store.setHabitState(id, 'skipped', day));
      undoToast(store, says);
    },
    'Skip',
  );
  skip.title = `Not ${word.toLowerCase()} — hidden for the day and not counted as a miss`;
  const remove = makeButton(
    'mini-btn',
    () => {
      store.batch('Took the habit off the day', () => {
        store.setHabitExtraDay(id, day, false);
        store.setHabitPlanTime(id, day, undefined);
      });
    },
    'Remove',
  );
  remove.title = `Take it off ${word}`;

  return buildElement(
    'li',
    { class: `day-habit is-${result}`, dataset: { record: `habit:${id}` } },
    makeDiv('day-habit-text', titleOf(store, habit, 'day-habit-title'), makeSpan('day-habit-status', status)),
    makeDiv(
      'day-habit-acts wrap-row',
      timeControl(store, habit, day),
      result !== 'done' && skip,
      habit.planExtra?.includes(day) && remove,
    ),
  );
}

/** The row of a habit on a day: its time, and the buttons to skip or remove it. */
const renderHabitRow = memo((_store, habit) => habit.id, drawHabitRow);

/** The habits of a day. Skipped ones are listed below the others. */
export function renderHabitRows(store: PlanStore, habits: readonly Habit[], day: DayKey): HTMLElement {
  const isSkipped = ({ id }: Habit) => isHabitSkipped(store.data, id, day);
  const skipped = habits.filter(isSkipped);
  const word = shortDayWord(day).toLowerCase();
  const bringBack = ({ id, label }: Habit) => {
    const button = makeButton(
      'day-habit-back',
      () => {
        if (!isHabitSkipped(store.data, id, day)) return;
        store.batch('Brought the habit back', () => store.setHabitState(id, 'unknown', day));
      },
      label,
    );
    button.title = `Bring ${label} back to ${word}`;
    return button;
  };
  return makeDiv(
    'day-habits',
    habits.length === 0
      ? makeDiv('planner-none', 'None')
      : buildElement(
          'ul',
          null,
          habits.filter((habit) => !isSkipped(habit)).map((habit) => renderHabitRow(store, habit, day)),
        ),
    skipped.length > 0 &&
      makeDiv(
        'day-habits-skipped',
        `Skipped ${word}: `,
        skipped.flatMap((habit, index) => [index > 0 && ', ', bringBack(habit)]),
      ),
  );
}

/** A habit that could be added to a day, with the reason. */
function renderSuggestedHabit(store: PlanStore, { habit, why }: SuggestedHabit, day: DayKey): HTMLElement {
  const { id } = habit;
  const word = shortDayWord(day);
  const add = () => {
    store.batch(`Put the habit on ${word.toLowerCase()}`, () => store.setHabitExtraDay(id, day, true));
  };
  return buildElement(
    'li',
    { class: 'suggested-habit', dataset: { record: `habit:${id}` } },
    makeDiv('suggested-habit-why', makeSpan('chip is-late', why), 'Habit'),
    titleOf(store, habit, 'suggested-habit-title'),
    makeDiv(
      'suggested-habit-acts',
      makeButton('mini-btn', add, `Add to ${word}`),
      makeButton('mini-btn', () => openScreen('openHabitWindow', store, id), 'See options'),
    ),
  );
}

const mostSuggested = 5;

/** The first few habits that could be added to a day. */
export function renderSuggestedHabits(
  store: PlanStore,
  suggested: readonly SuggestedHabit[],
  day: DayKey,
): HTMLElement {
  return buildElement(
    'ul',
    { class: 'suggested-habits' },
    suggested.slice(0, mostSuggested).map((habit) => renderSuggestedHabit(store, habit, day)),
  );
}
