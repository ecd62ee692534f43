import '#boards/strip/lane-strip.css';
import './shared-strip.css';
import { bindBoardKeys } from '#boards/strip/keys.ts';
import { renderStripBox } from '#boards/strip/strip-box.ts';
import { buildElement } from '#foundation/ui/element.ts';
import type { SharedWidth } from './page-hooks.ts';

/** The columns of a shared board. */
export function sharedStrip(
  columns: readonly HTMLElement[],
  shape: 'list' | 'kanban',
  width: SharedWidth = 'fit',
): HTMLElement {
  const strip = buildElement(
    'div',
    { class: `strip shared-strip is-${shape}`, dataset: { width, flow: 'down' } },
    renderStripBox(columns),
  );
  bindBoardKeys(strip);
  return strip;
}
