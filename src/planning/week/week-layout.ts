import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { buildSegments } from '#foundation/ui/choices.ts';

/**
 * How the planned week is drawn: as a grid of boxes, with a row for each day, or with a column of hours for each day.
 */
export type WeekLayout = 'grid' | 'row' | 'column';

const storageKey = 'orvane.planner.weekLayout.v1';

const layouts: readonly { readonly id: WeekLayout; readonly label: string }[] = [
  { id: 'grid', label: 'Grid' },
  { id: 'row', label: 'Row' },
  { id: 'column', label: 'Column' },
];

/** The layout as chosen on this device. */
export function weekLayout(): WeekLayout {
  const stored = readStoredText(storageKey);
  return layouts.find(({ id }) => id === stored)?.id ?? 'grid';
}

export function renderWeekLayoutToggle(): HTMLElement {
  return buildSegments('Week layout', layouts, weekLayout(), (layout) => writeStoredText(storageKey, layout));
}
