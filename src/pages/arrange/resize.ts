import './resize.css';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import type { BlockPlace } from '#pages/block-kinds.ts';
import { editableLayout } from '#pages/engine/editable-target.ts';
import type { Dashboard, DashboardRow } from '#plan/document/layout-types.ts';
import { resplitSpans, spanOf } from '#plan/pages/column-widths.ts';
import { heightText, nearestRowStop } from '#plan/pages/layout-choices.ts';
import { setLayoutRowHeight } from '#plan/pages/layout-edits.ts';
import { followPress } from './follow-press.ts';

// A press that moves the pointer by fewer pixels than this changes nothing.
const slack = 3;
const lowestRow = 80;
const widestShare = 0.88;

let tip: HTMLElement | undefined;

/** Shows the new size beside the pointer. */
function showTip(text: string, { clientX, clientY }: PointerEvent): void {
  tip ??= makeDiv('resize-tip');
  if (!tip.isConnected) document.body.append(tip);
  tip.textContent = text;
  tip.hidden = false;
  tip.style.translate = `${clientX + 14}px ${clientY - 30}px`;
}

/** A drawn row that can be resized. */
interface SizedRow {
  readonly grid: HTMLElement;
  readonly row: DashboardRow;
  /** Changes the stored row, as one step to undo. */
  change(label: string, edit: (row: DashboardRow, layout: Dashboard) => void): void;
}

/** One drag of a handle. The row is resized on the screen during the drag, and stored at the end. */
interface Resizing {
  /** How far the pointer has moved in the direction of the resizing, in pixels. */
  travel(event: PointerEvent): number;
  /** Resizes the row on the screen to the pointer, and returns the name of the new size. */
  follow(event: PointerEvent): string;
  /** Restores the sizes that the row had before the drag. This is needed because an unchanged row isn't redrawn. */
  putBack(): void;
  store(): void;
}

function makeHandle(
  className: string,
  title: string,
  { grid }: SizedRow,
  begin: (press: PointerEvent) => Resizing,
  reset: () => void,
): HTMLElement {
  return buildElement('div', {
    class: `resize-handle ${className}`,
    title,
    // Keeps the press from selecting text or starting another drag.
    onMouseDown: (event) => event.preventDefault(),
    onDblClick: reset,
    onPointerDown: (press) => {
      const handle = press.currentTarget as HTMLElement;
      if (press.button !== 0 || handle.classList.contains('is-idle')) return;
      const { travel, follow, putBack, store } = begin(press);
      let hasMoved = false;
      grid.classList.add('is-resizing');
      handle.setPointerCapture(press.pointerId);
      const move = (event: PointerEvent) => {
        hasMoved ||= Math.abs(travel(event)) >= slack;
        if (hasMoved) showTip(follow(event), event);
      };
      followPress(press, move, () => {
        grid.classList.remove('is-resizing');
        if (tip) tip.hidden = true;
        if (!hasMoved) return;
        putBack();
        store();
      });
    },
  });
}

/** The handle between a drawn column and the next one. */
function columnHandle(sized: SizedRow, left: HTMLElement, right: HTMLElement, index: number): HTMLElement {
  const { row, change } = sized;
  const spans = row.columns.map(spanOf);
  const storeSpans = (next: readonly number[]) =>
    change('Resized columns', ({ columns }) => {
      for (const [at, column] of columns.entries()) column.span = next[at] ?? 1;
    });
  const begin = (press: PointerEvent): Resizing => {
    const from = left.getBoundingClientRect().left;
    const width = right.getBoundingClientRect().right - from;
    const unitsOf = ({ style }: HTMLElement) => Number(style.getPropertyValue('--units'));
    const ofLeft = unitsOf(left);
    const units = ofLeft + unitsOf(right);
    const show = (leftUnits: number) => {
      left.style.setProperty('--units', String(leftUnits));
      right.style.setProperty('--units', String(units - leftUnits));
    };
    let next = spans;
    return {
      travel: ({ clientX }) => clientX - press.clientX,
      follow({ clientX }) {
        const ratio = Math.min(widestShare, Math.max(1 - widestShare, (clientX - from) / width));
        show(units * ratio);
        next = resplitSpans(spans, index, ratio);
        return next.join(' : ');
      },
      putBack: () => show(ofLeft),
      store: () => storeSpans(next),
    };
  };
  const title = 'Drag to change the widths · double-click to make them even';
  const handle = makeHandle('is-column', title, sized, begin, () => storeSpans(spans.map(() => 1)));
  // On a narrow page, the next column can be below this one, and the two don't share a width.
  handle.addEventListener('pointerenter', () =>
    handle.classList.toggle('is-idle', right.offsetTop > left.offsetTop),
  );
  return handle;
}

/** The handle at the bottom of a row. */
function rowHandle(sized: SizedRow): HTMLElement {
  const { grid, change } = sized;
  const storeHeight = (pixels: number) =>
    change('Resized the row', ({ id }, layout) => setLayoutRowHeight(layout, id, pixels));
  const begin = (press: PointerEvent): Resizing => {
    // The columns share this height, even if they are in several lines.
    const from = grid.querySelector('.dash-col')?.clientHeight ?? 0;
    const wasPinned = grid.classList.contains('is-pinned');
    const pinnedTo = grid.style.getPropertyValue('--row-h');
    let next = 0;
    return {
      travel: ({ clientY }) => clientY - press.clientY,
      follow({ clientY }) {
        const height = Math.max(lowestRow, from + clientY - press.clientY);
        grid.classList.add('is-pinned');
        grid.style.setProperty('--row-h', `${height}px`);
        next = nearestRowStop(height);
        return heightText(next);
      },
      putBack() {
        grid.classList.toggle('is-pinned', wasPinned);
        grid.style.setProperty('--row-h', pinnedTo);
      },
      store: () => storeHeight(next),
    };
  };
  const title = 'Drag to change the height · double-click for Auto';
  return makeHandle('is-row', title, sized, begin, () => storeHeight(0));
}

/** Lets the columns and the height of a row be resized by dragging. */
export function attachResizeHandles(
  grid: HTMLElement,
  page: BlockPlace & { layout: Dashboard },
  row: DashboardRow,
): void {
  const { store, layout } = page;
  const rowIndex = layout.rows.indexOf(row);
  const sized: SizedRow = {
    grid,
    row,
    change(label, edit) {
      store.batch(label, () => {
        const target = editableLayout(page);
        store.editDashboard(target.id, (stored) => {
          // If the page is being stored for the first time, the stored rows are the same but have new ids.
          const same = target === layout ? recordById(stored.rows, row.id) : stored.rows[rowIndex];
          if (same) edit(same, stored);
        });
      });
    },
  };
  grid.classList.add('has-resize');
  const drawn = [...grid.querySelectorAll<HTMLElement>(':scope > .dash-col')];
  const indexes = drawn.map(({ dataset }) => row.columns.findIndex(({ id }) => id === dataset.col));
  for (const [at, left] of drawn.entries()) {
    const right = drawn[at + 1];
    const index = indexes[at] ?? 0;
    // If a column between the two isn't drawn, resizing them would lose its width.
    if (right && indexes[at + 1] === index + 1) left.append(columnHandle(sized, left, right, index));
  }
  grid.append(rowHandle(sized));
}
