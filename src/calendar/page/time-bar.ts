import './time-bar.css';
import {
  calendarCursorDay,
  calendarState,
  setCalendarCursor,
  showOnCalendar,
} from '#calendar/calendar-state.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderEventSearch } from './event-search.ts';
import { noteViewChosen } from './fit-view.ts';
import { renderCalendarGear } from './page-settings.ts';
import { stepFrom, viewTitle } from './shown-days.ts';

const views = [
  { id: 'day', label: 'Day' },
  { id: '4day', label: '4 days' },
  { id: 'week', label: 'Week' },
  { id: 'month', label: 'Month' },
  { id: 'schedule', label: 'Schedule' },
] as const;

type ViewChoice = (typeof views)[number]['id'];

/** Whether a small screen shows the search and the choice of a view under the bar. */
let isUnfolded = false;

function shownChoice(): ViewChoice {
  const { view, layout } = calendarState();
  return view !== 'month' && layout === 'agenda' ? 'schedule' : view;
}

function viewSelect(rerender: () => void): HTMLElement {
  return selectControl('View', shownChoice(), views, (choice) => {
    const view = choice === 'schedule' ? 'week' : choice;
    noteViewChosen(view);
    showOnCalendar({ view, layout: choice === 'schedule' ? 'agenda' : 'schedule' });
    rerender();
  });
}

/** The bar on top of the calendar: what it shows, the ways through time, and what can be chosen about it. */
export function renderTimeBar(store: PlanStore, rerender: () => void): HTMLElement {
  const { view } = calendarState();
  const day = calendarCursorDay();
  const step = (direction: 1 | -1, mark: string, label: string) => {
    const button = makeButton(
      'icon-btn cal-step',
      () => {
        setCalendarCursor(stepFrom(view, day, direction));
        rerender();
      },
      mark,
    );
    button.ariaLabel = label;
    button.title = label;
    return button;
  };
  const today = makeButton(
    'mini-btn cal-today',
    () => {
      showOnCalendar({ cursor: undefined });
      rerender();
    },
    'Today',
  );

  const choices = makeDiv(
    isUnfolded ? 'cal-choices is-open' : 'cal-choices',
    renderEventSearch(store, rerender),
    viewSelect(rerender),
  );
  const says = isUnfolded ? 'Hide calendar choices' : 'Calendar choices';
  const fold = makeButton(
    'icon-btn cal-unfold',
    () => {
      isUnfolded = !isUnfolded;
      rerender();
    },
    '▾',
  );
  fold.title = says;
  fold.ariaLabel = says;
  fold.ariaExpanded = String(isUnfolded);

  return makeDiv(
    'cal-bar',
    makeDiv('cal-steps', step(-1, '‹', 'Back'), today, step(1, '›', 'Forward')),
    buildElement('h1', { class: 'cal-title' }, viewTitle(view, day)),
    fold,
    choices,
    renderCalendarGear(store, rerender),
  );
}
