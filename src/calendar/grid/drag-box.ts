import { clockOf, clockRange, clockText } from '#foundation/dates.ts';
import type { ShownChange } from '#plan/calendar/moved-event-times.ts';
import { bindBoxKeys } from './box-keys.ts';
import { followPointer, isBesideBox } from './follow-pointer.ts';
import { type BoxDrag, type GridBox, placeBox, sayTime } from './grid-box.ts';
import {
  boxExtent,
  clampSlotStart,
  clampToGrid,
  roundToSlot,
  slotMinutes,
  yToMinute,
} from './grid-geometry.ts';
import { GridLinkTarget } from './link-target.ts';
import { endGesture, type GridGeometry } from './time-grid-context.ts';

const dragPx = 4;
const liftMs = 12;

/**
 * Remembers the position of a box, and returns the function that puts the box back, unless a redraw has replaced it.
 */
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

/**
 * Whether a press is on the lower edge of a box, which resizes it. The edge is below the words of an hour, by which people
 * take the box to move it. For a finger, half an hour has no edge.
 */
function isAtEdge({ element, resizes }: GridBox, { clientY, pointerType }: PointerEvent): boolean {
  if (!resizes) return false;
  const { bottom, height } = element.getBoundingClientRect();
  const edge = pointerType === 'mouse' ? 7 : Math.min(18, height - 24);
  return clientY >= bottom - Math.min(edge, height / 4);
}

const stateClasses = ['is-lifted', 'is-dragging', 'is-linking'];

/** A position in the window, as in pointer events. */
interface Place {
  clientX: number;
  clientY: number;
}

/**
 * The elements at a position, from the front to the back. The text of a folded all-day row and the toast of the last
 * drag don't count, because they cover the days behind them.
 */
function elementsAt({ clientX, clientY }: Place): Element[] {
  return document.elementsFromPoint(clientX, clientY).filter((each) => !each.closest('.tg-fold, .toast'));
}

/** A box while it is being dragged or resized. */
class HeldBox {
  readonly #grid: GridGeometry;
  readonly #box: GridBox;
  readonly #drag: BoxDrag;
  readonly #column: HTMLElement;
  readonly #mode: ShownChange['mode'];
  readonly #grabbedAt: number;
  readonly #links = new GridLinkTarget();
  readonly #putBack: () => void;
  #dropOff: HTMLElement | undefined;
  /** Whether the box is outside the hours, where it has no time. */
  #isAway = false;
  #start: number;
  #length: number;

  constructor(grid: GridGeometry, box: GridBox, drag: BoxDrag, column: HTMLElement, press: PointerEvent) {
    this.#grid = grid;
    this.#box = box;
    this.#drag = drag;
    this.#column = column;
    this.#mode = isAtEdge(box, press) ? 'resize' : 'move';
    this.#grabbedAt = this.#minuteAt(press);
    this.#putBack = keepPlace(box);
    this.#start = drag.startMin;
    this.#length = drag.lengthMin;
  }

  #yOf({ clientY }: Place): number {
    return clientY - this.#column.getBoundingClientRect().top;
  }

  #minuteAt(place: Place): number {
    return yToMinute(this.#grid, this.#yOf(place));
  }

  /** What would be saved now. */
  get #change(): ShownChange {
    const { parentElement } = this.#box.element;
    const day = parentElement === this.#column ? undefined : parentElement?.dataset.date;
    return { start: this.#start, length: this.#length, mode: this.#mode, day };
  }

  #show(usual: string): void {
    const { from, says } = this.#drag.preview?.(this.#change) ?? { from: this.#start, says: usual };
    const end = clampToGrid(this.#grid, this.#start + this.#length);
    placeBox(this.#box.element, boxExtent(this.#grid, clampToGrid(this.#grid, from), end));
    sayTime(this.#box.time, says);
  }

  follow(place: Place): void {
    if (this.#mode === 'resize') this.#resize(place);
    else this.#move(place);
  }

  #resize(place: Place): void {
    const edge = roundToSlot(this.#grid, this.#yOf(place));
    // What ends after the last hour in the grid only gets another end when its edge is dragged up.
    const least = edge === this.#grid.endHour * 60 ? this.#drag.lengthMin : slotMinutes;
    this.#length = Math.max(least, edge - this.#start);
    const end = clampToGrid(this.#grid, this.#start + this.#length);
    this.#show(clockRange(clockOf(this.#start), clockOf(end)));
  }

  /** Whether hours are in sight at a position. Others are scrolled away, behind and above the names of the days. */
  #hasHours(elements: readonly Element[], { clientY }: Place): boolean {
    const hours = this.#column.closest('.tg-body');
    const top = hours?.previousElementSibling?.getBoundingClientRect().bottom ?? 0;
    return hours !== null && elements.includes(hours) && clientY >= top;
  }

  /** The first day that is at least half in sight, beside the names of the hours. Others are scrolled away behind these. */
  #dayBesideHours({ clientY }: Place): Element | null | undefined {
    const names = this.#column.closest('.tg-body')?.querySelector('.tg-hour-label');
    if (!names) return undefined;
    const half = this.#column.getBoundingClientRect().width / 2;
    const [beside] = elementsAt({ clientX: names.getBoundingClientRect().right + half, clientY });
    return beside?.closest('.tg-day');
  }

  #move(place: Place): void {
    const { element } = this.#box;
    const shift = Math.round((this.#minuteAt(place) - this.#grabbedAt) / slotMinutes) * slotMinutes;
    this.#start = clampSlotStart(this.#grid, this.#drag.startMin + shift);
    const elements = elementsAt(place);
    const [under] = elements;
    this.#markTargets(under, place.clientX);
    this.#isAway = !this.#hasHours(elements, place);
    if (this.#isAway) {
      this.#putBack();
      return;
    }
    const day = under?.closest('.tg-day') ?? this.#dayBesideHours(place);
    if (day && day !== element.parentElement && day.parentElement === this.#column.parentElement) {
      day.append(element);
      element.style.left = '2%';
      element.style.width = '96%';
    }
    this.#show(clockText(clockOf(this.#start)));
  }

  /** Marks the event or drop target under the pointer that would take the box. */
  #markTargets(under: Element | undefined, clientX: number): void {
    const { link, dropOff } = this.#drag;
    if (link) {
      this.#links.show(under?.closest<HTMLElement>('.tg-event') ?? undefined, clientX);
      this.#box.element.classList.toggle('is-linking', this.#links.box !== undefined);
    }
    const target = (dropOff && under?.closest<HTMLElement>(dropOff.on)) ?? undefined;
    if (target === this.#dropOff) return;
    this.#dropOff?.classList.remove('drop-on');
    target?.classList.add('drop-on');
    this.#dropOff = target;
  }

  /** Ends the drag: gives the box to the target under it, or saves its new time. */
  release(): void {
    const [eventBox, dropOff] = [this.#links.box, this.#dropOff];
    this.#unmark();
    if (eventBox || dropOff || this.#isAway) {
      this.#putBack();
      if (eventBox) this.#drag.link?.(eventBox);
      else if (dropOff) this.#drag.dropOff?.drop(dropOff);
      return;
    }
    const done = this.#drag.commit(this.#change);
    void Promise.resolve(done).finally(this.#putBack);
  }

  cancel(): void {
    this.#unmark();
    this.#putBack();
  }

  #unmark(): void {
    this.#links.clear();
    this.#dropOff?.classList.remove('drop-on');
  }
}

/** Lets a box be moved to another time or day, and resized at its lower edge, by mouse, pen, touch or keyboard. */
export function bindGridDrag(grid: GridGeometry, box: GridBox, drag: BoxDrag): void {
  const { element } = box;
  element.addEventListener('contextmenu', (event) => event.preventDefault());
  element.addEventListener('pointerdown', (press) => {
    const column = element.parentElement;
    if (press.button !== 0 || !press.isPrimary || !column || isBesideBox(press)) return;
    const held = new HeldBox(grid, box, drag, column, press);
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
      onMove: (place) => held.follow(place),
      onEnd: (isBegun, isDone) => {
        element.classList.remove(...stateClasses);
        if (!isBegun) return;
        endGesture();
        if (isDone) held.release();
        else held.cancel();
      },
    });
  });
  bindBoxKeys(grid, box, drag);
}
