import { recordById } from '#foundation/records.ts';
import type { PillarGroup } from '#plan/document/settings-types.ts';
import { moveInList } from '#plan/pages/reorder.ts';
import type { PlanStore } from '#store/plan-store.ts';

const groupsOf = (store: PlanStore): readonly PillarGroup[] => store.data.settings.pillarGroups ?? [];

/** Groups under which pillars are shown; their order is the order of the list. */
export const pillarGroupOperations = {
  /** Adds a group and returns its id. */
  addPillarGroup(this: PlanStore, name: string): string {
    const group = { id: this.id('pg'), name: name.trim() || 'New group' };
    this.checkpoint('Added a group of pillars');
    this.updateSettings({ pillarGroups: [...groupsOf(this), group] });
    return group.id;
  },

  renamePillarGroup(this: PlanStore, id: string, typedName: string): void {
    const name = typedName.trim();
    if (!name || !recordById(groupsOf(this), id)) return;
    const pillarGroups = groupsOf(this).map((group) => (group.id === id ? { ...group, name } : group));
    this.checkpoint('Renamed the group');
    this.updateSettings({ pillarGroups });
  },

  /** Deletes a group; its pillars stay, without a group. */
  deletePillarGroup(this: PlanStore, id: string): void {
    if (!recordById(groupsOf(this), id)) return;
    this.checkpoint('Deleted the group');
    for (const pillar of this.data.pillars) if (pillar.groupId === id) delete this.edit(pillar).groupId;
    this.data.settings.pillarGroups = groupsOf(this).filter((group) => group.id !== id);
  },

  movePillarGroup(this: PlanStore, id: string, position: number): void {
    const group = recordById(groupsOf(this), id);
    if (!group) return;
    this.checkpoint('Moved the group');
    this.updateSettings({ pillarGroups: [...moveInList(groupsOf(this), group, position)] });
  },

  /** Puts a pillar into a group, or out of any. */
  setPillarGroup(this: PlanStore, pillarId: string, groupId: string | null): void {
    const pillar = this.edit('pillars', pillarId);
    if (!pillar) return;
    this.checkpoint('Moved the pillar');
    const group = recordById(groupsOf(this), groupId);
    if (group) pillar.groupId = group.id;
    else delete pillar.groupId;
  },
};
