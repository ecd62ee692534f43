import './ask-sheet.css';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';

export interface AskOption {
  label: string;
  /** Explains in a few words what the option does. */
  blurb?: string;
  /** Marks the option that most people want. */
  primary?: boolean;
  run: () => void;
}

/**
 * Opens a sheet with a question and several options. The first option has the focus. `onClose` is called if the person
 * closes the sheet without choosing one.
 */
export function openAskSheet(
  title: string,
  text: string,
  options: readonly AskOption[],
  onDismiss?: () => void,
): void {
  let chosen = onDismiss;
  const buttons = options.map(({ label, blurb, primary, run }) =>
    makeButton(
      primary ? 'mini-btn ask-option is-main' : 'mini-btn ask-option',
      () => {
        chosen = run;
        close();
      },
      label,
      blurb && makeSpan('ask-blurb', blurb),
    ),
  );
  const [first] = buttons;
  const close = openSheet({
    kind: 'ask-sheet-back',
    head: buildElement('h2', null, title),
    body: [text && buildElement('p', { class: 'ask-text' }, text), makeDiv('ask-options', buttons)],
    ...(first && { focus: first }),
    onClose: () => chosen?.(),
  });
}
