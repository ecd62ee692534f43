import './day-so-far.css';
import { addDays, todayKey } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';
import { registerFollowedWindow } from '#planning/followed-window.ts';
import { openPlanning } from '#planning/planner-state.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { planTask } from '#tasks/change-task.ts';
import { setTaskDone } from '#tasks/row/tick-press.ts';

// A look back at the day: which tasks are done, and a decision about each of the others.

const isOpen = new Signal(false);

function openRow({ store }: PlanningContext, { id, title }: Task): HTMLElement {
  const act = (label: string, press: () => void) => {
    const button = makeButton('mini-btn', press, label);
    button.ariaLabel = `${label}: ${title}`;
    return button;
  };
  return buildElement(
    'li',
    { dataset: { record: `task:${id}` } },
    makeSpan('dsf-title', title),
    makeDiv(
      'dsf-acts',
      act('✓ Mark done', () => setTaskDone(store, id)),
      act('Tomorrow', () => planTask(store, id, addDays(todayKey(), 1), null)),
    ),
  );
}

function renderDaySoFar(context: PlanningContext, close: () => void): HTMLElement {
  const { store } = context;
  const tasks = tasksOfDay(store.data, todayKey());
  const done = tasks.filter(({ status }) => status === 'done');
  const open = tasks.filter(({ status }) => status === 'open');
  const closeButton = makeButton('icon-btn key-sheet-x', close, '×');
  closeButton.ariaLabel = 'Close';
  const planTomorrow = () => {
    close();
    openPlanning(store, 'today', addDays(todayKey(), 1));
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
        open.map((task) => openRow(context, task)),
      ),
    ],
    makeDiv(
      'key-sheet-foot',
      makeButton('mini-btn', close, 'Close'),
      makeButton('mini-btn is-main', planTomorrow, 'Plan tomorrow'),
    ),
  );
}

registerFollowedWindow({
  backdrop: 'key-sheet-back dsf',
  card: 'key-sheet',
  label: () => 'Your day so far',
  isOpen: () => isOpen.value,
  close() {
    isOpen.value = false;
  },
  draw: renderDaySoFar,
});

/** Opens the window with today's done and open tasks. */
export function openDaySoFar(): void {
  isOpen.value = true;
}
