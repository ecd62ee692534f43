import { recordById } from '#foundation/records.ts';
import { buildElement, type Child, setChildren } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { BeltBasis } from '#plan/planning/belt/belt-settings.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { taskPeekCard } from '#tasks/window/task-peek-card.ts';
import { taskWindowBody } from '#tasks/window/task-window-body.ts';
import { beltState } from './belt-state.ts';

const mostTitles = 8;

/**
 * The card on the page, and the function that fills it again. The hovered task changes too often to redraw the page for
 * it.
 */
let shown: { card: HTMLElement; fill: () => void } | undefined;
let hovered: readonly Task[] = [];

const heading = (text: string) => buildElement('h2', {}, text);
const quiet = (...words: Child[]) => buildElement('p', { class: 'pb-quiet' }, words);

function help(basis: BeltBasis): Child {
  const when = basis === 'due' ? 'due' : 'planned';
  const bold = (text: string) => buildElement('b', {}, text);
  const line = (...words: Child[]) => buildElement('p', { class: 'pb-detail-help' }, words);
  return [
    heading('Task'),
    quiet('Hover a block to see its task here; click one to keep it here.'),
    line(bold('Nearer'), ` = ${when} sooner. No date waits in the haze at the far end.`),
    line(
      ...[bold('Taller, further back'), ' = higher impact. '],
      ...[bold('Color'), ' = pillar. '],
      ...[bold('A pin'), ' = Priority Pin.'],
    ),
    line(
      'Drag a block along the belt to change its date, across to change its impact, or into Done, the Someday crate or the wastebasket. A pin stamp means a Priority Pin; a calendar stamp means it has a deadline.',
    ),
    line(
      ...[bold('By keyboard'), ': arrows go from block to block. Hold '],
      ...[buildElement('kbd', {}, 'Alt'), ' and press them to carry a block, let go to put it down. '],
      ...[buildElement('kbd', {}, 'Delete'), ' throws it away.'],
    ),
  ];
}

function stackList(tasks: readonly Task[]): Child {
  const more = tasks.length - mostTitles;
  return [
    heading(`${tasks.length} tasks here`),
    quiet('Too many in one stretch to show each. Click to list them.'),
    buildElement(
      'ul',
      { class: 'pb-detail-list' },
      tasks.slice(0, mostTitles).map(({ title }) => buildElement('li', { class: 'pb-detail-li' }, title)),
    ),
    more > 0 && quiet(`and ${more} more`),
  ];
}

function editor(store: PlanStore, task: Task): Child {
  const letGo = () => {
    beltState.selectedId = undefined;
    beltState.stage?.markSelected(undefined);
    shown?.fill();
  };
  return taskWindowBody(store, task, {
    layout: 'narrow',
    close: letGo,
    gone: letGo,
    openFull: () => openScreen('openTaskWindow', store, task.id),
  });
}

/** The card beside the belt. It shows the hovered task, or otherwise an editor for the selected task. */
export function renderBeltDetail(store: PlanStore, basis: BeltBasis): HTMLElement {
  const card = buildElement('section', { class: 'planner-card pb-detail', 'aria-label': 'Task' });
  const taskOf = (id: string | undefined) => recordById(store.data.tasks, id);
  const content = (): Child => {
    const tasks = hovered.flatMap(({ id }) => taskOf(id) ?? []);
    const selected = taskOf(beltState.selectedId);
    const [first] = tasks;
    if (tasks.length > 1) return stackList(tasks);
    if (first) return [taskPeekCard(store, first), quiet('Click the block to edit it here.')];
    return selected ? editor(store, selected) : help(basis);
  };
  shown = { card, fill: effect(card, () => setChildren(card, content())) };
  return card;
}

/** Shows the hovered tasks in the card, unless the person is typing there. The selected task keeps its editor. */
export function hoverInDetail(under: readonly Task[]): void {
  if (!shown || shown.card.contains(document.activeElement)) return;
  const tasks = under.length === 1 && under[0]?.id === beltState.selectedId ? [] : under;
  if (tasks[0] === hovered[0] && tasks.length === hovered.length) return;
  hovered = tasks;
  shown.fill();
}

/** Forgets the card, when its page is left. */
export function forgetDetail(): void {
  shown = undefined;
  hovered = [];
}

/** Whether the card can be seen. In a small window, it is below the belt. */
export function isDetailInSight(): boolean {
  return !!shown && shown.card.getBoundingClientRect().top < window.innerHeight - 100;
}

/** Selects a task, so that the card shows it until another one is selected. */
export function selectInDetail(id: string): void {
  beltState.selectedId = id;
  beltState.stage?.markSelected(id);
  hovered = [];
  shown?.fill();
}
