import { isPlainObject } from '#plan/changes/change-lists.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { leadingFields } from '#plan/sync/merge-record-from-base.ts';
import { lastChange } from '#plan/sync/merge-records.ts';
import { itemsByName } from '#plan/sync/merge-values.ts';

// What the store writes by itself, and what follows from the rest.
const bookkeeping: ReadonlySet<string> = new Set([
  ...['createdAt', 'updatedAt', 'fieldAt', 'markedAt', 'syncedAt', 'tombs', 'history', 'activity'],
  ...['notified', 'gtaskGone', 'gtaskSyncedAt', 'gtaskSeen', 'gtaskBase'],
]);

/**
 * What a plan says, value by value, each under the path that leads to it. A record says by an @ that it is there and
 * when it was last changed, an object of another kind by an =, and a list by a # in which order it is.
 */
export function wordsOf(plan: PlanDocument): Map<string, string> {
  const words = new Map<string, string>();
  for (const [key, value] of Object.entries(plan))
    if (!bookkeeping.has(key)) addWords(words, `.${key}`, value);
  return words;
}

function addWords(words: Map<string, string>, path: string, value: unknown): void {
  const items = itemsByName(value);
  if (items) {
    words.set(`${path}#`, [...items.keys()].join());
    for (const [name, item] of items) {
      const itemPath = `${path}/${name}`;
      words.set(itemPath, `@${typeof item === 'string' ? '' : lastChange(Object(item))}`);
      if (isPlainObject(item)) addFields(words, itemPath, item);
    }
  } else if (isPlainObject(value) && (value.kind !== undefined || value.unit === undefined)) {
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

/** Whether a word names one of some removed records: what led to it leads elsewhere then. */
export function namesOneOf(word: string | undefined, removed: Iterable<string>): boolean {
  const names = new Set([...(word ?? '').matchAll(/"([^"]+)"/g)].map(([, name]) => name));
  return names.size > 0 && [...removed].some((path) => names.has(/^\.\w+\/(.+)$/.exec(path)?.[1]));
}

/** The path of the field that leads the one at a path; none when it speaks for itself. */
export function leadOf(path: string): string | undefined {
  const field = path.slice(path.lastIndexOf('.') + 1);
  const lead = leadingFields[field];
  return lead && path.slice(0, -field.length) + lead;
}
