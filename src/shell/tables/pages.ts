import type { IconName } from '#foundation/ui/icons.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';

/** A page that menus can list. */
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

/** The pages that menus can list, in the order in which they are offered. */
export const pageTable: readonly PageEntry[] = listedPages.map(([id, icon]) => ({
  id,
  label: pageLabel(id),
  icon,
}));

/** Pages that show one record or a tool; no menu lists them. */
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

/** Second and retired page ids, and the page that now shows each. */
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

/** Pages drawn without the sidebar and without the create button. */
export const soloPages: ReadonlySet<string> = new Set(['profile', 'admin']);

/** Pages reached from other pages: neither the sidebar nor the phone's sheets list them. */
export const pagesKeptOffSidebar: ReadonlySet<string> = new Set([
  'planhome',
  'dailyplan',
  'reviewnow',
  'looseends',
  'habitreview',
  'belt',
]);

const listedIds: ReadonlySet<string> = new Set(pageTable.map(({ id }) => id));

/** Whether an id names a page. */
export function isKnownPage(id: string): boolean {
  return listedIds.has(id) || extraPages.has(id);
}

/** The page that shows what an id asks for. */
export function resolveAlias(id: string): string {
  return pageAliases.get(id) ?? id;
}
