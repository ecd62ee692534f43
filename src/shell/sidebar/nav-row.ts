import { buildElement, type Child, makeSpan } from '#foundation/ui/element.ts';

/** Options for a row of the sidebar that opens something. */
export interface NavRow {
  mark?: Child;
  label: string;
  title?: string | undefined;
  /** The number of tasks that need a decision. 0 isn't shown. */
  count?: number | undefined;
  /** Whether this is the current page. */
  on?: boolean;
  className?: string;
  onClick: () => void;
  /** Starts renaming. Called on a double click and on F2. */
  onRename?: () => void;
}

/** The number of tasks on a page that need a decision. */
function sortCount(count: number | undefined): HTMLElement | undefined {
  if (!count) return undefined;
  const about = 'In the Inbox, or waiting for an answer that is overdue';
  return buildElement('span', { class: 'nav-count', title: about }, String(count));
}

/** Builds a row of the sidebar that opens something. */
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
      dataset: onRename && { double: '' },
      // The first click redraws the row, so the browser would never fire `dblclick` on it. Two taps always do.
      onClick: (event) => (onRename && event.detail === 2 ? onRename() : onClick()),
      onDblClick: () => onRename?.(),
      onKeyDown: (event) => {
        if (event.key === 'F2') onRename?.();
      },
    },
    mark !== undefined && makeSpan('nav-mark', mark),
    makeSpan('nav-label one-line', label),
    sortCount(count),
  );
}
