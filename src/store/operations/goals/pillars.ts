import { orderAfter } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { firstCharacter } from '#foundation/text.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import { assignChanges, type Changes, withoutAbsent } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import { pillarFamily } from '#plan/goals/pillars.ts';
import { pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';
import { deleteOwnedLists } from '#store/operations/lists/owned-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Removes a pillar from a record; true when the record had it. */
function leavePillar(
  store: PlanStore,
  record: { pillarId?: string | null; pillarIds?: string[] },
  id: string,
): boolean {
  if (record.pillarId !== id && !record.pillarIds?.includes(id)) return false;
  Object.assign(store.edit(record), pillarFields(pillarIdsOf(record).filter((other) => other !== id)));
  return true;
}

/** What is known of the pillars of a life. */
export const pillarReads = {
  /** The pillars that an operation on a pillar covers. */
  pillarFamilyIds(this: PlanStore, id: string): Set<string> {
    return new Set(pillarFamily(this.data, id));
  },

  /** Why a pillar cannot be deleted, or null when it can. */
  canDeletePillar(this: PlanStore, id: string): string | null {
    if (!recordById(this.data.pillars, id)) return 'That pillar no longer exists.';
    const family = this.pillarFamilyIds(id);
    const held = this.data.goals.filter(
      (goal) => family.has(goal.pillarId ?? '') && goalCategory(goal),
    ).length;
    if (!held) return null;
    return held === 1
      ? 'It still holds 1 vision. Move or delete it on the Vision board first.'
      : `It still holds ${held} visions. Move or delete them on the Vision board first.`;
  },
};

/** Adding, changing and deleting the pillars of a life. */
export const pillarOperations = {
  /** Adds a pillar as the last one; its name gets a number when another pillar has it. */
  addPillar(this: PlanStore, typedName: string, fields: Changes<Pillar> = {}): Pillar {
    const name = this.freeName('pillar', typedName);
    const pillar: Pillar = {
      id: this.id('p'),
      name,
      glyph: firstCharacter(name).toUpperCase(),
      hue: (this.data.pillars.length * 47 + 160) % 360,
      satisfaction: null,
      desiredSatisfaction: null,
      energy: 'low',
      desiredEnergy: 'medium',
      targetHoursPerWeek: null,
      stance: 'maintaining',
      deferredUntil: null,
      missing: false,
      notes: [],
      order: orderAfter(this.data.pillars),
      system: null,
      ...withoutAbsent(fields),
    };
    this.data.pillars.push(pillar);
    trackEvent('pillar_created', undefined, { type: 'pillar', id: pillar.id });
    return pillar;
  },

  renamePillar(this: PlanStore, id: string, name: string): void {
    const pillar = this.edit('pillars', id);
    if (!pillar || this.nameRefused('pillar', name, id, pillar.name)) return;
    this.checkpoint('Renamed the pillar');
    pillar.name = name.trim();
  },

  updatePillar(this: PlanStore, id: string, changes: Changes<Pillar>): void {
    const pillar = this.edit('pillars', id);
    if (!pillar) return;
    this.checkpoint('Changed the pillar');
    assignChanges(pillar, changes);
  },

  /** Rates a pillar from 1 to 5, or removes its rating. */
  setSatisfaction(this: PlanStore, id: string, satisfaction: number | null): void {
    this.updatePillar(id, { satisfaction });
  },

  /**
   * Deletes a pillar with its visions; other things that belonged to it stay. Returns the reason if it can't be
   * deleted.
   */
  deletePillar(this: PlanStore, id: string): string | null {
    const refusal = this.canDeletePillar(id);
    if (refusal) return refusal;
    this.deletion('Deleted the pillar');
    // The Inbox may be linked to a pillar, but is never deleted with it.
    deleteOwnedLists(this, (list) => list.isDefault && !list.isInbox && list.pillarId === id);

    const { tasks, habits, notes, lists, notepads, events, localSeries } = this.data;
    // The copies of a repeating event take their pillars from it.
    for (const record of [...tasks, ...habits, ...lists, ...notepads, ...localSeries])
      leavePillar(this, record, id);
    const now = new Date().toISOString();
    for (const note of notes) if (leavePillar(this, note, id)) this.edit(note).updatedAt = now;
    for (const event of events) {
      if (event.sourceId !== localCalendarId || !event.pillarIds) continue;
      if (leavePillar(this, event, id)) this.edit(event).syncedAt = now;
    }

    for (const project of this.data.projects) if (project.pillarId === id) this.edit(project).pillarId = '';
    this.data.pillarVisions = this.data.pillarVisions.filter((vision) => vision.pillarId !== id);
    this.data.pillars = this.data.pillars.filter((pillar) => pillar.id !== id);
    this.pruneShortcuts();
    return null;
  },
};
