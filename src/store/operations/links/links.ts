import type { IsoTime, ItemLink, LinkKind } from '#foundation/basic-types.ts';
import { sourceById } from '#plan/calendar/calendar-sources.ts';
import type { Note } from '#plan/document/note-types.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import { canLinkKinds, type LinkTarget, linkOwner } from '#plan/links/object-links.ts';
import { linkIdsOf, pillarFields, pillarIdsOf, updatedLinks } from '#plan/links/record-links.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Kinds of record that `setLink` ties to goals, notes and lists. */
export type LinkedKind = 'task' | 'habit' | 'note' | 'list';

interface LinkedRecord {
  id: string;
  goalId?: string | null;
  noteId?: string;
  servesGoalId?: string;
  attachedToType?: Note['attachedToType'];
  attachedToId?: string | null;
  laneId?: string | null;
  links?: ItemLink[];
  updatedAt?: IsoTime;
}

/** The field in which a record keeps its first link of a kind. Further links are in its `links`. */
const firstLinkFields: Readonly<
  Record<LinkedKind, { [Kind in LinkKind]?: 'goalId' | 'noteId' | 'servesGoalId' }>
> = {
  task: { goal: 'goalId', note: 'noteId' },
  habit: { goal: 'goalId' },
  list: { goal: 'servesGoalId' },
  note: {},
};

/** The first link of a kind, if the record has a field of its own for it. */
interface FirstLink {
  id: string | null | undefined;
  isFree: boolean;
  set(id: string | undefined): void;
}

function firstLinkOf(kind: LinkedKind, record: LinkedRecord, linkKind: LinkKind): FirstLink | undefined {
  if (kind === 'note' && (linkKind === 'goal' || linkKind === 'list')) {
    return {
      id: record.attachedToType === linkKind ? record.attachedToId : null,
      isFree: !record.attachedToId,
      set(id) {
        if (id) Object.assign(record, { attachedToType: linkKind, attachedToId: id });
        else assignChanges(record, { attachedToType: null, attachedToId: null, laneId: undefined });
      },
    };
  }
  const field = firstLinkFields[kind][linkKind];
  if (!field) return undefined;
  return {
    id: record[field],
    isFree: !record[field],
    set: (id) => assignChanges(record, { [field]: id ?? (field === 'goalId' ? null : undefined) }),
  };
}

/** Ids with one added at the end or removed; undefined when nothing has to change. */
function changedIds(ids: readonly string[], id: string, on: boolean): string[] | undefined {
  if (ids.includes(id) === on) return undefined;
  return on ? [...ids, id] : ids.filter((other) => other !== id);
}

/** Ties between records, and the pillars of records. */
export const linkOperations = {
  /**
   * Ties a record to a goal, note or list, or unties it. When the first link of a kind goes, the next one takes its
   * place.
   */
  setLink(this: PlanStore, kind: LinkedKind, id: string, link: ItemLink, on: boolean): void {
    const record: LinkedRecord | undefined = this.edit(`${kind}s`, id);
    if (!record) return;
    const first = firstLinkOf(kind, record, link.kind);
    const isFirst = first?.id === link.id;
    if ((isFirst || linkIdsOf(record, link.kind).includes(link.id)) === on) return;

    this.checkpoint(on ? 'Linked' : 'Unlinked');
    const setFurther = (further: ItemLink, add: boolean) =>
      assignChanges(record, { links: updatedLinks(record, further, add) });
    if (on && first?.isFree) first.set(link.id);
    else setFurther(link, on);
    if (!on && isFirst) {
      const [next] = linkIdsOf(record, link.kind);
      first.set(next);
      if (next) setFurther({ kind: link.kind, id: next }, false);
    }
    record.updatedAt = new Date().toISOString();
  },

  /** Ties two records of different kinds, or unties them. One of the two stores the link. */
  setObjectLink(this: PlanStore, one: LinkTarget, two: LinkTarget, on: boolean): void {
    if (!canLinkKinds(one, two)) return;
    const { owner, other } = linkOwner(one, two);
    this.batch(on ? 'Linked' : 'Unlinked', () => {
      if (owner.kind === 'calendar') this.linkCalendar(owner.id, other, on);
      else if (other.kind === 'calendar') this.linkCalendar(other.id, owner, on);
      else if (owner.kind === 'list' && other.kind !== 'pillar') this.setLink('list', owner.id, other, on);
      else if (owner.kind === 'list' || owner.kind === 'notebook') {
        const record = this.edit(owner.kind === 'list' ? 'lists' : 'notepads', owner.id);
        if (!record) return;
        if (other.kind !== 'pillar') {
          assignChanges<{ links?: ItemLink[] }>(record, { links: updatedLinks(record, other, on) });
          return;
        }
        const ids = changedIds(pillarIdsOf(record), other.id, on);
        if (ids) this.setPillars(owner.kind, owner.id, ids);
      }
    });
  },

  /** Ties a calendar to a list, pillar or other record, or unties it. */
  linkCalendar(this: PlanStore, id: string, target: LinkTarget, on: boolean): void {
    const source = sourceById(this.data, id);
    if (!source) return;
    const field = ({ list: 'taskListId', pillar: 'pillarId' } as const)[target.kind as 'list' | 'pillar'];
    const first = field && source[field];
    if (first !== target.id) {
      const isFirst = on && field && !first;
      this.updateSource(id, isFirst ? { [field]: target.id } : { links: updatedLinks(source, target, on) });
    } else if (!on) {
      const [next = null] = linkIdsOf(source, target.kind);
      const links = next ? updatedLinks(source, { kind: target.kind, id: next }, false) : source.links;
      this.updateSource(id, { [field]: next, links });
    }
  },

  /** Gives a record its pillars, the main one first. */
  setPillars(
    this: PlanStore,
    kind: LinkedKind | 'notebook',
    id: string,
    pillarIds: readonly (string | null | undefined)[],
  ): void {
    const fields = pillarFields(pillarIds);
    if (kind === 'task') this.updateTask(id, fields);
    else if (kind === 'habit') this.updateHabit(id, fields);
    else if (kind === 'note') this.updateNote(id, fields);
    else {
      const record = this.edit(kind === 'list' ? 'lists' : 'notepads', id);
      if (!record) return;
      Object.assign(record, fields);
    }
  },
};
