import { buildElement, makeButton, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';

/** A heading that opens and closes its content, and shows a summary of it. */
export function foldButton(label: string, summary: string, isOpen: boolean, flip: () => void): HTMLElement {
  const button = makeButton(
    'gs-fold',
    flip,
    buildIcon(iconPaths.chevron, 14),
    makeSpan('gs-label', label),
    makeSpan('gs-summary', summary),
  );
  button.ariaExpanded = String(isOpen);
  return buildElement('h2', null, button);
}
