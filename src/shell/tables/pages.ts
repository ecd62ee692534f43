import type { IconName } from '#foundation/ui/icons.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';

/** A page in menus. */
export interface PageEntry {
  readonly id: string;
  readonly label: string;
  readonly icon: IconName;
}

const listedPages: readonly (readonly [id: string, icon: IconName])[] = [
  ['today', 'today'],
  ['chat', 'assistant'],
  ['planhome', 'design'],
  ['dailyplan', 'today'],
  ['reviewnow', 'review'],
  ['habitreview', 'spark'],
  ['orvhome', 'home'],
  ['planner', 'today'],
  ['belt', 'blocks'],
  ['matrix', 'filter'],
  ['calendar', 'today'],
  ['week', 'week'],
  ['pillars', 'pillars'],
  ['vision', 'image'],
  ['goals', 'goals'],
  ['balance', 'review'],
  ['tasks', 'check'],
  ['habits', 'spark'],
  ['blocks', 'blocks'],
  ['notes', 'tabNotes'],
  ['notepads', 'book'],
  ['settings', 'spark'],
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
