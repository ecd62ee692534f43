import './tri-buttons.css';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';

/** One button of a bar of three. */
export interface TriButton {
  label: string;
  on?: boolean | undefined;
  /** Whether the value is overdue. Only shown while the button is on. */
  late?: boolean | undefined;
  disabled?: boolean | undefined;
  /** The outline of an icon. It only shows on wide buttons, and on buttons that open a picker and have no value yet. */
  ico?: string | undefined;
  /** The button takes the whole width of the bar. */
  wide?: boolean | undefined;
  title?: string | undefined;
  /** Whether the button opens a dialog. */
  opens?: boolean | undefined;
  /** Called with the button, so that a picker can open beside it. */
  run: (button: HTMLButtonElement) => void;
}

const iconSize = 14;

/** The label of the button that offers all other values. */
export const pickLabel = 'Pick';

/** A bar of up to three choices. Each button keeps its column, even if the one before it is missing. */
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
