/** A record that can carry tags. */
export interface Tagged {
  tags?: readonly string[] | undefined;
}

/**
 * A typed tag as the path under which it is stored, or none when it can be no tag.
 *
 * A path such as home/garden stands for itself and for everything under it.
 */
export function normalizeTag(text: string): string | null {
  const path = text
    .trim()
    .toLowerCase()
    .replace(/^#+/, '')
    .replace(/\s+/g, '-')
    .replace(/\/+/g, '/')
    .replace(/^\/|\/$/g, '');
  return /^[a-z0-9_/-]+$/.test(path) ? path : null;
}

/** A path with the paths above it, shortest first. */
export function tagAncestors(path: string): string[] {
  const parts = path.split('/');
  return parts.map((_, index) => parts.slice(0, index + 1).join('/'));
}

/** Whether a tag is a path or lies under it. */
export function isUnderTag(parent: string, tag: string): boolean {
  return tag === parent || tag.startsWith(`${parent}/`);
}

/** Whether one of the tags is a path or lies under it. */
export function hasTag(tags: readonly string[] | undefined, parent: string): boolean {
  return tags?.some((tag) => isUnderTag(parent, tag)) ?? false;
}

/** The last part of a path. */
export function tagLeaf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1);
}

/** How many paths lie above a path. */
export function tagDepth(path: string): number {
  return path.split('/').length - 1;
}

/** Every path that the items use, and every path above one, sorted. */
export function allTagPaths(items: readonly Tagged[]): string[] {
  return [...new Set(items.flatMap(({ tags = [] }) => tags.flatMap(tagAncestors)))].sort();
}

/** How many items carry a path or one under it. */
export function countTagged(items: readonly Tagged[], path: string): number {
  return items.filter(({ tags }) => hasTag(tags, path)).length;
}

/** The tags after a path was renamed, with everything under it. */
export function renameTagPath(tags: readonly string[], from: string, to: string): string[] {
  return [...new Set(tags.map((tag) => (isUnderTag(from, tag) ? to + tag.slice(from.length) : tag)))];
}

/** The tags without a path and everything under it. */
export function removeTagPath(tags: readonly string[], path: string): string[] {
  return tags.filter((tag) => !isUnderTag(path, tag));
}
