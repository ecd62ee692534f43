import './time-grid.css';
import './grid-scrolls.ts';
import { zonesShown } from '#calendar/zones/zones-shown.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { clockTextOfHours, dayNameShort, dayNumber, todayKey } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement, makeDiv, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { memo, part } from '#foundation/ui/parts.ts';
import { textScale } from '#foundation/ui/text-scale.ts';
import { calendarSources } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { allDayBand } from './all-day-band.ts';
import { hoursWithAll, renderDayColumn } from './day-column.ts';
import { bindUntimedDrop } from './drop-on-day.ts';
import { gridGeometry, isNightHour } from './grid-geometry.ts';
import { bindTimeGridKeys } from './grid-keys.ts';
import type { TimeGridContext, TimeGridOptions } from './time-grid-context.ts';

function dayHead(store: PlanStore, day: DayKey): HTMLElement {
  const head = makeDiv(
    day === todayKey() ? 'tg-head is-today' : 'tg-head',
    makeSpan('tg-head-name', dayNameShort(day)),
    makeSpan('tg-head-day', dayNumber(day)),
  );
  bindUntimedDrop(store, head, day);
  return head;
}

/** The hour labels and lines, which run through all days. They stay when the days change. */
const hourRows = memo(
  () => 'hours',
  (heights: readonly number[], startHour: number, isNightLow: boolean): HTMLElement =>
    makeDiv(
      'tg-hours',
      heights.map((height, index) => {
        const hour = startHour + index;
        const row = makeDiv(
          isNightLow && isNightHour(hour) ? 'tg-hour is-night' : 'tg-hour',
          // Hidden from screen readers, because each item says its own time.
          makeSign('tg-hour-label', clockTextOfHours(hour)),
        );
        row.style.height = `${height}px`;
        return row;
      }),
    ),
);

/** A grid of hours with one or more days side by side, showing everything that happens on them. */
export function renderTimeGrid(store: PlanStore, day: DayKey, options: TimeGridOptions = {}): HTMLElement {
  const { days = [day], allDayRow = false, allHours = false, sources } = options;
  const asked: TimeGridContext = {
    ...gridGeometry(options, textScale()),
    store,
    withTasks: options.withTasks !== false,
    passes: options.passes ?? (() => true),
    habits: options.habits ?? (options.withTasks === false ? 'none' : 'all'),
    place: options.place ?? 'calendar',
    sourceIds: sources && new Set(sources),
    writable: new Set(calendarSources(store.data).flatMap(({ id, writable }) => (writable ? id : []))),
    blocks: options.blocks ?? zonesShown(store),
  };
  const context = allHours ? asked : { ...asked, ...computed(() => hoursWithAll(asked, days)) };
  const { startHour, endHour, rowAt } = context;
  const heights = Array.from({ length: endHour - startHour }, (_, index) => rowAt(startHour + index));
  const { heads = days.length > 1, foot = days.length === 1 } = options;
  // This class tells the style sheet how wide a day is in relation to the whole grid.
  const shape = days.length > 4 ? 'is-week' : days.length > 1 ? 'is-days' : '';
  const columns = makeDiv(
    `tg-days ${shape}`,
    days.map((each) => part(each, () => renderDayColumn(context, each))),
  );
  bindTimeGridKeys(context, columns);
  // With this role, screen readers pass the arrow keys on to the grid.
  columns.role = 'application';
  columns.ariaLabel = 'Hours';
  columns.ariaDescription = 'Arrow keys choose a time, and Enter makes something there.';
  const grid = makeDiv(
    'tg',
    makeDiv(
      'tg-top',
      // Hidden from screen readers, because each column has its day as its name.
      heads &&
        buildElement(
          'div',
          { class: `tg-heads ${shape}`, 'aria-hidden': 'true' },
          makeDiv('tg-gutter'),
          days.map((each) => dayHead(store, each)),
        ),
      part('all day', () => allDayBand(context, days, allDayRow)),
    ),
    makeDiv('tg-body', hourRows(heights, startHour, allHours), columns),
    foot && makeDiv('tg-foot', 'Click an empty stretch to put something there, or drag to draw how long.'),
  );
  grid.style.setProperty('--days', String(days.length));
  return grid;
}
