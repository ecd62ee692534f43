import type { DayKey } from '#foundation/basic-types.ts';
import { clockOf, clockRange, clockText } from '#foundation/dates.ts';
import { followPointer } from './follow-pointer.ts';
import { type GridBox, placeBox, sayTime } from './grid-box.ts';
import {
  boxExtent,
  clampSlotStart,
  clampToGrid,
  roundToSlot,
  slotMinutes,
  yToMinute,
} from './grid-geometry.ts';
import { LinkTarget } from './link-target.ts';
import { endGesture, type GridGeometry } from './time-grid-context.ts';

const dragPx = 4;
const liftMs = 12;

/** What a drag makes of the time of something. */
export interface BoxChange {
  start: number;
  length: number;
  mode: 'move' | 'resize';
  /** The day it was taken to, when that is another. */
  day: DayKey | undefined;
}

/** Something whose time is changed by hand. */
export interface BoxDrag {
  startMin: number;
  lengthMin: number;
  /** Takes the change over; while it still asks, the box waits where it was let go. */
  commit: (change: BoxChange) => unknown;
  /** Let go over the left half of an event. */
  link?: (eventBox: HTMLElement) => void;
  /** What else takes it when it is let go there: a selector, and what then happens. */
  dropOff?: { on: string; drop: (target: HTMLElement) => void };
}

/** Notes where a box stands, and gives what puts it back there, unless a redraw has taken its place. */
function keepPlace({ element, time }: GridBox): () => void {
  const { parentElement, nextSibling } = element;
  const [style, words, isShort] = [element.style.cssText, time.textContent, element.matches('.is-short')];
  return () => {
    if (!element.isConnected) return;
    parentElement?.insertBefore(element, nextSibling?.parentElement === parentElement ? nextSibling : null);
    element.style.cssText = style;
    element.classList.toggle('is-short', isShort);
    sayTime(time, words ?? '');
  };
}

const stateClasses = ['is-lifted', 'is-dragging', 'is-linking'];

/** Lets a box be taken to another time or day, and made longer at its lower edge: by mouse, pen or finger. */
export function bindGridDrag(grid: GridGeometry, box: GridBox, drag: BoxDrag): void {
  const { element, time, handle } = box;
  element.classList.add('can-move');
  element.addEventListener('contextmenu', (event) => event.preventDefault());
  element.addEventListener('pointerdown', (press) => {
    if (press.button !== 0 || !press.isPrimary) return;
    const column = element.parentElement;
    if (!column) return;
    const isResize = press.target === handle;
    const days = column.parentElement;
    const putBack = keepPlace(box);
    // Of the days together: a single one may be drawn anew under the pointer.
    const yOf = (clientY: number) => clientY - (days ?? column).getBoundingClientRect().top;
    const minuteAt = (clientY: number) => yToMinute(grid, yOf(clientY));
    const grabbed = minuteAt(press.clientY);
    const links = new LinkTarget();
    let dropOff: HTMLElement | undefined;
    let [start, length] = [drag.startMin, drag.lengthMin];

    const place = () => placeBox(element, boxExtent(grid, start, clampToGrid(grid, start + length)));
    const resize = (clientY: number) => {
      length = Math.max(slotMinutes, roundToSlot(grid, yOf(clientY)) - start);
      place();
      sayTime(time, clockRange(clockOf(start), clockOf(start + length)));
    };
    const move = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
      const shift = Math.round((minuteAt(clientY) - grabbed) / slotMinutes) * slotMinutes;
      start = clampSlotStart(grid, drag.startMin + shift);
      const under = document.elementFromPoint(clientX, clientY);
      const day = under?.closest('.tg-day');
      if (day && day !== element.parentElement && day.parentElement === days) {
        day.append(element);
        element.style.left = '2%';
        element.style.width = '96%';
      }
      place();
      sayTime(time, clockText(clockOf(start)));
      if (drag.link) {
        links.show(under?.closest<HTMLElement>('.tg-event') ?? undefined, clientX);
        element.classList.toggle('is-linking', links.box !== undefined);
      }
      if (drag.dropOff) {
        const target = under?.closest<HTMLElement>(drag.dropOff.on) ?? undefined;
        if (target !== dropOff) dropOff?.classList.remove('drop-on');
        dropOff = target;
        dropOff?.classList.add('drop-on');
      }
    };
    const finish = () => {
      const day = element.parentElement === column ? undefined : element.parentElement?.dataset.date;
      const { box: eventBox } = links;
      links.clear();
      if (eventBox || dropOff) {
        putBack();
        if (eventBox) drag.link?.(eventBox);
        else if (dropOff) drag.dropOff?.drop(dropOff);
        return;
      }
      const done = drag.commit({ start, length, mode: isResize ? 'resize' : 'move', day });
      void Promise.resolve(done).finally(putBack);
    };

    followPointer(press, {
      begins: (dx, dy) => {
        const isFar = Math.max(Math.abs(dx), Math.abs(dy)) >= dragPx;
        if (isFar) element.classList.add('is-dragging');
        return isFar;
      },
      onHold: () => {
        element.classList.add('is-lifted');
        navigator.vibrate?.(liftMs);
      },
      onMove: (at) => (isResize ? resize(at.clientY) : move(at)),
      onEnd: (isBegun, isDone) => {
        element.classList.remove(...stateClasses);
        dropOff?.classList.remove('drop-on');
        if (!isBegun) return;
        endGesture();
        if (isDone) finish();
        else {
          links.clear();
          putBack();
        }
      },
    });
  });
  bindKeys(grid, box, drag);
}

const hours: Readonly<Record<string, number>> = { ArrowUp: -slotMinutes, ArrowDown: slotMinutes };
const sides: Readonly<Record<string, 'previousElementSibling' | 'nextElementSibling'>> = {
  ArrowLeft: 'previousElementSibling',
  ArrowRight: 'nextElementSibling',
};

/** With Alt and the arrow keys, what has the focus goes to another time or day; with Shift as well, it takes longer. */
function bindKeys(grid: GridGeometry, { element, handle }: GridBox, drag: BoxDrag): void {
  const keys = ['Alt+ArrowUp', 'Alt+ArrowDown', 'Alt+ArrowLeft', 'Alt+ArrowRight'];
  if (handle) keys.push('Alt+Shift+ArrowUp', 'Alt+Shift+ArrowDown');
  element.querySelector('.tg-open')?.setAttribute('aria-keyshortcuts', keys.join(' '));
  element.addEventListener('keydown', (event) => {
    if (!event.altKey || event.ctrlKey || event.metaKey) return;
    const { startMin: start, lengthMin: length } = drag;
    const shift = hours[event.key];
    const side = sides[event.key];
    if (!shift && !side) return;
    event.preventDefault();
    if (shift && event.shiftKey) {
      const longer = Math.max(slotMinutes, length + shift);
      if (handle && longer !== length && start + longer <= grid.endHour * 60) {
        drag.commit({ start, length: longer, mode: 'resize', day: undefined });
      }
    } else if (shift) {
      const moved = clampSlotStart(grid, start + shift);
      if (moved !== start) drag.commit({ start: moved, length, mode: 'move', day: undefined });
    } else if (side) {
      const beside = element.parentElement?.[side];
      const day = beside instanceof HTMLElement ? beside.dataset.date : undefined;
      if (day) drag.commit({ start, length, mode: 'move', day });
    }
  });
}
