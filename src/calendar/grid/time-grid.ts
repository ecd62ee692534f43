import './time-grid.css';
import './grid-scrolls.ts';
import { zonesShown } from '#calendar/zones/zones-shown.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { clockTextOfHours, dayNameShort, dayNumber, todayKey } from '#foundation/dates.ts';
import { answer } from '#foundation/reads.ts';
import { buildElement, makeDiv, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { kept, part } from '#foundation/ui/parts.ts';
import { textScale } from '#foundation/ui/text-scale.ts';
import { calendarSources } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { allDayBand } from './all-day-band.ts';
import { hoursWithAll, renderDayColumn } from './day-column.ts';
import { gridGeometry, isNightHour } from './grid-geometry.ts';
import { bindGridKeys } from './grid-keys.ts';
import type { TimeGridContext, TimeGridOptions } from './time-grid-context.ts';

function dayHead(day: DayKey): HTMLElement {
  return makeDiv(
    day === todayKey() ? 'tg-head is-today' : 'tg-head',
    makeSpan('tg-head-name', dayNameShort(day)),
    makeSpan('tg-head-day', dayNumber(day)),
  );
}

/** The hours with their lines, which go through all days. They stay while the days change. */
const hourRows = kept(
  () => 'hours',
  (heights: readonly number[], startHour: number, isNightLow: boolean): HTMLElement =>
    makeDiv(
      'tg-hours',
      heights.map((height, index) => {
        const hour = startHour + index;
        const row = makeDiv(
          isNightLow && isNightHour(hour) ? 'tg-hour is-night' : 'tg-hour',
          // What stands at an hour tells its time itself.
          makeSign('tg-hour-label', clockTextOfHours(hour)),
        );
        row.style.height = `${height}px`;
        return row;
      }),
    ),
);

/** Draws one day or several side by side, with all that happens on them at its time. */
export function renderTimeGrid(
  store: PlanStore,
  day: DayKey,
  nowHour: number,
  options: TimeGridOptions = {},
): HTMLElement {
  const { days = [day], allDayRow = false, allHours = false, onlyHours = allHours, sources } = options;
  const asked: TimeGridContext = {
    ...gridGeometry(options, textScale()),
    store,
    withTasks: options.withTasks !== false,
    habits: options.habits ?? (options.withTasks === false ? 'none' : 'all'),
    place: options.place ?? 'calendar',
    sourceIds: sources && new Set(sources),
    writable: new Set(calendarSources(store.data).flatMap(({ id, writable }) => (writable ? id : []))),
    nowHour,
    blocks: options.blocks ?? zonesShown(store),
  };
  const context = onlyHours ? asked : { ...asked, ...answer(() => hoursWithAll(asked, days)) };
  const { startHour, endHour, rowAt } = context;
  const heights = Array.from({ length: endHour - startHour }, (_, index) => rowAt(startHour + index));
  const { heads = days.length > 1, foot = days.length === 1 } = options;
  // Tells how wide a day is in what the whole grid has.
  const shape = days.length > 4 ? 'is-week' : days.length > 1 ? 'is-days' : '';
  const columns = makeDiv(
    `tg-days ${shape}`,
    days.map((each) => part(each, () => renderDayColumn(context, each))),
  );
  bindGridKeys(context, columns);
  // A screen reader leaves the arrow keys to it.
  columns.role = 'application';
  columns.ariaLabel = 'Hours';
  columns.ariaDescription = 'Arrow keys choose a time, and Enter makes something there.';
  const grid = makeDiv(
    'tg',
    makeDiv(
      'tg-top',
      // Each column says its day by itself.
      heads &&
        buildElement(
          'div',
          { class: `tg-heads ${shape}`, 'aria-hidden': 'true' },
          makeDiv('tg-gutter'),
          days.map(dayHead),
        ),
      part('all day', () => allDayBand(context, days, allDayRow)),
    ),
    makeDiv('tg-body', hourRows(heights, startHour, allHours), columns),
    foot && makeDiv('tg-foot', 'Click an empty stretch to put something there, or drag to draw how long.'),
  );
  grid.style.setProperty('--days', String(days.length));
  return grid;
}
