import './tri-buttons.css';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';

/** One button of a bar of three. */
export interface TriButton {
  label: string;
  on?: boolean | undefined;
  /** What it says is overdue; shown while it is on. */
  late?: boolean | undefined;
  disabled?: boolean | undefined;
  /** An outline, shown while the button only leads to a picker, or is wide. */
  ico?: string | undefined;
  /** Takes the whole bar. */
  wide?: boolean | undefined;
  title?: string | undefined;
  /** Opens a dialog. */
  opens?: boolean | undefined;
  /** Given the button, beside which a picker can open. */
  run: (button: HTMLButtonElement) => void;
}

const iconSize = 14;

/** What a button says that leads to everything that the others do not offer. */
export const pickLabel = 'Pick';

/** A bar of up to three choices of what its name says; each keeps its column, also when one before it is missing. */
export function triButtons(
  name: string,
  buttons: readonly (TriButton | null | undefined | false)[],
): HTMLDivElement {
  const bar = buildElement('div', { class: 'tri', role: 'group', 'aria-label': name });
  for (const spec of buttons) {
    if (!spec) {
      bar.append(makeSpan(''));
      continue;
    }
    const { label, on = false, late, disabled, ico, wide, title, opens, run } = spec;
    const button = buildElement(
      'button',
      {
        class: ['tri-b', on && 'on', on && late && 'is-late', wide && 'is-wide'].filter(Boolean).join(' '),
        type: 'button',
        title,
        disabled,
        'aria-pressed': String(on),
        'aria-haspopup': opens && 'dialog',
        onClick: () => run(button),
      },
      ico && (wide || label === pickLabel) && buildIcon(ico, iconSize),
      label,
    );
    bar.append(button);
  }
  return bar;
}
