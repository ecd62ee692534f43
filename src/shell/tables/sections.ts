/*
 * Holds the tables of sidebar sections, planning groups and settings sections, and works out which
 * of them a person gets. The stored sidebar order is first made complete and free of repeats, and
 * the visible sections are then filtered from that result. Settings sections keep the order of
 * their table and are filtered by platform, build and test features. Nothing here writes to the
 * plan.
 */
import { experimentsAllowed } from '#foundation/build-settings.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { NavTab, PlanSettings } from '#plan/document/settings-types.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';

/** A section of the sidebar in Do mode. */
export type SidebarSectionId = 'views' | 'lists' | 'shared' | 'links' | 'tags';

/** The sections of the sidebar with their labels, in the default order. */
export const sidebarSectionLabels: Readonly<Record<SidebarSectionId, string>> = {
  views: 'Views',
  lists: 'Lists',
  shared: 'Shared',
  links: 'Links',
  tags: 'Tags',
};

/**
 * Object.keys follows the order in which the labels are written, so moving a label there changes
 * the default order here.
 */
const sidebarSectionIds = Object.keys(sidebarSectionLabels) as SidebarSectionId[];

/** The sections of the sidebar in the person's order, including the hidden ones. */
export function sidebarSectionOrder(
  settings: Pick<PlanSettings, 'sidebarSections'>,
): (NavTab & { id: SidebarSectionId })[] {
  const order: (NavTab & { id: SidebarSectionId })[] = [];
  for (const { id: storedId, hidden } of settings.sidebarSections ?? []) {
    // A stored “boards” counts as “lists”. An id that matches no section gives undefined and is
    // skipped below.
    const id = sidebarSectionIds.find((known) => known === (storedId === 'boards' ? 'lists' : storedId));
    // With duplicates, the first entry decides both the place and whether the section is hidden.
    // “boards” followed by “lists” therefore gives one section.
    if (!id || order.some((section) => section.id === id)) continue;
    // Views and lists can't be hidden, so a stored flag for them is dropped here rather than in
    // each caller.
    order.push(hidden && id !== 'views' && id !== 'lists' ? { id, hidden } : { id });
  }
  // Sections absent from the stored order get their default index. With “shared, views” stored,
  // lists goes to 1, links to 3 and tags to 4, which gives “shared, lists, views, links, tags”.
  // Going through the ids in ascending order matters: when an index is reached, all earlier
  // sections are present, so the list is long enough for it.
  for (const [index, id] of sidebarSectionIds.entries()) {
    if (!order.some((section) => section.id === id)) order.splice(index, 0, { id });
  }
  // Each known section is in it exactly once, even if nothing was stored.
  return order;
}

/** The visible sections of the sidebar, in the person's order. */
export function visibleSidebarSections(settings: Pick<PlanSettings, 'sidebarSections'>): SidebarSectionId[] {
  return sidebarSectionOrder(settings).flatMap(({ id, hidden }) => (hidden ? [] : [id]));
}

/** A group of planning pages in the sidebar of Orvane mode. */
export interface PlanGroup {
  readonly id: 'orv-plan' | 'orv-vision' | 'orv-pillars';
  readonly label: string;
  /**
   * Page ids as in the table of pages. A page should be in one group only, because the first group
   * that has it wins.
   */
  readonly pages: readonly string[];
}

export const planGroups: readonly PlanGroup[] = [
  { id: 'orv-plan', label: 'Plan', pages: ['orvhome', 'planner', 'balance'] },
  { id: 'orv-vision', label: 'Vision', pages: ['vision', 'goals'] },
  { id: 'orv-pillars', label: 'Pillars', pages: ['pillars'] },
];

/** The group of a planning page. */
export function planGroupOfPage(page: string): PlanGroup['id'] {
  // A page in no group, such as “planhome”, counts as part of “orv-plan”, so callers never get
  // undefined.
  return planGroups.find(({ pages }) => pages.includes(page))?.id ?? 'orv-plan';
}

/** A section of Global Settings. In lists, there is a line between sections with different group numbers. */
export interface SettingsSection {
  /**
   * settingsSectionVisible decides by this id, so renaming one of the ids it handles would make
   * that section visible to everybody.
   */
  readonly id: string;
  readonly label: string;
  readonly blurb: string;
  readonly group: number;
}

/**
 * The order here is the order shown. Sections with the same group number have to stay next to each
 * other, or a line would split their group.
 */
export const settingsSections: readonly SettingsSection[] = [
  { id: 'general', label: 'General', blurb: 'Where Orvane opens.', group: 1 },
  { id: 'appearance', label: 'Appearance', blurb: 'How Orvane looks.', group: 1 },
  {
    id: 'time',
    label: 'Time',
    blurb: 'Your clock, your zone, and the hours you actually have.',
    group: 1,
  },
  { id: 'notifications', label: 'Notifications', blurb: 'What reaches you, and when.', group: 1 },
  {
    id: 'tasks',
    label: 'Tasks',
    blurb: 'New tasks, task rows, done tasks, quick filters and workflow.',
    group: 2,
  },
  {
    id: 'smartadd',
    label: 'Smart add',
    blurb: 'How a typed line is read: type letters, dates, times and list keywords.',
    group: 2,
  },
  {
    id: 'assignees',
    label: 'Custom assignees',
    blurb: 'Names you can assign tasks to, like an AI app or a helper.',
    group: 2,
  },
  { id: 'plan', label: 'Scheduling', blurb: 'Scheduling preferences and recaps.', group: 2 },
  {
    id: 'spaces',
    label: 'Spaces',
    blurb: 'All, Personal, and spaces like a team or a client, for what you file under each.',
    group: 3,
  },
  { id: 'sidebar', label: 'Sidebar', blurb: 'Which pages appear, and pins.', group: 3 },
  {
    id: 'tabs',
    label: 'Tabs',
    blurb: 'Which tabs show, in what order, on desktop and phone — and where + sits.',
    group: 3,
  },
  { id: 'connections', label: 'Connections', blurb: 'Calendars and anything else outside Orvane.', group: 4 },
  {
    id: 'coach',
    label: 'Assistant',
    blurb: 'The Assistant button and which suggestions it makes.',
    group: 4,
  },
  {
    id: 'mobile',
    label: 'Mobile app',
    blurb: `${hasServerPart('apk') ? 'The Android app, the' : 'The'} Chrome app and iPhone.`,
    group: 4,
  },
  { id: 'widgets', label: 'Widgets', blurb: 'The home-screen widgets on this phone.', group: 4 },
  { id: 'about', label: 'About', blurb: 'Terms of service and privacy policy.', group: 5 },
  { id: 'experimental', label: 'Test features', blurb: 'Features still being built.', group: 5 },
];

/** Whether a section of Global Settings is available. `on` tells whether test features are on. */
export function settingsSectionVisible(id: string, on: boolean): boolean {
  // Only “plan” and “spaces” depend on `on`. The section for test features doesn't, so it can be
  // shown while they are off.
  switch (id) {
    case 'plan':
    case 'spaces':
      return on;
    case 'widgets':
      return isNativeApp();
    case 'experimental':
      return experimentsAllowed();
    default:
      // Ids without a case of their own, even unknown ones, count as visible, so a new section
      // needs a case only if it has a condition.
      return true;
  }
}

/** The available sections of Global Settings. */
export function shownSettingsSections(plan: PlanDocument): SettingsSection[] {
  const on = experimentalOn(plan);
  return settingsSections.filter(({ id }) => settingsSectionVisible(id, on));
}
