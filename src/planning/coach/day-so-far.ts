import './day-so-far.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';
import { decideWithUndo, type QuickDecision } from '#planning/decisions/decide.ts';
import { registerFollowedWindow } from '#planning/followed-window.ts';
import { openPlanning } from '#planning/planner-state.ts';
import type { PlanningContext } from '#planning/planning-context.ts';

// A look back at the day in the evening: which tasks are done, and a decision about each of the others.

/** The day that is looked back on while the window is open. It stays the same after midnight. */
const dayShown = new Signal<DayKey | undefined>(undefined);

function openRow({ store }: PlanningContext, { id, title }: Task, isOver: boolean): HTMLElement {
  const act = (label: string, decision: QuickDecision) => {
    const button = makeButton('mini-btn', () => decideWithUndo(store, id, decision), label);
    button.ariaLabel = `${label}: ${title}`;
    return button;
  };
  return buildElement(
    'li',
    { dataset: { record: `task:${id}` } },
    makeSpan('dsf-title', title),
    makeDiv(
      'dsf-acts',
      act('✓ Mark done', 'done'),
      isOver ? act('Today', 'today') : act('Tomorrow', 'tomorrow'),
    ),
  );
}

function renderDaySoFar(context: PlanningContext, close: () => void): HTMLElement {
  const { store } = context;
  const today = todayKey();
  const day = dayShown.value ?? today;
  const isOver = day < today;
  const tasks = tasksOfDay(store.data, day);
  const done = tasks.filter(({ status }) => status === 'done');
  const open = tasks.filter(({ status }) => status === 'open');
  const closeButton = makeButton('icon-btn key-sheet-x', close, '×');
  closeButton.ariaLabel = 'Close';
  const planNext = () => {
    dayShown.value = undefined;
    openPlanning(store, 'today', isOver ? today : addDays(today, 1));
  };
  return makeDiv(
    'dsf-in',
    buildElement(
      'header',
      { class: 'key-sheet-head' },
      buildElement('h2', null, 'Your day so far'),
      closeButton,
    ),
    buildElement(
      'p',
      { class: 'dsf-count' },
      buildElement('b', null, `${done.length} of ${done.length + open.length}`),
      ' done',
    ),
    done.length > 0 &&
      buildElement(
        'ul',
        { class: 'dsf-done' },
        done.map(({ title }) => buildElement('li', null, `✓ ${title}`)),
      ),
    open.length > 0 && [
      buildElement('h3', { class: 'dsf-heading' }, 'Still open'),
      buildElement(
        'ul',
        { class: 'dsf-open' },
        open.map((task) => openRow(context, task, isOver)),
      ),
    ],
    makeDiv(
      'key-sheet-foot',
      makeButton('mini-btn', close, 'Close'),
      makeButton('mini-btn is-main', planNext, isOver ? 'Plan today' : 'Plan tomorrow'),
    ),
  );
}

registerFollowedWindow({
  backdrop: 'key-sheet-back dsf',
  card: 'key-sheet',
  label: () => 'Your day so far',
  isOpen: () => dayShown.value !== undefined,
  close() {
    dayShown.value = undefined;
  },
  draw: renderDaySoFar,
});

/** Opens the window with today's done and open tasks. */
export function openDaySoFar(): void {
  dayShown.value = todayKey();
}
