import { Signal, SignalSet, Trigger, track } from '#foundation/signals.ts';
import type { SettingsGroup } from './settings-groups.ts';

/** A row of settings, or a whole group, that the person has chosen in the search. */
interface SoughtSetting {
  readonly group: string;
  readonly row: string;
  isInSight: boolean;
}

/** How long the found setting is marked. */
const markedMs = 2_400;

let sought: SoughtSetting | undefined;
const searches = new Trigger();

/** The ids of the groups that the person has closed. After a reload, all groups are open again. */
export const closedGroups = new SignalSet<string>();
/** The panel that a phone shows. Undefined stands for the first one. */
export const shownPanel = new Signal<string | undefined>(undefined);

/** Marks a row for a moment when the settings are drawn next, and scrolls to it. */
export function seekSetting({ id, panel }: SettingsGroup, row: string): void {
  sought = { group: id, row, isInSight: false };
  closedGroups.delete(id);
  if (panel) shownPanel.value = id;
  searches.note();
}

/** Marks the found setting if it is in this group, and scrolls there once. */
export function bringToSight(group: SettingsGroup, element: HTMLElement): void {
  track(searches);
  const asked = sought;
  if (asked?.group !== group.id) return;
  const names = [...element.querySelectorAll<HTMLElement>('.sw-row-name, .set-head')];
  const name = names.find(({ textContent }) => textContent === asked.row);
  const row = name?.closest<HTMLElement>('.sw-row') ?? name;
  // Some rows are shown only with certain choices. Instead of a missing row, the group is marked.
  const target = row ?? element.querySelector<HTMLElement>('.gs-fold, .gs-panel-name');
  target?.classList.add('is-sought');
  if (asked.isInSight) return;
  asked.isInSight = true;
  // The group isn't on the page yet.
  requestAnimationFrame(() => {
    target?.scrollIntoView({ block: 'nearest' });
    const control = row?.querySelector<HTMLElement>('button, input, select:not(.seg-src)') ?? target;
    control?.focus({ preventScroll: true });
  });
  setTimeout(() => {
    if (sought === asked) sought = undefined;
  }, markedMs);
}
