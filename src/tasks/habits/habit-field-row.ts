import type { Child } from '#foundation/ui/element.ts';
import { windowRow } from '#tasks/window/item-window.ts';

/** A row with the name of a habit's field and its control. The blurb is the tooltip of the row. */
export function habitFieldRow(
  name: string,
  control: Child,
  { blurb, wide = false }: { blurb?: string; wide?: boolean } = {},
): HTMLDivElement {
  const row = windowRow(name, control, wide);
  if (blurb) row.title = blurb;
  return row;
}
