import { stayAtEvent } from '#calendar/events/focus-event.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import type { ShownChange } from '#plan/calendar/moved-event-times.ts';
import type { BoxDrag, GridBox } from './grid-box.ts';
import { clampSlotStart, slotMinutes } from './grid-geometry.ts';
import type { GridGeometry } from './time-grid-context.ts';

const hours: Readonly<Record<string, number>> = { ArrowUp: -slotMinutes, ArrowDown: slotMinutes };
const sides: Readonly<Record<string, 'previousElementSibling' | 'nextElementSibling'>> = {
  ArrowLeft: 'previousElementSibling',
  ArrowRight: 'nextElementSibling',
};

const moveKeys = 'Alt+ArrowUp Alt+ArrowDown Alt+ArrowLeft Alt+ArrowRight';
const lengthKeys = 'Alt+Shift+ArrowUp Alt+Shift+ArrowDown';

/** Has screen readers read out the new time of the moved box, which has kept the focus. */
function sayWhen(): void {
  sayAloud(() => {
    const box = document.activeElement?.closest('.tg-box');
    const day = box?.closest('.tg-day')?.ariaLabel;
    return day && `${day}, ${box?.querySelector('.tg-time')?.textContent}`;
  });
}

/**
 * Keeps the focus on a box that has moved from one day to another. A habit also has boxes on the days around, and the
 * next key would move one of those.
 */
function followToDay(record: string, from: string, to: string): void {
  const boxOn = (day: string) =>
    document.querySelector(`.tg-day[data-date="${day}"] [data-record="${CSS.escape(record)}"]`);
  const focused = document.activeElement?.closest<HTMLElement>('.tg-box');
  if (focused?.dataset.record !== record || boxOn(from)) return;
  boxOn(to)?.querySelector<HTMLElement>('.tg-open')?.focus();
}

/** Alt and the arrow keys move the focused box to another time or day. With Shift as well, they change its length. */
export function bindBoxKeys(grid: GridGeometry, { element, resizes }: GridBox, drag: BoxDrag): void {
  const { startMin: start, lengthMin: length } = drag;
  const save = async (change: ShownChange) => {
    const { record = '' } = element.dataset;
    const from = element.parentElement?.dataset.date ?? '';
    const title = element.querySelector('.tg-title')?.textContent ?? '';
    const stay = stayAtEvent(record, title);
    await drag.commit(change);
    const { day = from } = change;
    stay(day);
    queueMicrotask(() => followToDay(record, from, day));
  };
  const move = (to: number) => {
    const moved = clampSlotStart(grid, to);
    if (moved !== start) void save({ start: moved, length, mode: 'move', day: undefined });
  };
  const stretch = (to: number) => {
    const longer = Math.max(slotMinutes, to);
    const isOut = longer > length && start + longer > grid.endHour * 60;
    if (!resizes || longer === length || isOut) return;
    void save({ start, length: longer, mode: 'resize', day: undefined });
  };
  const moveAside = (beside: Element | null | undefined) => {
    const day = beside instanceof HTMLElement ? beside.dataset.date : undefined;
    if (day) void save({ start, length, mode: 'move', day });
  };

  element
    .querySelector('.tg-open')
    ?.setAttribute('aria-keyshortcuts', resizes ? `${moveKeys} ${lengthKeys}` : moveKeys);
  element.addEventListener('keydown', (event) => {
    if (!event.altKey || event.ctrlKey || event.metaKey) return;
    const shift = hours[event.key];
    const side = sides[event.key];
    if (!shift && !side) return;
    event.preventDefault();
    if (side) moveAside(element.parentElement?.[side]);
    else if (shift && event.shiftKey) stretch(length + shift);
    else if (shift) move(start + shift);
    sayWhen();
  });
}
