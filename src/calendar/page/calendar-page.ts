import './calendar-page.css';
import { calendarCursorDay, calendarState, setCalendarCursor } from '#calendar/calendar-state.ts';
import { scrollToBeginning } from '#calendar/grid/grid-scrolls.ts';
import { renderTimeGrid } from '#calendar/grid/time-grid.ts';
import { readShownDays } from '#calendar/read-shown-days.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { computed } from '#foundation/signals.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderDayCells } from './day-cells.ts';
import { renderDayList } from './day-list.ts';
import { fitViewToWidth } from './fit-view.ts';
import { inviteToGoogle } from './google-invitation.ts';
import { columnsOf, monthDaysShown } from './shown-days.ts';
import { renderTaskPanel } from './task-panel.ts';
import { renderTimeBar } from './time-bar.ts';
import { pageHeight } from './window-height.ts';

// The height of what is above the hours, in pixels, and the number of full-height hours in a day: the night hours have
// half the height.
const aboveHours = 144;
const dayHeads = 44;
const rowsOfDay = 20.5;

/** The height of an hour, in pixels. A day fills the page unless its hours would be too low to read. */
function hourHeight(columns: number): number {
  const room = pageHeight() - aboveHours - (columns > 1 ? dayHeads : 0);
  return Math.max(isPhoneWidth() ? 46 : 44, Math.floor(room / rowsOfDay));
}

function renderHours(store: PlanStore, days: readonly DayKey[]): HTMLElement {
  return renderTimeGrid(store, days[0] ?? calendarCursorDay(), {
    days,
    heads: days.length > 1,
    foot: false,
    allHours: true,
    allDayRow: true,
    withTasks: store.data.settings.calendarTasks !== false,
    place: 'calendar',
    row: hourHeight(days.length),
  });
}

type Shape = 'month' | 'week' | 'list' | 'hours';

function shapeShown(): Shape {
  const { view, layout } = calendarState();
  if (view === 'month') return 'month';
  if (layout === 'schedule' || view === '4day') return 'hours';
  return view === 'week' ? 'week' : 'list';
}

// The scroll position of one layout means nothing in another.
let shapeBefore: Shape | undefined;

function renderBody(store: PlanStore): HTMLElement {
  const day = calendarCursorDay();
  const shape = shapeShown();
  const days =
    shape === 'month' ? monthDaysShown(store.data, day) : columnsOf(store.data, calendarState().view, day);
  readShownDays(store, days);
  const draw = () => {
    if (shape === 'list') return renderDayList(store, day);
    if (shape !== 'hours') return renderDayCells(store, shape);
    return renderHours(store, days);
  };
  const body = draw();
  if (shapeBefore && shape !== shapeBefore) {
    queueMicrotask(() => {
      const main = body.closest('main');
      if (main) scrollToBeginning(main);
    });
  }
  shapeBefore = shape;
  return body;
}

/** The calendar page: a day, several days, a week or a month, with the task panel beside it. */
export function renderCalendarPage({
  store,
  query,
  sync,
}: Pick<PageContext, 'store' | 'query' | 'sync'>): HTMLElement {
  followAddress(query);
  fitViewToWidth();
  // On a new device the account's plan comes first, because Google may already be connected there.
  if (computed(() => !sync?.configured || sync.facts.lastSyncedAt !== null)) inviteToGoogle(store);
  // Moving to another period doesn't redraw the page itself.
  const shape = computed(() => {
    const { view, layout } = calendarState();
    return `is-${view} ${view !== 'month' && layout === 'agenda' ? 'is-agenda' : 'is-grid'}`;
  });
  return makeDiv(
    `view cal-page ${shape}`,
    part('bar', () => renderTimeBar(store)),
    makeDiv(
      'cal-main',
      part('body', () => renderBody(store)),
      computed(() => store.data.settings.calendarTaskPanel !== false) &&
        part('tasks', () => renderTaskPanel(store)),
    ),
  );
}

// The day in the address is opened once. After that, the person is free to go elsewhere.
let dayOfAddress = '';

function followAddress(query: string): void {
  if (query !== dayOfAddress && /^\d{4}-\d{2}-\d{2}$/.test(query)) setCalendarCursor(query);
  dayOfAddress = query;
}
onLeavePage(() => followAddress(''));
