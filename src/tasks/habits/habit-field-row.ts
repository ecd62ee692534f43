import type { Child } from '#foundation/ui/element.ts';
import { windowRow } from '#tasks/window/item-window.ts';

/** One field of a habit: its name, on which more can be said, and what changes it. */
export function habitFieldRow(
  name: string,
  control: Child,
  { blurb, wide = false }: { blurb?: string; wide?: boolean } = {},
): HTMLDivElement {
  const row = windowRow(name, control, wide);
  if (blurb) row.title = blurb;
  return row;
}
