import './ask-sheet.css';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';

/** One way to go on. */
export interface AskOption {
  label: string;
  /** Says in a few words what comes of it. */
  blurb?: string;
  /** The one that most people want. */
  primary?: boolean;
  run: () => void;
}

/** Asks how to go on. The first way has the focus; closing the sheet goes none of them, and is told. */
export function openAskSheet(
  title: string,
  text: string,
  options: readonly AskOption[],
  onDismiss?: () => void,
): void {
  let chosen = onDismiss;
  const buttons = options.map(({ label, blurb, primary, run }) =>
    makeButton(
      primary ? 'ask-option is-main' : 'ask-option',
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
