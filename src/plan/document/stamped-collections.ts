import { googleTaskFields } from './plan-constants.ts';
import type { PlanDocument } from './plan-document.ts';

/** A collection whose records carry the time of their last change, by which a merge tells the newer version. */
export interface StampedCollection {
  key: keyof PlanDocument;
  /** Fields whose change does not count as a change of the record. */
  unsigned: ReadonlySet<string>;
  /** Whether a commit writes `updatedAt`; notes are stamped by their own operations. */
  stamps: boolean;
}

const stamped = (key: keyof PlanDocument, ...unsigned: string[]): StampedCollection => ({
  key,
  unsigned: new Set(['updatedAt', ...unsigned]),
  stamps: true,
});

/**
 * Every collection whose records are stamped when they change and recorded in `tombs` when they are removed, in
 * stamping order.
 */
export const stampedCollections: readonly StampedCollection[] = [
  stamped('tasks', ...googleTaskFields, 'fieldAt', 'sharedTexts'),
  { key: 'notes', unsigned: new Set(['sharedTexts']), stamps: false },
  stamped('lists', 'gtaskSyncedAt'),
  stamped('goals', 'gtaskSyncedAt'),
  stamped('projects', 'gtaskSyncedAt'),
  stamped('habits'),
  stamped('notepads'),
  stamped('pillars', 'gtaskSyncedAt'),
  stamped('pillarVisions'),
  stamped('localSeries'),
  stamped('threads'),
  stamped('spaces'),
];

/** Fields of a task that never get a time of their own in `fieldAt`. */
export const untimedTaskFields: ReadonlySet<string> = new Set([
  'id',
  'updatedAt',
  'fieldAt',
  'comments',
  'history',
  ...googleTaskFields,
]);
