import './time-bar.css';
import {
  calendarCursorDay,
  calendarState,
  setCalendarCursor,
  showOnCalendar,
} from '#calendar/calendar-state.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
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

const steps = { day: 'day', '4day': '4 days', week: 'week', month: 'month' };

/** Whether a small screen shows the search and the choice of a view under the bar. */
let isUnfolded = false;

function shownChoice(): ViewChoice {
  const { view, layout } = calendarState();
  return view !== 'month' && layout === 'agenda' ? 'schedule' : view;
}

function viewButtons(rerender: () => void): HTMLElement {
  const shown = shownChoice();
  const choose = (choice: ViewChoice) => {
    const view = choice === 'schedule' ? 'week' : choice;
    noteViewChosen(view);
    showOnCalendar({ view, layout: choice === 'schedule' ? 'agenda' : 'schedule' });
    rerender();
  };
  const buttons = views.map(({ id, label }) =>
    buildElement(
      'button',
      {
        class: id === shown ? 'seg-b on' : 'seg-b',
        type: 'button',
        'aria-pressed': String(id === shown),
        onClick: () => choose(id),
      },
      label,
    ),
  );
  return buildElement('div', { class: 'seg-toggle cal-views', role: 'group', 'aria-label': 'View' }, buttons);
}

/** What stays in sight below the bar goes by its height, which follows from what is unfolded in it. */
function noteHeight(bar: HTMLElement): void {
  new ResizeObserver(([size]) => {
    const height = size?.borderBoxSize[0]?.blockSize;
    if (height) document.documentElement.style.setProperty('--cal-bar-h', `${height}px`);
  }).observe(bar);
}

/**
 * The bar on top of the calendar: what it shows, the ways through time, and what can be chosen about it. What is open in
 * it is in no plan: `redrawAll` draws it anew all the same.
 */
export function renderTimeBar(store: PlanStore, rerender: () => void, redrawAll: () => void): HTMLElement {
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
    viewButtons(rerender),
  );
  const says = isUnfolded ? 'Hide calendar choices' : 'Calendar choices';
  const fold = makeButton(
    'icon-btn cal-unfold',
    () => {
      isUnfolded = !isUnfolded;
      redrawAll();
    },
    '▾',
  );
  fold.title = says;
  fold.ariaLabel = says;
  fold.ariaExpanded = String(isUnfolded);

  return standingDiv(
    'cal-bar',
    [
      makeDiv(
        'cal-steps',
        step(-1, '‹', `Previous ${steps[view]}`),
        today,
        step(1, '›', `Next ${steps[view]}`),
      ),
      buildElement('h1', { class: 'cal-title' }, viewTitle(view, day)),
      fold,
      choices,
      renderCalendarGear(store, redrawAll),
    ],
    noteHeight,
  );
}
