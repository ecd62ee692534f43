import type { IconName } from '#foundation/ui/icons.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import { type ModeId, modeTable } from './modes.ts';

/** A page in menus. */
export interface PageEntry {
  readonly id: string;
  readonly label: string;
  readonly icon: IconName;
}

// The menus of a mode list its pages. Global Settings belong to none.
const listedPages: readonly (readonly [id: string, icon: IconName, mode: ModeId | null])[] = [
  ['today', 'today', 'do'],
  ['chat', 'assistant', 'coach'],
  ['planhome', 'design', 'orvane'],
  ['dailyplan', 'today', 'do'],
  ['reviewnow', 'review', 'do'],
  ['habitreview', 'spark', 'do'],
  ['orvhome', 'home', 'orvane'],
  ['planner', 'today', 'orvane'],
  ['belt', 'blocks', 'do'],
  ['matrix', 'filter', 'do'],
  ['calendar', 'today', 'calendar'],
  ['week', 'week', 'do'],
  ['pillars', 'pillars', 'orvane'],
  ['vision', 'image', 'orvane'],
  ['goals', 'goals', 'orvane'],
  ['balance', 'review', 'orvane'],
  ['tasks', 'check', 'do'],
  ['habits', 'spark', 'do'],
  ['blocks', 'blocks', 'do'],
  ['notes', 'tabNotes', 'notes'],
  ['notepads', 'book', 'notes'],
  ['settings', 'spark', null],
];

/** The pages for menus, in their order. */
export const pageTable: readonly PageEntry[] = listedPages.map(([id, icon]) => ({
  id,
  label: pageLabel(id),
  icon,
}));

/** Pages that show a single record or a tool. They aren't in any menu. */
export const extraPages: ReadonlySet<string> = new Set([
  'shared',
  'start',
  'pillar',
  'goal',
  'project',
  'list',
  'notepad',
  'recaps',
  'profile',
  'admin',
  'views',
  'newboard',
  'folder',
  'tags',
  'tag',
  'trash',
]);

/** The modes of pages that aren't in menus, and of former pages. */
const modesOfOtherPages: Readonly<Partial<Record<ModeId, string>>> = {
  orvane: 'pillar blueprint',
  do:
    'dashboard views projects looseends someday huddle backburner recaps released goal project list newboard ' +
    'shared folder tags trash',
  notes: 'notepad',
};

const modeByPage: ReadonlyMap<string, ModeId | null> = new Map([
  ...listedPages.map(([id, , mode]) => [id, mode] as const),
  ...modeTable.flatMap(({ id: mode }) =>
    (modesOfOtherPages[mode]?.split(' ') ?? []).map((page) => [page, mode] as const),
  ),
]);

/** The mode of a page. Undefined for settings, help and the account page. */
export function modeOfPage(page: string): ModeId | undefined {
  return modeByPage.get(page) ?? undefined;
}

/** The pages that can be renamed and hidden in Global Settings, and with which the application can open. */
export const pagesInSettings: readonly string[] = [
  ...['today', 'chat', 'views', 'matrix', 'calendar', 'week', 'pillars', 'vision', 'balance', 'tasks'],
  ...['habits', 'blocks', 'notes', 'notepads', 'planhome', 'reviewnow', 'dailyplan', 'habitreview'],
  'settings',
];

/** Alternative and former ids of pages, with the current ones. */
export const pageAliases: ReadonlyMap<string, string> = new Map([
  ['dashboard', 'today'],
  ['released', 'today'],
  ['project', 'today'],
  ['looseends', 'reviewnow'],
  ['blueprint', 'pillars'],
  ['visions', 'goals'],
  ['visionboard', 'vision'],
  ['huddle', 'planhome'],
  ['dailyplan', 'planner'],
]);

/** Pages without the sidebar and the create button. */
export const soloPages: ReadonlySet<string> = new Set(['profile', 'admin']);

/** Pages that are opened from other pages. They aren't in the sidebar or the sheets of a phone. */
export const pagesKeptOffSidebar: ReadonlySet<string> = new Set([
  'planhome',
  'dailyplan',
  'reviewnow',
  'looseends',
  'habitreview',
  'belt',
]);

const listedIds: ReadonlySet<string> = new Set(pageTable.map(({ id }) => id));

/** Whether there is a page with this id. */
export function isKnownPage(id: string): boolean {
  return listedIds.has(id) || extraPages.has(id);
}

/** The current id of a page. */
export function resolveAlias(id: string): string {
  return pageAliases.get(id) ?? id;
}
