import { stayAtEvent } from '#calendar/events/focus-event.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { longDateLabel } from '#foundation/dates.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';

/** The keys that move an item in a cell to a day nearby. */
export const moveKeys = 'Alt+ArrowLeft Alt+ArrowRight Alt+ArrowUp Alt+ArrowDown';

/**
 * Keeps the focus on a moved item in the cell of its new day. The same item can also be in an earlier cell, for example
 * that of its week, and the next key would then start from there.
 */
function followToDay(record: string, day: string): void {
  const { activeElement } = document;
  if (!(activeElement instanceof HTMLElement) || activeElement.dataset.record !== record) return;
  if (activeElement.closest<HTMLElement>('[data-date]')?.dataset.date === day) return;
  const items = document.querySelectorAll<HTMLElement>(`[data-date="${day}"] [data-record]`);
  [...items].find(({ dataset }) => dataset.record === record)?.focus();
}

/** Lets the arrow keys move between days. With Alt, they take the focused item along. */
export function bindCellKeys(
  grid: HTMLElement,
  columns: number,
  move: (item: { kind: string; id: string }, day: DayKey) => unknown,
): void {
  const steps: Readonly<Record<string, number>> = {
    ArrowLeft: -1,
    ArrowRight: 1,
    ArrowUp: -columns,
    ArrowDown: columns,
  };
  // Only one of the days is a tab stop, but every item in the cells is. It is the day that last had the focus, so that
  // Shift+Tab leads from an item back to its day.
  const days = () => [...grid.querySelectorAll<HTMLElement>('.cal-day')];
  const stopAt = (stop: Element | undefined) => {
    for (const day of days()) day.tabIndex = day === stop ? 0 : -1;
  };
  stopAt(days().find((day) => day.ariaCurrent) ?? days()[0]);
  grid.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLElement && target.matches('.cal-day')) stopAt(target);
  });
  grid.addEventListener('keydown', (event) => {
    const { target, key, altKey, ctrlKey, metaKey } = event;
    const step = steps[key];
    if (!step || ctrlKey || metaKey || !(target instanceof HTMLElement)) return;
    // At the first day, too: in many browsers, Alt with the left arrow leaves the page.
    if (altKey) event.preventDefault();
    const cells = [...grid.children];
    const other = cells[cells.findIndex((cell) => cell.contains(target)) + step];
    if (!(other instanceof HTMLElement)) return;
    if (altKey) {
      const record = (target.draggable && target.dataset.record) || '';
      const [kind = '', ...id] = record.split(':');
      if (kind) {
        const day = other.dataset.date ?? '';
        const stay = stayAtEvent(record, target.textContent);
        void Promise.resolve(move({ kind, id: id.join(':') }, day)).then(() => stay(day));
        drawNow();
        // The redraw passes the focus on in a microtask of its own.
        queueMicrotask(() => followToDay(record, day));
        // The moved item has kept the focus, so its new day can be read out.
        sayAloud(() => {
          const day = document.activeElement?.closest<HTMLElement>('[data-date]')?.dataset.date;
          return day && longDateLabel(day);
        });
      }
    } else if (target.matches('.cal-day')) other.querySelector<HTMLElement>('.cal-day')?.focus();
    else return;
    event.preventDefault();
  });
}
