import type { PlanDocument } from '#plan/document/plan-document.ts';
import { lastChange } from '#plan/sync/merge-records.ts';
import { itemsByName } from '#plan/sync/merge-values.ts';

// What the store writes by itself, and what follows from the rest.
const bookkeeping: ReadonlySet<string> = new Set([
  ...['updatedAt', 'fieldAt', 'markedAt', 'syncedAt', 'tombs', 'history', 'activity'],
  ...['notified', 'gtaskGone', 'gtaskSyncedAt', 'gtaskSeen', 'gtaskBase'],
]);

/**
 * What a plan says, value by value, each under the path that leads to it. A record says by an @ that it is there and
 * when it was last changed, and a list by a # in which order it is.
 */
export function wordsOf(plan: PlanDocument): Map<string, string> {
  const words = new Map<string, string>();
  addWords(words, '', plan);
  return words;
}

function addWords(words: Map<string, string>, path: string, value: unknown): void {
  const items = itemsByName(value);
  if (items) {
    words.set(`${path}#`, [...items.keys()].join());
    for (const [name, item] of items) {
      const itemPath = `${path}/${name}`;
      words.set(itemPath, `@${typeof item === 'string' ? '' : lastChange(Object(item))}`);
      if (typeof item !== 'string') addWords(words, itemPath, item);
    }
  } else if (typeof value === 'object' && value && !Array.isArray(value)) {
    for (const [key, part] of Object.entries(value))
      if (!bookkeeping.has(key)) addWords(words, `${path}.${key}`, part);
  } else if (value !== undefined) {
    words.set(path, JSON.stringify(value));
  }
}
