import './time-bar.css';
import {
  type CalendarView,
  calendarCursorDay,
  calendarState,
  resetCalendarCursor,
  setCalendarCursor,
  showOnCalendar,
} from '#calendar/calendar-state.ts';
import { answer, Remembered } from '#foundation/reads.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { kept, part, standingDiv } from '#foundation/ui/parts.ts';
import { sayAloud } from '#foundation/ui/spoken.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderEventSearch } from './event-search.ts';
import { noteViewChosen } from './fit-view.ts';
import { endLeafing } from './mini-month.ts';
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
const isUnfolded = new Remembered(false);

/** The choice that is shown; none for a single day of the Schedule, from which both it and the hours can be gone to. */
function shownChoice(): ViewChoice | undefined {
  const { view, layout } = calendarState();
  if (layout === 'schedule' || view === 'month' || view === '4day') return view;
  return view === 'week' ? 'schedule' : undefined;
}

function viewButtons(shown: ViewChoice | undefined): HTMLElement {
  const choose = (choice: ViewChoice) => {
    const view = choice === 'schedule' ? 'week' : choice;
    noteViewChosen(view);
    showOnCalendar({ view, layout: choice === 'schedule' ? 'agenda' : 'schedule' });
  };
  const buttons = buildSegments('View', views, shown, choose);
  buttons.classList.add('cal-views');
  return buttons;
}

/** What stays in sight below the bar goes by its height, which follows from what is unfolded in it. */
function noteHeight(bar: HTMLElement): void {
  new ResizeObserver(([size]) => {
    const height = size?.borderBoxSize[0]?.blockSize;
    if (height) document.documentElement.style.setProperty('--cal-bar-h', `${height}px`);
  }).observe(bar);
}

/** The ways through time. They stay as they are while the view does, and keep the focus from step to step. */
const renderSteps = kept(
  () => 'steps',
  (view: CalendarView): HTMLElement => {
    // The focus stays on the button while the title beside it changes.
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
      endLeafing();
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

/** What the search looks for, and how many days are shown. */
const renderChoices = kept(
  () => 'choices',
  (store: PlanStore, shown: ViewChoice | undefined, isOpen: boolean): HTMLElement =>
    makeDiv(isOpen ? 'cal-choices is-open' : 'cal-choices', renderEventSearch(store), viewButtons(shown)),
);

/** The bar on top of the calendar: what it shows, the ways through time, and what can be chosen about it. */
export function renderTimeBar(store: PlanStore): HTMLElement {
  // A step through time leaves the bar as it is, but for its title.
  const view = answer(() => calendarState().view);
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
      renderChoices(store, answer(shownChoice), isOpen),
      renderCalendarGear(store),
    ],
    noteHeight,
  );
}
