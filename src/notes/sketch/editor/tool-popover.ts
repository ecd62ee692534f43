import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import type { SketchDesk } from './sketch-desk.ts';

let open: { anchor: HTMLElement; close: () => void } | undefined;

/** Closes the open popover of the toolbar. */
export function closeToolPopover(): void {
  open?.close();
}

/** Opens the popover of a toolbar button, or closes it if it is already open. */
export function toggleToolPopover(
  desk: SketchDesk,
  anchor: HTMLElement,
  label: string,
  build: (close: () => void) => Child,
): void {
  const wasOpen = open?.anchor === anchor;
  closeToolPopover();
  if (wasOpen) return;
  const content = build(closeToolPopover);
  const element = buildElement(
    'div',
    { class: 'sk-pop', role: 'dialog', 'aria-label': label, tabIndex: -1 },
    content,
  );
  const close = openFloating({
    element,
    anchor,
    onClose: () => {
      open = undefined;
      anchor.ariaExpanded = 'false';
      // The press that closes it must not draw.
      desk.isPressTaken = true;
      afterPointerUp(() => {
        desk.isPressTaken = false;
      });
    },
  });
  open = { anchor, close };
  anchor.ariaExpanded = 'true';
  element.focus({ preventScroll: true });
}

/** One of several options. */
export interface ToolChoice<Value> {
  value: Value;
  label: Child;
  /** The accessible name, if the label is an image. */
  name?: string;
}

/** A row of options with a name. The selected one is pressed. */
export function choiceRow<Value>(
  name: string,
  choices: readonly ToolChoice<Value>[],
  current: Value,
  onPick: (value: Value) => void,
): HTMLElement {
  const buttons = choices.map(({ value, label, name }) => {
    const isOn = value === current;
    const button = makeButton(isOn ? 'mini-btn on' : 'mini-btn', () => onPick(value), label);
    button.ariaPressed = String(isOn);
    if (name) button.ariaLabel = name;
    return button;
  });
  return popRow(name, buttons);
}

/** A row of a popover. */
export function popRow(name: string, ...content: Child[]): HTMLElement {
  const row = makeDiv('sk-row', makeSpan('sk-row-name', name), makeDiv('wrap-row', content));
  row.role = 'group';
  row.ariaLabel = name;
  return row;
}
