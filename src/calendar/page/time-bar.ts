import './time-bar.css';
import {
  type CalendarView,
  calendarCursorDay,
  calendarState,
  resetCalendarCursor,
  setCalendarCursor,
  showOnCalendar,
} from '#calendar/calendar-state.ts';
import { computed, Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { memo, part, standingDiv } from '#foundation/ui/parts.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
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

const steps = { day: 'day', '4day': '4 days', week: 'week', month: 'month' };

/** Whether the search and the view menu are shown in the bar. */
const isUnfolded = new Signal(false);

/** The selected view in the menu. A single day of the Schedule is no view of its own. */
function shownChoice(): ViewChoice | 'schedule day' {
  const { view, layout } = calendarState();
  if (view === 'month' || layout === 'schedule') return view;
  return view === 'week' ? 'schedule' : 'schedule day';
}

function viewMenu(shown: ReturnType<typeof shownChoice>): HTMLElement {
  const select = selectControl('View', shown, views, (choice) => {
    const view = choice === 'schedule' ? 'week' : choice;
    noteViewChosen(view);
    showOnCalendar({ view, layout: choice === 'schedule' ? 'agenda' : 'schedule' });
  });
  if (shown === 'schedule day') {
    // Looks like the Schedule, which can still be chosen to return from the day.
    select.append(buildElement('option', { value: shown, hidden: true, selected: true }, 'Schedule'));
  }
  return select;
}

/**
 * Measures the height of the bar for what stays in sight below it. The height depends on what is expanded in the bar.
 */
function noteHeight(bar: HTMLElement): void {
  new ResizeObserver(([size]) => {
    const height = size?.borderBoxSize[0]?.blockSize;
    if (height) document.documentElement.style.setProperty('--cal-bar-h', `${height}px`);
  }).observe(bar);
}

/** The buttons for moving through time. They are only redrawn when the view changes, so they keep the focus. */
const renderSteps = memo(
  () => 'steps',
  (view: CalendarView): HTMLElement => {
    // Since the focus stays on the button, the new title has to be read out.
    const sayWhere = () => sayAloud(() => bar.closest('.cal-page')?.querySelector('h1')?.textContent);
    const step = (direction: 1 | -1, mark: string, label: string) => {
      const button = makeButton(
        'cal-step icon-btn',
        () => {
          setCalendarCursor(stepFrom(view, calendarCursorDay(), direction));
          sayWhere();
        },
        mark,
      );
      button.ariaLabel = label;
      button.title = label;
      return button;
    };
    const toToday = () => {
      resetCalendarCursor();
      sayWhere();
    };
    const bar = makeDiv(
      'cal-steps',
      step(-1, '‹', `Previous ${steps[view]}`),
      makeButton('mini-btn cal-today', toToday, 'Today'),
      step(1, '›', `Next ${steps[view]}`),
    );
    return bar;
  },
);

/** The search field and the view menu. */
const renderChoices = memo(
  () => 'choices',
  (store: PlanStore, shown: ReturnType<typeof shownChoice>, isOpen: boolean): HTMLElement =>
    makeDiv(isOpen ? 'cal-choices is-open' : 'cal-choices', renderEventSearch(store), viewMenu(shown)),
);

/** The bar at the top of the calendar: its title, the buttons for moving through time, the search and the view menu. */
export function renderTimeBar(store: PlanStore): HTMLElement {
  // With `computed`, moving through time only redraws the title.
  const view = computed(() => calendarState().view);
  const isOpen = isUnfolded.value;
  const says = isOpen ? 'Hide calendar choices' : 'Calendar choices';
  const fold = makeButton(
    'cal-unfold icon-btn',
    () => {
      isUnfolded.value = !isOpen;
    },
    '▾',
  );
  fold.title = says;
  fold.ariaLabel = says;
  fold.ariaExpanded = String(isOpen);
  return standingDiv(
    'cal-bar',
    [
      renderSteps(view),
      part('title', () => buildElement('h1', { class: 'cal-title' }, viewTitle(view, calendarCursorDay()))),
      fold,
      renderChoices(store, computed(shownChoice), isOpen),
      renderCalendarGear(store),
    ],
    noteHeight,
  );
}
