import { buildElement, makeButton, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';

/**
 * A heading that opens and closes its content, and shows a summary of it. Without `isOpen`, it looks the same but leads
 * somewhere else.
 */
export function foldButton(
  label: string,
  summary: string,
  isOpen: boolean | undefined,
  press: () => void,
): HTMLElement {
  const button = makeButton(
    'gs-fold',
    press,
    buildIcon(iconPaths.chevron, 14),
    makeSpan('gs-label', label),
    makeSpan('gs-summary', summary),
  );
  if (isOpen !== undefined) button.ariaExpanded = String(isOpen);
  return buildElement('h2', null, button);
}
