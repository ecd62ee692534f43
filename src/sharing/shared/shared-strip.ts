import '#boards/strip/lane-strip.css';
import './shared-strip.css';
import { bindBoardKeys } from '#boards/strip/keys.ts';
import { restoreColumnScroll, saveColumnScroll } from '#boards/strip/scroll.ts';
import { renderStripBox } from '#boards/strip/strip-box.ts';
import { buildElement } from '#foundation/ui/element.ts';
import type { SharedWidth } from './page-hooks.ts';

/** The columns of a shared board. They keep their scroll position through redraws, by `key`. */
export function sharedStrip(
  key: string,
  columns: readonly HTMLElement[],
  shape: 'list' | 'kanban',
  width: SharedWidth = 'fit',
): HTMLElement {
  const last = document.querySelector(`.shared-strip[data-board="${CSS.escape(key)}"]`);
  const places = last && saveColumnScroll(last);
  const strip = buildElement(
    'div',
    { class: `strip shared-strip is-${shape}`, dataset: { board: key, width, flow: 'down' } },
    renderStripBox(columns),
  );
  bindBoardKeys(strip);
  // By then, the strip is on the page.
  if (places) queueMicrotask(() => restoreColumnScroll(strip, places));
  return strip;
}
