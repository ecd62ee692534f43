import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import type { Space } from '#plan/document/board-types.ts';
import { spaceHues } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanStore } from '#store/plan-store.ts';

const nameLimit = 40;

const takenBy = (spaces: readonly Space[], name: string): Space | undefined =>
  spaces.find((space) => space.name.toLowerCase() === name.toLowerCase());

const spaceName = (name: string): string => cutText(name.trim(), nameLimit);

interface InSpace {
  id: string;
  spaceId?: string;
}

/** The collections whose records can lie in a space. */
function collectionsInSpaces(
  plan: PlanDocument,
): Record<'list' | 'notebook' | 'goal' | 'habit' | 'source', InSpace[]> {
  return {
    list: plan.lists,
    notebook: plan.notepads,
    goal: plan.goals,
    habit: plan.habits,
    source: plan.calendar.sources,
  };
}

/** What can be put into a space: a record of the plan, a calendar source or a share. */
export type SpaceItemKind = 'list' | 'notebook' | 'goal' | 'habit' | 'source' | 'share';

/** Making, changing and deleting spaces, and putting things into them. */
export const spaceOperations = {
  addSpace(this: PlanStore, typedName: string): Space | undefined {
    const name = spaceName(typedName);
    const spaces = this.data.spaces;
    if (!name || takenBy(spaces, name)) return undefined;
    const order = spaces.length;
    const hue = spaceHues[order % spaceHues.length] ?? spaceHues[0];
    const space: Space = { id: this.id('sp'), name, hue, order, createdAt: new Date().toISOString() };
    spaces.push(space);
    return space;
  },

  updateSpace(this: PlanStore, id: string, changes: Partial<Omit<Space, 'id'>>): boolean {
    const space = this.edit('spaces', id);
    if (!space) return false;
    const patch = { ...changes };
    if (patch.name !== undefined) {
      patch.name = spaceName(patch.name);
      const taken = this.data.spaces.some((other) => other !== space && takenBy([other], patch.name ?? ''));
      if (!patch.name || taken) return false;
    }
    Object.assign(space, patch);
    return true;
  },

  /** Deletes a space and returns how many records and shares lay in it; they stay. */
  deleteSpace(this: PlanStore, id: string): number {
    const space = recordById(this.data.spaces, id);
    if (!space) return 0;
    this.checkpoint(`Deleted the space ${space.name}`);
    let moved = 0;
    for (const record of Object.values(collectionsInSpaces(this.data)).flat()) {
      if (record.spaceId !== id) continue;
      delete this.edit(record).spaceId;
      moved++;
    }
    const shares = this.data.settings.shareSpaces ?? {};
    for (const share of Object.keys(shares)) {
      if (shares[share] !== id) continue;
      shares[share] = '';
      moved++;
    }
    this.data.spaces = this.data.spaces.filter((other) => other !== space);
    return moved;
  },

  /** Puts a thing into a space, or out of any when no space is given. */
  setSpace(this: PlanStore, kind: SpaceItemKind, id: string, spaceId?: string): void {
    if (spaceId && !recordById(this.data.spaces, spaceId)) return;
    if (kind === 'share') {
      this.data.settings.shareSpaces = { ...this.data.settings.shareSpaces, [id]: spaceId ?? '' };
      return;
    }
    const record = this.edit(recordById(collectionsInSpaces(this.data)[kind], id));
    if (!record) return;
    if (spaceId) record.spaceId = spaceId;
    else delete record.spaceId;
  },
};
