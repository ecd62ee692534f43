/** A record that can carry tags. */
export interface Tagged {
  tags?: readonly string[] | undefined;
}

/**
 * The path under which a typed tag is stored, or null when the text can't be a tag.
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

/** Whether a tag is `parent` or lies under it. */
export function isUnderTag(parent: string, tag: string): boolean {
  return tag === parent || tag.startsWith(`${parent}/`);
}

/** Whether any of the tags is `parent` or lies under it. */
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

/** All paths that the items use, and all paths above those, sorted. */
export function allTagPaths(items: readonly Tagged[]): string[] {
  return [...new Set(items.flatMap(({ tags = [] }) => tags.flatMap(tagAncestors)))].sort();
}

/** How many items have a tag, or one under it. */
export function countTagged(items: readonly Tagged[], path: string): number {
  return items.filter(({ tags }) => hasTag(tags, path)).length;
}

/** The tags after renaming one of them, which renames the tags under it too. */
export function renameTagPath(tags: readonly string[], from: string, to: string): string[] {
  return [...new Set(tags.map((tag) => (isUnderTag(from, tag) ? to + tag.slice(from.length) : tag)))];
}

/** The tags without a path and the ones under it. */
export function removeTagPath(tags: readonly string[], path: string): string[] {
  return tags.filter((tag) => !isUnderTag(path, tag));
}
