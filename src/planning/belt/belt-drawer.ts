import { followPointer } from '#calendar/grid/follow-pointer.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import type { Task } from '#plan/document/task-types.ts';
import { beltPositionToDays, dayToBeltPosition, describeBeltDate } from '#plan/planning/belt/belt-days.ts';
import type { BeltDrop } from '#plan/planning/belt/belt-drops.ts';
import { beltImpactRows } from '#plan/planning/belt/belt-settings.ts';
import { beltDateOf, beltDaysUntil, beltImpactOf } from '#plan/planning/belt/belt-tasks.ts';
import { plannerCard } from '#planning/planner-card.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyBeltDrop } from './apply-drop.ts';
import type { BeltLook } from './belt-block.ts';
import { taskHue } from './belt-scene.ts';
import { beltState, type DrawerKind, openDrawers } from './belt-state.ts';
import { beltMiniBox } from './mini-box.ts';

const dragPx = 5;

const drawers = {
  someday: {
    title: 'Someday',
    hint: 'Drag a box onto the belt to bring it back.',
    does: 'bring it back',
    empty: 'Nothing in Someday',
  },
  done: {
    title: 'Done today',
    hint: 'Drag a box onto the belt to reopen it.',
    does: 'reopen it',
    empty: 'Nothing done today',
  },
} as const satisfies Record<DrawerKind, object>;

function dropWords(drop: BeltDrop | undefined, look: BeltLook): string {
  if (drop?.to === 'trash') return 'Delete (to the Trash)';
  if (drop?.to === 'done') return 'Mark done';
  if (drop?.to !== 'belt') return 'Drop it on the belt';
  const label = beltImpactRows.find(({ id }) => id === drop.impact)?.label;
  return `${describeBeltDate(look.basis, beltPositionToDays(drop.place), look.today)} · ${label}`;
}

/** Makes a row draggable onto the belt, or into the wastebasket. */
function bindRowDrag(
  row: HTMLElement,
  box: SVGElement,
  kind: DrawerKind,
  look: BeltLook,
  act: { readonly select: () => void; readonly drop: (drop: BeltDrop) => void },
): void {
  let isCarried = false;
  row.addEventListener('pointerdown', (press) => {
    if (press.button !== 0 || !press.isPrimary) return;
    isCarried = false;
    const words = makeSpan('pb-sd-ghost-t');
    const ghost = makeDiv('pb-sd-ghost', box.cloneNode(true), words);
    let drop: BeltDrop | undefined;
    followPointer(press, {
      begins: (dx, dy) => {
        if (Math.hypot(dx, dy) < dragPx) return false;
        document.body.append(ghost);
        row.classList.add('is-dragging');
        return true;
      },
      onHold: () => row.classList.add('is-dragging'),
      onMove: (at) => {
        const { stage } = beltState;
        const under = stage?.dropAt(at);
        const isTaken = under && under.to !== 'someday' && !(under.to === 'done' && kind === 'done');
        drop = isTaken ? under : undefined;
        stage?.showTarget(drop);
        words.textContent = dropWords(drop, look);
        ghost.style.translate = `${at.clientX - 16}px ${at.clientY - 18}px`;
      },
      onEnd: (isBegun, isDone) => {
        ghost.remove();
        row.classList.remove('is-dragging');
        if (!isBegun) return;
        isCarried = true;
        beltState.stage?.clear();
        if (isDone && drop) act.drop(drop);
      },
    });
  });
  row.addEventListener('click', () => {
    if (!isCarried) act.select();
    isCarried = false;
  });
}

/** The list of the tasks in a crate, from which they can be put back onto the belt. */
export function renderBeltDrawer(
  kind: DrawerKind,
  store: PlanStore,
  tasks: readonly Task[],
  look: BeltLook,
  select: (taskId: string) => void,
): HTMLElement {
  const { title, hint, does, empty } = drawers[kind];
  const drawRow = (task: Task): HTMLElement => {
    const impact = beltImpactOf(task);
    const label = beltImpactRows.find(({ id }) => id === impact)?.label;
    const box = beltMiniBox(taskHue(store.data, task), impact);
    const row = buildElement(
      'div',
      {
        class: 'pb-sd-row',
        role: 'button',
        tabIndex: 0,
        'aria-label': `${task.title}. Drag onto the belt to ${does}.`,
        'aria-keyshortcuts': 'Alt+ArrowLeft Alt+ArrowRight Delete',
        dataset: { record: `${kind}:${task.id}` },
      },
      box,
      makeDiv(
        'pb-drawer-words',
        makeSpan('one-line', task.title),
        makeSpan('pb-drawer-meta', impact === 'none' ? 'No impact set' : `${label} impact`),
      ),
    );
    const drop = (to: BeltDrop) => applyBeltDrop(store, [task], to, look);
    bindRowDrag(row, box, kind, look, { select: () => select(task.id), drop });
    row.addEventListener('keydown', (event) => {
      const { key, altKey } = event;
      const days = beltDaysUntil(beltDateOf(task, look.basis), look.today);
      if (key === 'Enter' || key === ' ') select(task.id);
      else if (key === 'Delete' || key === 'Backspace') drop({ to: 'trash' });
      else if (altKey && (key === 'ArrowLeft' || key === 'ArrowRight')) {
        const place = dayToBeltPosition(days);
        drop({ to: 'belt', place, from: place, impact });
      } else return;
      event.preventDefault();
      event.stopPropagation();
    });
    return row;
  };
  const close = makeButton(
    'icon-btn',
    () => {
      openDrawers[kind].value = false;
    },
    '×',
  );
  close.ariaLabel = `Close ${title}`;
  return plannerCard(
    `pb-drawer is-${kind}`,
    `${title} · ${tasks.length}`,
    close,
    buildElement('p', { class: 'pb-quiet' }, hint),
    tasks.length ? makeDiv('pb-drawer-list', tasks.map(drawRow)) : emptyText(empty),
  );
}
