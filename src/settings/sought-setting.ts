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

/** The settings show a row next, and mark it for a moment. */
export function seekSetting(group: string, row: string): void {
  sought = { group, row, isInSight: false };
}

/** Whether the person looks for something in a group that was not shown to them yet. */
export function isSought(group: SettingsGroup): boolean {
  return sought?.group === group.id && !sought.isInSight;
}

/** Marks what the person looks for in a group that was drawn, and scrolls there once. */
export function bringToSight(group: SettingsGroup, element: HTMLElement): void {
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
