import type { Shortcut } from '#plan/document/layout-types.ts';

/**
 * A new order of the navigation, given by the keys that were on screen: saved keys that were not stay right behind
 * the key they were saved after.
 */
export function mergeNavOrder(saved: readonly string[] | undefined, keys: readonly string[]): string[] {
  const merged = [...keys];
  saved?.forEach((key, index) => {
    if (merged.includes(key)) return;
    const previous = index > 0 ? merged.indexOf(saved[index - 1] ?? '') : -1;
    merged.splice(previous + 1, 0, key);
  });
  return merged;
}

/** A row of the sidebar whose place the person can choose: a page or one of their links. */
export type NavEntry =
  | { readonly key: string; readonly kind: 'view'; readonly viewId: string }
  | { readonly key: string; readonly kind: 'shortcut'; readonly shortcut: Shortcut };

/** The key by which the order of the navigation knows a page. */
export function viewNavKey(page: string): string {
  return `v:${page}`;
}

/** The key by which the order of the navigation knows a link. */
export function linkNavKey(linkId: string): string {
  return `s:${linkId}`;
}

/** The rows of pages and links in the order that they have by themselves: the pages, then the links. */
export function navEntriesOf(pages: readonly string[], links: readonly Shortcut[]): NavEntry[] {
  return [
    ...pages.map((viewId) => ({ key: viewNavKey(viewId), kind: 'view', viewId }) as const),
    ...links
      .toSorted((a, b) => a.order - b.order)
      .map((shortcut) => ({ key: linkNavKey(shortcut.id), kind: 'shortcut', shortcut }) as const),
  ];
}

/** The rows in the person's order. What they have not placed yet follows what it stands behind by itself. */
export function applyNavOrder(
  entries: readonly NavEntry[],
  saved: readonly string[] | undefined,
): NavEntry[] {
  const byKey = new Map(entries.map((entry) => [entry.key, entry]));
  const placed = [...new Set(saved)].flatMap((key) => byKey.get(key) ?? []);
  entries.forEach((entry, index) => {
    if (placed.includes(entry)) return;
    const before = new Set(entries.slice(0, index));
    placed.splice(placed.findLastIndex((other) => before.has(other)) + 1, 0, entry);
  });
  return placed;
}

/** The keys of the rows with one of them moved to another position, as the gap that it was dropped in counts. */
export function moveNavKey(entries: readonly NavEntry[], key: string, dropIndex: number): string[] {
  const keys = entries.map((entry) => entry.key);
  const from = keys.indexOf(key);
  if (from < 0) return keys;
  keys.splice(from, 1);
  keys.splice(Math.max(0, dropIndex > from ? dropIndex - 1 : dropIndex), 0, key);
  return keys;
}
