import { clockText, everyWeekday, minutesOf, padClock, todayKey } from '#foundation/dates.ts';
import { latest } from '#foundation/records.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { zoneOfHabit } from '#plan/calendar/zones.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { habitPlanDays, habitTime } from '#plan/habits/habit-day-plan.ts';
import { habitNudge } from '#plan/habits/habit-nudge.ts';
import { endOfPause, pauseText } from '#plan/habits/habit-pause.ts';
import { easierHabitRule, habitGraduation } from '#plan/habits/habit-progress.ts';
import { isHabitPaused } from '#plan/habits/habit-rules.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeHabit } from './change-habit.ts';

const usualTime = '07:30';
const usualZoneStart = '07:00';
const zoneMinutes = 30;
const lastMinute = minutesOf('23:59');

/** A suggestion with the buttons that apply it. */
function remedy(name: string, hint: string, ...controls: Child[]): HTMLDivElement {
  const text = makeSpan('hab-remedy-name', name);
  text.title = hint;
  return makeDiv('hab-remedy wrap-row', text, makeDiv('hab-remedy-acts', controls));
}

function panel(heading: string, hint: string | undefined, ...children: Child[]): HTMLElement {
  return buildElement(
    'section',
    { class: 'hab-help', 'aria-label': heading },
    buildElement('h3', { class: 'hab-help-title', title: hint }, heading),
    children,
  );
}

/** A dedicated zone of half an hour for a habit, on its days. It ends by midnight. */
function zoneFor(habit: Habit): Omit<TimeBlock, 'id' | 'hue'> {
  const start = habitTime(habit) ?? usualZoneStart;
  const days = habitPlanDays(habit);
  return {
    name: habit.label,
    date: todayKey(),
    start,
    end: padClock(Math.min(minutesOf(start) + zoneMinutes, lastMinute)),
    repeat: days?.length ? days : [...everyWeekday],
    boardIds: [],
    pillarIds: [],
    habitIds: [habit.id],
  };
}

/** Suggestions for a habit that is hard to keep, or how long it is paused. Undefined if it goes well. */
export function habitHelpPanel(store: PlanStore, habit: Habit): HTMLElement | undefined {
  const { id } = habit;
  // As when the window was opened or the rule was changed. If marking a day brought these buttons or took them away, the
  // next press at the same place in the calendar below would be for something else.
  const nudge = ownSignal(`nudge ${JSON.stringify(habit.recurrence)}`, habitNudge(store.data, habit)).value;
  const update = (says: string, changes: Changes<Habit>) => () => changeHabit(store, id, says, changes);
  if (isHabitPaused(habit)) {
    const resume = () =>
      changeHabit(store, id, 'Resumed the habit', endOfPause(latest(store.data.habits, habit)));
    return panel(pauseText(habit), undefined, makeButton('mini-btn', resume, 'Resume now'));
  }
  if (!nudge) return undefined;

  const easier = easierHabitRule(habit);
  const clock = clockText(habitTime(habit));
  const picked = ownSignal('picked time', { at: usualTime }).value;
  const timeField = buildElement('input', {
    class: 'cmp-input',
    type: 'time',
    value: picked.at,
    step: 15 * 60,
    'aria-label': 'Time',
    onInput: () => {
      picked.at = timeField.value;
    },
  });
  const setTime = () => update('Changed the time', { at: timeField.value || usualTime, remind: true })();
  const addZone = () => {
    const block = store.addTimeBlock(zoneFor(latest(store.data.habits, habit)));
    openScreen('openZoneEditor', store, { block });
  };
  const pause = (choice: string, label: string) =>
    makeButton('mini-btn', () => store.pauseHabit(id, choice), label);
  return panel(
    'Assistant suggests',
    `${nudge}.`,
    easier &&
      remedy(
        'Make it smaller',
        `A lower bar you can keep: ${easier.label}.`,
        makeButton(
          'mini-btn',
          update('Changed the rule', { recurrence: easier.recurrence }),
          `Change to ${easier.label}`,
        ),
      ),
    clock &&
      !habit.remind &&
      remedy(
        'Remind me',
        `A nudge at ${clock} on days it is due and not done yet.`,
        makeButton('mini-btn', update('Changed the reminder', { remind: true }), `Remind me at ${clock}`),
      ),
    !clock &&
      remedy(
        'Give it a time and a reminder',
        'A set time makes it show up on the calendar, and a reminder nudges you then.',
        timeField,
        makeButton('mini-btn', setTime, 'Set time and remind me'),
      ),
    !zoneOfHabit(store.data, habit) &&
      remedy(
        'Dedicate time on your calendar',
        'A dedicated zone held for this habit, so the day keeps room for it.',
        makeButton('mini-btn', addZone, 'Add dedicated time'),
      ),
    remedy(
      'Pause it',
      'Take it off for a while. Nothing counts as missed while it is paused.',
      pause('week', '1 week'),
      pause('twoweeks', '2 weeks'),
      pause('resume', 'Until I resume'),
    ),
  );
}

/** Suggests to stop tracking a habit that has become automatic. */
export function graduationOffer(store: PlanStore, habit: Habit): HTMLElement | undefined {
  const offer = habitGraduation(store.data, habit);
  if (!offer?.ready) return undefined;
  const step = (says: string, run: () => void) => () => store.batch(says, run);
  return panel(
    'Assistant suggests',
    offer.why,
    makeDiv(
      'hab-remedy-acts',
      makeButton(
        'mini-btn is-main',
        step('Graduated the habit', () => store.graduateHabit(habit.id)),
        'Graduate it',
      ),
      makeButton(
        'mini-btn',
        step('Kept tracking the habit', () => store.keepTrackingHabit(habit.id)),
        'Keep tracking',
      ),
    ),
  );
}
