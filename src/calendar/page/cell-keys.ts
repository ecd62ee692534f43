import type { DayKey } from '#foundation/basic-types.ts';
import { longDateLabel } from '#foundation/dates.ts';
import { sayAloud } from '#foundation/ui/spoken.ts';

/** The keys that take something in a cell to the days around it. */
export const moveKeys = 'Alt+ArrowLeft Alt+ArrowRight Alt+ArrowUp Alt+ArrowDown';

/** Lets the arrows go from day to day, and with Alt take what has the focus along. */
export function bindCellKeys(
  grid: HTMLElement,
  columns: number,
  move: (item: { kind: string; id: string }, day: DayKey) => void,
): void {
  const steps: Readonly<Record<string, number>> = {
    ArrowLeft: -1,
    ArrowRight: 1,
    ArrowUp: -columns,
    ArrowDown: columns,
  };
  // One day is a tab stop, and so is each item in the cells.
  const days = [...grid.querySelectorAll<HTMLElement>('.cal-day')];
  const stop = days.find((day) => day.ariaCurrent) ?? days[0];
  for (const day of days) day.tabIndex = day === stop ? 0 : -1;
  grid.addEventListener('keydown', (event) => {
    const { target, key, altKey, ctrlKey, metaKey } = event;
    const step = steps[key];
    if (!step || ctrlKey || metaKey || !(target instanceof HTMLElement)) return;
    const cells = [...grid.children];
    const other = cells[cells.findIndex((cell) => cell.contains(target)) + step];
    if (!(other instanceof HTMLElement)) return;
    if (altKey) {
      const [kind = '', ...id] = (target.draggable && target.dataset.record?.split(':')) || [];
      if (kind) {
        move({ kind, id: id.join(':') }, other.dataset.date ?? '');
        // The focus has gone with it.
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
