import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { buildSegments } from '#foundation/ui/choices.ts';

/** How the planned week is drawn: as boxes, as a row for each day, or as columns of hours. */
export type WeekLayout = 'grid' | 'row' | 'column';

const storageKey = 'orvane.planner.weekLayout.v1';

const layouts: readonly { readonly id: WeekLayout; readonly label: string }[] = [
  { id: 'grid', label: 'Grid' },
  { id: 'row', label: 'Row' },
  { id: 'column', label: 'Column' },
];

/** The layout that was chosen on this device. */
export function weekLayout(): WeekLayout {
  const stored = readStoredText(storageKey);
  return layouts.find(({ id }) => id === stored)?.id ?? 'grid';
}

export function renderWeekLayoutToggle(): HTMLElement {
  return buildSegments('Week layout', layouts, weekLayout(), (layout) => writeStoredText(storageKey, layout));
}
