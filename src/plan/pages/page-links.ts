import type { BlockConfig } from '#plan/document/layout-types.ts';

/** What a link of a links block leads to. */
export type PageLinkType = 'board' | 'notepad' | 'page' | 'view' | 'link';

/** A link that is stored in the settings of its block. The links of the sidebar are kept elsewhere. */
export interface PageLink {
  id: string;
  type: PageLinkType;
  /**
   * For a board "<kind>:<id>", for a notebook or a page of one its id, for a view the id of a built-in page or of an
   * own view, for a link its address.
   */
  target: string;
  /** Its own name and colour. Without them it has those of its target. */
  label?: string | null;
  hue?: number | null;
}

/** The built-in pages that a link can open, as they are offered. */
export const linkPages: readonly string[] = [
  'today',
  'week',
  'calendar',
  'tasks',
  'habits',
  'notes',
  'notepads',
  'vision',
  'pillars',
  'matrix',
  'chat',
];

const linkTypes: ReadonlySet<unknown> = new Set(['board', 'notepad', 'page', 'view', 'link']);

function isPageLink(value: unknown): value is PageLink {
  if (typeof value !== 'object' || value === null) return false;
  const { id, type, target } = value as Partial<PageLink>;
  return typeof id === 'string' && linkTypes.has(type) && typeof target === 'string';
}

/** The links of a links block, in their order. */
export function linksOfBlock({ links }: BlockConfig): PageLink[] {
  return Array.isArray(links) ? links.filter(isPageLink) : [];
}

/** An id for a new link. */
export function newLinkId(): string {
  return `lk-${Math.random().toString(36).slice(2, 9).padEnd(7, '0')}`;
}

/** The links with one of them moved by some places, at most to either end. */
export function withLinkMoved(links: readonly PageLink[], id: string, steps: number): PageLink[] {
  const from = links.findIndex((link) => link.id === id);
  const moved = links[from];
  if (!moved) return [...links];
  const others = links.filter((link) => link !== moved);
  return others.toSpliced(Math.max(0, from + steps), 0, moved);
}
