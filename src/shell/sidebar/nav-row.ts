import { buildElement, type Child, makeSpan } from '#foundation/ui/element.ts';

/** A row of the sidebar that leads somewhere. */
export interface NavRow {
  mark?: Child;
  label: string;
  title?: string | undefined;
  /** How many tasks wait there to be sorted; nothing is shown for none. */
  count?: number | undefined;
  /** Whether it is the place where the person is. */
  on?: boolean;
  className?: string;
  onClick: () => void;
  /** Begins to rename it: on the second click of a double click, and by F2. */
  onRename?: () => void;
}

/** Tells how many tasks of a page wait to be sorted: a bare number would pass for how many there are. */
export function sortCount(count: number | undefined): HTMLElement | undefined {
  if (!count) return undefined;
  const about = 'In the Inbox, or waiting for an answer that is overdue';
  return buildElement('span', { class: 'nav-count', title: about }, `${count} to sort`);
}

/** Builds a row that leads somewhere. */
export function navRow({
  mark,
  label,
  title,
  count,
  on,
  className,
  onClick,
  onRename,
}: NavRow): HTMLButtonElement {
  return buildElement(
    'button',
    {
      class: ['nav-item', className, on && 'active'].filter(Boolean).join(' '),
      type: 'button',
      title,
      'aria-current': on && 'page',
      // The first click has drawn the row anew, so that no double click would ever be told to it.
      onClick: (event) => (onRename && event.detail === 2 ? onRename() : onClick()),
      onKeyDown: (event) => {
        if (event.key === 'F2') onRename?.();
      },
    },
    mark !== undefined && makeSpan('nav-mark', mark),
    makeSpan('nav-label', label),
    sortCount(count),
  );
}
