import { recordById } from '#foundation/records.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  allTagPaths,
  countTagged,
  hasTag,
  normalizeTag,
  removeTagPath,
  renameTagPath,
} from '#plan/tasks/tag-paths.ts';
import type { PlanStore } from '#store/plan-store.ts';

interface Taggable {
  id: string;
  tags?: string[];
}

/** Kinds of record that a person can give tags to. */
export type TaggableKind = 'task' | 'goal' | 'project' | 'note' | 'habit' | 'pillar' | 'list' | 'notebook';

const taggableRecords = (plan: PlanDocument): Record<TaggableKind, Taggable[]> => ({
  task: plan.tasks,
  goal: plan.goals,
  project: plan.projects,
  note: plan.notes,
  habit: plan.habits,
  pillar: plan.pillars,
  list: plan.lists,
  notebook: plan.notepads,
});

const ownEvents = (plan: PlanDocument): CalendarEvent[] =>
  (plan.events ?? []).filter((event) => isLocalCalendarId(event.sourceId));

const allTaggable = (plan: PlanDocument): Taggable[] => [
  ...Object.values(taggableRecords(plan)).flatMap((records) => records ?? []),
  ...ownEvents(plan),
];

const taggedRecords = derived((plan) => allTaggable(plan).filter(({ tags }) => tags?.length));

/** Every tag in use or declared, with the tags above it. */
export const planTags = derived((plan) =>
  allTagPaths([...taggedRecords(plan), { tags: plan.settings.declaredTags }]),
);

/** Changes the tags of everything that has a given tag or one under it. */
function retag(store: PlanStore, tag: string, change: (tags: readonly string[]) => string[]): void {
  const { data: plan } = store;
  // Commits don't stamp notes and events. Without a new stamp, these changes would lose against an older copy.
  const now = new Date().toISOString();
  for (const note of plan.notes) if (hasTag(note.tags, tag)) store.edit(note).updatedAt = now;
  for (const event of ownEvents(plan)) if (hasTag(event.tags, tag)) store.edit(event).syncedAt = now;
  // The copies of a repeating event take their tags from it.
  for (const record of [...allTaggable(plan), ...plan.localSeries]) {
    if (record.tags && hasTag(record.tags, tag)) store.edit(record).tags = change(record.tags);
  }
  plan.settings.declaredTags = change(plan.settings.declaredTags ?? []).sort();
}

function setTags(store: PlanStore, kind: TaggableKind, record: Taggable, tags: string[]): void {
  const own = store.edit(record);
  own.tags = tags;
  if (kind === 'note') Object.assign(own, { updatedAt: new Date().toISOString() });
}

/** What has which tags. */
export const tagReads = {
  /** Everything that can have tags, and the events of the application's own calendar. */
  tagged(this: PlanStore): Taggable[] {
    return allTaggable(this.data);
  },

  taggable(this: PlanStore, kind: TaggableKind, id: string): Taggable | undefined {
    return recordById(taggableRecords(this.data)[kind], id);
  },

  /** How many records have a tag or one under it. */
  tagCount(this: PlanStore, tag: string): number {
    return countTagged(taggedRecords(this.data), tag);
  },
};

/** Tags on all kinds of record. A tag such as home/garden lies under home. */
export const tagOperations = {
  /**
   * Adds a tag that no record has yet. Returns the tag in its normalized form, or null when the text can't be a tag.
   */
  declareTag(this: PlanStore, text: string): string | null {
    const tag = normalizeTag(text);
    const declared = this.data.settings.declaredTags ?? [];
    if (!tag || declared.includes(tag)) return tag;
    this.data.settings.declaredTags = [...declared, tag].sort();
    return tag;
  },

  addTagTo(this: PlanStore, kind: TaggableKind, id: string, text: string): void {
    const record = this.taggable(kind, id);
    const tag = normalizeTag(text);
    if (!record || !tag || record.tags?.includes(tag)) return;
    setTags(this, kind, record, [...(record.tags ?? []), tag].sort());
  },

  removeTagFrom(this: PlanStore, kind: TaggableKind, id: string, tag: string): void {
    const record = this.taggable(kind, id);
    if (!record?.tags?.includes(tag)) return;
    setTags(
      this,
      kind,
      record,
      record.tags.filter((other) => other !== tag),
    );
  },

  /** Renames a tag and the tags under it, everywhere. */
  renameTag(this: PlanStore, tag: string, text: string): void {
    const name = normalizeTag(text);
    if (!name || name === tag) return;
    this.checkpoint('Renamed the tag');
    retag(this, tag, (tags) => renameTagPath(tags, tag, name));
  },

  /** Removes a tag and the tags under it from everything. */
  deleteTag(this: PlanStore, tag: string): void {
    this.checkpoint('Removed the tag');
    retag(this, tag, (tags) => removeTagPath(tags, tag));
  },
};
