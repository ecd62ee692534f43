import { ChangeSignal, noteRead, Remembered, RememberedSet } from '#foundation/reads.ts';
import type { SettingsGroup } from './settings-groups.ts';

/** A row of settings, or a whole group, that the person has looked for. */
interface SoughtSetting {
  readonly group: string;
  readonly row: string;
  isInSight: boolean;
}

/** For how long it is marked where it stands. */
const markedMs = 2_400;

let sought: SoughtSetting | undefined;
const searches = new ChangeSignal();

/** The groups that the person has closed; all are open again after a reload. */
export const closedGroups = new RememberedSet<string>();
/** The panel that a phone shows; the first one until another was chosen. */
export const shownPanel = new Remembered<string | undefined>(undefined);

/** The settings show a row next, and mark it for a moment. */
export function seekSetting({ id, panel }: SettingsGroup, row: string): void {
  sought = { group: id, row, isInSight: false };
  closedGroups.delete(id);
  if (panel) shownPanel.value = id;
  searches.note();
}

/** Marks what the person looks for in a group that was drawn, and scrolls there once. */
export function bringToSight(group: SettingsGroup, element: HTMLElement): void {
  noteRead(searches);
  const asked = sought;
  if (asked?.group !== group.id) return;
  const names = [...element.querySelectorAll<HTMLElement>('.sw-row-name')];
  const row = names.find(({ textContent }) => textContent === asked.row)?.closest<HTMLElement>('.sw-row');
  // What only shows with other choices is found at its group.
  const target = row ?? element.querySelector<HTMLElement>('.gs-fold, .gs-panel-name');
  target?.classList.add('is-sought');
  if (asked.isInSight) return;
  asked.isInSight = true;
  // It stands on the page only after this drawing.
  requestAnimationFrame(() => {
    target?.scrollIntoView({ block: 'nearest' });
    const control = row?.querySelector<HTMLElement>('button, input, select:not(.seg-src)') ?? target;
    control?.focus({ preventScroll: true });
  });
  setTimeout(() => {
    if (sought === asked) sought = undefined;
  }, markedMs);
}
