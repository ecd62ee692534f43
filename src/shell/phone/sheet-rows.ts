import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';

export interface SheetRow {
  label: string;
  /** An icon or glyph before the label. */
  mark?: Child;
  /** Whether this is the current page. */
  on?: boolean | undefined;
  /** Whether something there needs attention. */
  dot?: boolean | undefined;
  /** Shown after the label. */
  end?: Child;
  run: () => void;
}

/** The event with which a pressed row tells the sheet to close. */
export const rowPressed = 'sheetrowpress';

/** Builds a row of a sheet. The sheet closes before `run` is called. */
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
    makeSpan('psheet-label one-line', label),
    dot && makeSpan('rail-dot'),
    end,
  );
}

/** Builds a heading between rows. */
export function renderPhoneSheetHead(text: string): HTMLElement {
  return buildElement('h2', { class: 'psheet-head' }, text);
}

/** Builds a line between rows. */
export function sheetLine(): HTMLElement {
  return makeDiv('psheet-line');
}
