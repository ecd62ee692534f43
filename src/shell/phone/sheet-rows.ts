import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';

/** A row of a phone's sheet. */
export interface SheetRow {
  label: string;
  /** Stands before the label: an icon or a glyph. */
  mark?: Child;
  /** Marks the place where the person is. */
  on?: boolean | undefined;
  /** Something waits there. */
  dot?: boolean | undefined;
  /** Stands after the label. */
  end?: Child;
  run: () => void;
}

/** Told by a row that was pressed to the sheet around it, which closes. */
export const rowPressed = 'sheetrowpress';

/** Builds a row of a sheet. The sheet closes before the row does what it is for. */
export function sheetRow({ label, mark, on, dot, end, run }: SheetRow): HTMLButtonElement {
  return buildElement(
    'button',
    {
      class: on ? 'psheet-row on' : 'psheet-row',
      type: 'button',
      'aria-current': on && 'page',
      onClick: ({ currentTarget }) => {
        currentTarget?.dispatchEvent(new Event(rowPressed, { bubbles: true }));
        run();
      },
    },
    makeSpan('psheet-mark', mark),
    makeSpan('psheet-label', label),
    dot && makeSpan('rail-dot'),
    end,
  );
}

/** Builds a heading between the rows of a sheet. */
export function renderPhoneSheetHead(text: string): HTMLElement {
  return buildElement('h2', { class: 'psheet-head' }, text);
}

/** Builds a line between rows. */
export function sheetLine(): HTMLElement {
  return makeDiv('psheet-line');
}
