import type { NavTab, PlanSettings } from '#plan/document/settings-types.ts';
import { type ModeId, modeTable } from './modes.ts';

/** The tabs of the rail and the phone's bar, with their labels. */
export const railItemLabels: Readonly<Record<string, string>> = {
  orvane: 'Orvane',
  do: 'Do',
  notes: 'Notes',
  calendar: 'Calendar',
  coach: 'Assistant',
  find: 'Find',
  trash: 'Trash',
  alerts: 'Notifications',
  sync: 'Sync now',
  settings: 'Global Settings',
  help: 'Help',
};

/** The two kinds of devices with their own tabs. */
export type TabDevice = 'desktop' | 'phone';

const usualTabs: Readonly<Record<TabDevice, readonly string[]>> = {
  desktop: ['orvane', 'do', 'notes', 'calendar', 'coach', 'find', 'trash', 'alerts', 'settings', 'help'],
  phone: [
    'do',
    'calendar',
    'notes',
    'orvane',
    'coach',
    'settings',
    'find',
    'trash',
    'alerts',
    'sync',
    'help',
  ],
};

// These tabs were added later. They are placed beside their default neighbour, because nobody would look for them at
// the end of a stored order.
const placedBesideNeighbour = ['orvane', 'notes', 'trash'];

/** Whether a tab is a mode. */
export function isModeTab(id: string): id is ModeId {
  return modeTable.some((mode) => mode.id === id);
}

/** All tabs of a device in the person's order, including the hidden ones. */
export function resolveTabOrder(
  settings: Pick<PlanSettings, 'tabsDesktop' | 'tabsPhone'>,
  device: TabDevice,
): NavTab[] {
  const usual = usualTabs[device];
  const stored = (device === 'phone' ? settings.tabsPhone : settings.tabsDesktop) ?? [];
  const tabs = new Map<string, NavTab>();
  for (const { id: storedId, hidden } of stored) {
    const id = storedId === 'home' ? 'do' : storedId;
    if (!usual.includes(id) || tabs.has(id)) continue;
    tabs.set(id, hidden && id !== 'settings' ? { id, hidden } : { id });
  }
  const order = [...tabs.keys(), ...usual.filter((id) => !tabs.has(id))];
  for (const id of placedBesideNeighbour) {
    if (tabs.has(id)) continue;
    order.splice(order.indexOf(id), 1);
    const neighbour = usual[usual.indexOf(id) - 1];
    order.splice(neighbour === undefined ? 0 : order.indexOf(neighbour) + 1, 0, id);
  }
  return order.map((id) => tabs.get(id) ?? { id });
}

/** The number of tabs in a phone's bar. The + button takes one place if it is in the middle. */
export function phoneBarSlotCount(addButton: PlanSettings['addButton']): number {
  return addButton === 'corner' ? 5 : 4;
}

/** Distributes the visible tabs between the phone's bar and the menu. */
export function splitPhoneTabs(
  tabs: readonly NavTab[],
  mayShow: (id: string) => boolean,
  slots: number,
): { bar: string[]; more: string[] } {
  const shown = tabs.filter(({ id, hidden }) => !hidden && mayShow(id)).map(({ id }) => id);
  return { bar: shown.slice(0, slots), more: shown.slice(slots) };
}
