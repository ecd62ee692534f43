import './plan-reminders.css';
import { turnRemindersOn } from '#device/turn-reminders-on.ts';
import type { Weekday } from '#foundation/basic-types.ts';
import { minutesOf, ordinalText, padClock } from '#foundation/dates.ts';
import { buildCheckList, buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, type Child, makeButton, makeSpan } from '#foundation/ui/element.ts';
import { selectControl, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { PlanReminderPrefs } from '#plan/document/settings-types.ts';
import { type PlanReminderKind, planReminderSettings } from '#plan/reminders/plan-reminders.ts';
import { reminderSettings } from '#plan/reminders/reminder-settings.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { keptField } from '#tasks/settled-field.ts';

const weekdays = ['Su', 'Mo', 'Tu', 'We', 'Th', 'Fr', 'Sa'].map((label, day) => ({ id: String(day), label }));

const turns = [
  { id: '1', label: 'Every week' },
  { id: '2', label: 'Every 2 weeks' },
];

const monthDays = [
  { id: 'first', label: 'First day' },
  { id: 'last', label: 'Last day' },
  { id: 'pick', label: 'Pick a day' },
] as const;

/** Only the days that every month has. */
const daysOfMonth = Array.from({ length: 28 }, (_, before) => ({
  id: String(before + 1),
  label: ordinalText(before + 1),
}));

const wide = { wide: true };

/** For each kind of reminder, a function that returns the rows of its settings. */
type Details = {
  [Kind in PlanReminderKind]: (
    prefs: PlanReminderPrefs[Kind],
    change: (changes: Partial<PlanReminderPrefs[Kind]>) => void,
  ) => Child;
};

function timeRow(at: number, change: (changes: { at: number }) => void): HTMLElement {
  const field = keptField('time', padClock(at), 'Time', (clock) => change({ at: minutesOf(clock) }));
  return settingsRow('Time', field);
}

const dailyDetails: Details['day' | 'tomorrow'] = ({ at, days }, change) => [
  timeRow(at, change),
  settingsRow(
    'Days',
    buildCheckList('Days', weekdays, days.map(String), (picked) =>
      change({ days: picked.map(Number) as Weekday[] }),
    ),
    wide,
  ),
];

const details: Details = {
  day: dailyDetails,
  tomorrow: dailyDetails,
  week: ({ at, weekday, every }, change) => [
    settingsRow(
      'Day',
      buildSegments('Day', weekdays, String(weekday), (id) => change({ weekday: Number(id) as Weekday })),
      wide,
    ),
    timeRow(at, change),
    settingsRow(
      'How often',
      selectControl('How often', String(every), turns, (id) => change({ every: Number(id) })),
    ),
  ],
  month: ({ at, when, dom }, change) => [
    settingsRow(
      'Day',
      buildSegments('Day', monthDays, when, (id) => change({ when: id })),
      wide,
    ),
    when === 'pick' &&
      settingsRow(
        'Which day',
        selectControl('Day of the month', String(dom), daysOfMonth, (id) => change({ dom: Number(id) })),
      ),
    timeRow(at, change),
  ],
};

const labels: Readonly<Record<PlanReminderKind, string>> = {
  day: 'Remind me to plan today',
  tomorrow: 'Remind me to plan tomorrow',
  week: 'Remind me to plan the week',
  month: 'Remind me to plan the month',
};

function renderReminder<Kind extends PlanReminderKind>(store: PlanStore, kind: Kind): HTMLElement {
  const prefs = planReminderSettings(store.data)[kind];
  const change = (changes: Partial<PlanReminderPrefs[Kind]>) => {
    // A press on another control saves a focused field first, before this row is redrawn. So the latest settings are
    // read here.
    const now = planReminderSettings(store.data);
    store.setReminders({ plan: { ...now, [kind]: { ...now[kind], ...changes } } });
  };
  const flip = () => change({ on: !prefs.on } as Partial<PlanReminderPrefs[Kind]>);
  return buildElement(
    'section',
    { class: prefs.on ? 'plan-reminder' : 'plan-reminder is-off', 'aria-label': labels[kind] },
    switchRow({ label: labels[kind], on: prefs.on, flip }),
    prefs.on && details[kind](prefs, change),
  );
}

/** The settings for the reminders to plan. */
export function renderPlanReminderSettings(store: PlanStore): HTMLElement[] {
  const reminders = (Object.keys(labels) as PlanReminderKind[]).map((kind) => renderReminder(store, kind));
  if (reminderSettings(store.data).enabled) return reminders;
  const turnOn = makeButton('mini-btn', () => void turnRemindersOn(store), 'Turn on');
  const row = settingsRow('Notifications on this device', [makeSpan('plan-reminder-off', 'Off'), turnOn]);
  return [row, ...reminders];
}
