import './calendar-page.css';
import { calendarCursorDay, calendarState } from '#calendar/calendar-state.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { afterChange, part } from '#foundation/ui/parts.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderDayCells } from './day-cells.ts';
import { renderDayList } from './day-list.ts';
import { fitViewToWidth } from './fit-view.ts';
import { columnsOf } from './shown-days.ts';
import { renderTaskPanel } from './task-panel.ts';
import { renderTimeBar } from './time-bar.ts';
import { followHeight } from './window-height.ts';

function renderBody(store: PlanStore, rerender: () => void): HTMLElement {
  const { view } = calendarState();
  if (view === 'month') return renderDayCells(store, 'month', rerender);
  if (view === 'day') return renderDayList(store, calendarCursorDay(), rerender);
  return renderDayCells(store, 'week', rerender);
}

/** The calendar: a day, some days, a week or a month of what the plan holds, with the tasks that wait beside it. */
export function renderCalendarPage(store: PlanStore, redrawAll: () => void): HTMLElement {
  const rerender = afterChange(redrawAll);
  fitViewToWidth();
  const { view, layout } = calendarState();
  const page = makeDiv(
    `view cal-page is-${view} ${view !== 'month' && layout === 'agenda' ? 'is-agenda' : 'is-grid'}`,
    part('bar', () => renderTimeBar(store, rerender)),
    makeDiv(
      'cal-main',
      part('body', () => renderBody(store, rerender)),
      store.data.settings.calendarTaskPanel !== false &&
        part('tasks', () =>
          renderTaskPanel(store, rerender, columnsOf(store.data, view, calendarCursorDay())),
        ),
    ),
  );
  followHeight(page, rerender);
  return page;
}

registerPages({ calendar: ({ store, rerender }) => renderCalendarPage(store, rerender) });
