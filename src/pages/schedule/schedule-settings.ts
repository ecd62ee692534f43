/*
 * Builds the settings rows of a schedule block. Rows take their values from the normalised config,
 * while a change hands just the affected keys to `write`, so the stored config can stay partial.
 * Which rows appear depends on the range, the shape and whether there are calendars to choose
 * from.
 */
import { clockTextOfHours } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { buildCheckList } from '#foundation/ui/choices.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import {
  configSectionHead,
  limitField,
  selectControl,
  selectRow,
  switchRow,
} from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';
import { calendarName, calendarSources } from '#plan/calendar/calendar-sources.ts';
import { normalizeScheduleConfig, scheduleCalendarIds } from '#plan/calendar/schedule.ts';

const ranges = [
  { id: 'view', label: "This view's dates" },
  { id: 'day', label: 'Day' },
  { id: 'week', label: 'Week' },
  { id: 'month', label: 'Month' },
] as const;

const shapes = [
  { id: 'agenda', label: 'List' },
  { id: 'grid', label: 'Hour grid' },
] as const;

function hoursRow({ block, write }: BlockSettingsContext): HTMLElement {
  const { startHour, endHour } = normalizeScheduleConfig(block.config);
  // The last hour is included, so 23 gives 24 choices. Once hour 24 is chosen the list grows to
  // 25, as the menu would otherwise have no option for its own value.
  const hoursTo = (last: number) =>
    Array.from({ length: last + 1 }, (_, hour) => ({ id: String(hour), label: clockTextOfHours(hour) }));
  // Hour 24, the midnight at the end of the day, results from a late first hour. It is only offered while it is chosen.
  const pick = (name: string, hour: number, key: string) =>
    selectControl(name, String(hour), hoursTo(Math.max(23, hour)), (id) => write({ [key]: Number(id) }));
  return settingsRow(
    'Hours',
    makeDiv(
      'agenda-hours-row',
      pick('First hour', startHour, 'startHour'),
      'to',
      pick('Last hour', endHour, 'endHour'),
    ),
    { blurb: 'The grid shows these hours, and more when something is earlier or later.' },
  );
}

/**
 * Gives no row at all when no calendar is both enabled and visible.
 */
function calendarsRow({ store, block, write }: BlockSettingsContext): HTMLElement | undefined {
  const settings = normalizeScheduleConfig(block.config);
  const calendars = calendarSources(store.data)
    .filter(({ enabled, hidden }) => enabled && !hidden)
    .map((source) => ({ id: source.id, label: calendarName(source) }));
  if (calendars.length === 0) return undefined;
  // Without a list of ids nothing is restricted, so all the boxes start ticked.
  const picked = scheduleCalendarIds(store.data, settings) ?? calendars.map(({ id }) => id);
  // What was left out and can't be seen at the moment stays left out.
  const others = settings.calendarsOff.filter((id) => !recordById(calendars, id));
  const show = (ids: readonly string[]) => {
    // What is unticked gets stored, not what is ticked. With home and club on offer and club
    // unticked this gives ['club'], so a calendar that is connected later is shown without being
    // chosen.
    const off = calendars.flatMap(({ id }) => (ids.includes(id) ? [] : id));
    // Clearing `sources` in the same write leaves `calendarsOff` as the one record of the choice.
    write({ sources: null, calendarsOff: [...others, ...off] });
  };
  return settingsRow('Calendars', buildCheckList('Calendars', calendars, picked, show), { wide: true });
}

/** The settings for what a schedule shows, and how. */
export function scheduleSettingsRows(context: BlockSettingsContext): BlockSettingsRows {
  const { block, write } = context;
  const settings = normalizeScheduleConfig(block.config);
  // The Range menu first asks the stored config whether it says 'view', and uses this range
  // otherwise. The conditions for the other rows go by this range alone.
  const { range, shape, limit, withTasks, withHabits, weekends } = settings;
  // Writes the opposite of the value with which the row was drawn, so a row has to be redrawn
  // before it can be flipped back.
  const shown = (label: string, key: string, on: boolean) =>
    switchRow({ label, on, flip: () => write({ [key]: !on }) });
  return {
    content: [
      configSectionHead('Layout'),
      selectRow('Range', block.config.range === 'view' ? 'view' : range, ranges, (picked) =>
        write({ range: picked }),
      ),
      range !== 'month' && selectRow('Style', shape, shapes, (picked) => write({ shape: picked })),
      shape === 'grid' ? hoursRow(context) : limitField(limit, (typed) => write({ limit: typed })),
      configSectionHead('What it shows'),
      calendarsRow(context),
      shown('Your tasks', 'withTasks', withTasks),
      shown('Your habits', 'withHabits', withHabits),
      range !== 'day' && shown('Weekends', 'weekends', weekends),
    ],
  };
}
