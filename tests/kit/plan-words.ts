import { isPlainObject } from '#plan/changes/change-lists.ts';
import { isRemoval } from '#plan/changes/trash.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { leadingFields } from '#plan/sync/merge-record-from-base.ts';
import { lastChange } from '#plan/sync/merge-records.ts';
import { itemsByName } from '#plan/sync/merge-values.ts';

// What the store writes by itself, and what follows from other values.
const bookkeeping: ReadonlySet<string> = new Set([
  ...['createdAt', 'updatedAt', 'fieldAt', 'markedAt', 'syncedAt', 'tombs', 'history', 'activity'],
  ...['notified', 'gtaskGone', 'gtaskSyncedAt', 'gtaskSeen', 'gtaskBase'],
]);

/**
 * The values of a plan as texts, each under the path that leads to it. There is also an entry for each record, which
 * begins with @ and tells when it was last changed, one for each other object, which begins with =, and one for each
 * list, which begins with # and tells its order. An entry in the trash only tells which records it has, because a merge
 * rightly adds to them what another device had still changed.
 */
export function wordsOf(plan: PlanDocument): Map<string, string> {
  const words = new Map<string, string>();
  for (const [key, value] of Object.entries(plan))
    if (!bookkeeping.has(key)) addWords(words, `.${key}`, value);
  return words;
}

function addWords(words: Map<string, string>, path: string, value: unknown): void {
  const items = itemsByName(value);
  if (/^\.trash\/[^.]+\.changes$/.test(path)) {
    const removals = (value as ChangeEntry[]).filter(isRemoval);
    words.set(path, removals.map(({ key, id }) => `${key}/${id}`).join());
  } else if (items) {
    words.set(`${path}#`, [...items.keys()].join());
    for (const [name, item] of items) {
      const itemPath = `${path}/${name}`;
      words.set(itemPath, `@${typeof item === 'string' ? '' : lastChange(Object(item))}`);
      if (isPlainObject(item)) addFields(words, itemPath, item);
    }
  } else if (
    isPlainObject(value) &&
    value.taskId === undefined &&
    (value.kind !== undefined || value.unit === undefined)
  ) {
    words.set(path, `=${value.kind ?? ''}`);
    addFields(words, path, value);
  } else if (value !== undefined) {
    words.set(path, JSON.stringify(value));
  }
}

function addFields(words: Map<string, string>, path: string, fields: Record<string, unknown>): void {
  for (const [key, value] of Object.entries(fields)) {
    if (!bookkeeping.has(key)) addWords(words, `${path}.${key}`, value);
  }
}

/** Whether a JSON text contains the id of a removed record. A reference to it then points elsewhere after the merge. */
export function namesOneOf(word: string | undefined, removed: Iterable<string>): boolean {
  const names = new Set([...(word ?? '').matchAll(/"((?:[^"\\]|\\.)*)"/g)].map(([, name]) => name));
  return names.size > 0 && [...removed].some((path) => names.has(/^\.\w+\/(.+)$/.exec(path)?.[1]));
}

/** The path of the field on which the field at a path depends; undefined when it depends on none. */
export function leadOf(path: string): string | undefined {
  const field = path.slice(path.lastIndexOf('.') + 1);
  const lead = leadingFields[field];
  return lead && path.slice(0, -field.length) + lead;
}
