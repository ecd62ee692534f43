import type { Weekday } from '#foundation/basic-types.ts';
import {
  currentTimeZone,
  deviceTimeZone,
  isClock12h,
  padClock,
  shortDayNames,
  timeZoneList,
  weekStartDay,
} from '#foundation/dates.ts';
import { selectControl, selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import {
  dayTimeSlots,
  dayTimesOf,
  quickTimeIds,
  shortClock,
  storedQuickTimeOrder,
  toggleQuickTime,
} from '#plan/tasks/day-times.ts';
import { explainedRow, settingsCard, toggleButtons } from '#settings/settings-card.ts';
import { changeSettings, type SettingsGroup } from '#settings/settings-groups.ts';
import { ownWeekOrder } from '#tasks/pickers/weekday-buttons.ts';

const clocks = [
  { id: '12h', label: '12-hour — 2:30 PM' },
  { id: '24h', label: '24-hour — 14:30' },
] as const;

const firstDays = [
  { id: '1', label: 'Monday' },
  { id: '0', label: 'Sunday' },
] as const;

const zoneName = (zone: string) => zone.replaceAll('_', ' ');

/** The clock format, the first day of the week, and the time zone. */
export const clockGroup: SettingsGroup = {
  id: 'clock',
  section: 'time',
  label: 'Clock and time zone',
  summary: () => `${isClock12h() ? '12-hour' : '24-hour'} · ${zoneName(currentTimeZone())}`,
  body(context) {
    const { timeZone } = context.store.data.settings;
    const zones = [
      { id: '', label: `Follow this device — ${zoneName(deviceTimeZone())}` },
      ...timeZoneList(timeZone).map((zone) => ({ id: zone, label: zoneName(zone) })),
    ];
    return settingsCard(
      selectRow('Clock', isClock12h() ? '12h' : '24h', clocks, (clock) => changeSettings(context, { clock })),
      selectRow('Weeks start on', String(weekStartDay()), firstDays, (day) =>
        changeSettings(context, { weekStartsOn: Number(day) }),
      ),
      selectRow('Time zone', timeZone ?? '', zones, (zone) =>
        // After a journey, the person is asked. If every device followed its own zone, each would move the events.
        changeSettings(context, { timeZone: zone || deviceTimeZone() }),
      ),
    );
  },
};

const earliest = 5 * 60;
const latest = 22 * 60;

/** Half hours during the day, and the current time if it is none of them. */
function offeredTimes(current: string): string[] {
  const times = new Set([current]);
  for (let minutes = earliest; minutes <= latest; minutes += 30) times.add(padClock(minutes));
  return [...times].sort();
}

/** When morning, afternoon and evening begin, and which two of them are offered in the rows of tasks. */
export const dayTimesGroup: SettingsGroup = {
  id: 'dayparts',
  section: 'time',
  label: 'Times of day',
  summary({ store }) {
    const times = dayTimesOf(store.data.settings);
    return dayTimeSlots.map(({ id, label }) => `${label} ${shortClock(times[id])}`).join(' · ');
  },
  body(context) {
    const { settings } = context.store.data;
    const times = dayTimesOf(settings);
    const quick = quickTimeIds(settings);
    return settingsCard(
      dayTimeSlots.map(({ id, label }) => {
        const choices = offeredTimes(times[id]).map((time) => ({ id: time, label: shortClock(time) }));
        const pick = (time: string) =>
          changeSettings(context, { dayTimes: { ...context.store.data.settings.dayTimes, [id]: time } });
        return settingsRow(label, selectControl(`${label} time`, times[id], choices, pick));
      }),
      explainedRow(
        'Quick times on a task',
        "The two a task's Time row offers, beside Pick.",
        toggleButtons(
          'Quick times on a task',
          dayTimeSlots,
          (id) => quick.includes(id),
          (id) =>
            changeSettings(context, { quickTimes: toggleQuickTime(storedQuickTimeOrder(settings), id) }),
        ),
      ),
    );
  },
};

const weekdays = () => ownWeekOrder().map((id) => ({ id, label: shortDayNames[id] ?? '' }));

/** The days on which the person works. */
export const workDaysGroup: SettingsGroup = {
  id: 'work',
  section: 'time',
  label: 'Work days',
  summary({ store }) {
    const { workDays } = store.data.settings;
    const names = weekdays().flatMap(({ id, label }) => (workDays.includes(id) ? [label] : []));
    return names.join(' ') || 'No days';
  },
  body(context) {
    const { workDays } = context.store.data.settings;
    const toggle = (day: Weekday) => {
      const others = workDays.filter((other) => other !== day);
      const days = others.length < workDays.length ? others : [...workDays, day];
      changeSettings(context, { workDays: days.sort((one, other) => one - other) });
    };
    return settingsCard(
      settingsRow(
        'Days',
        toggleButtons('Work days', weekdays(), (day) => workDays.includes(day), toggle),
      ),
    );
  },
};
