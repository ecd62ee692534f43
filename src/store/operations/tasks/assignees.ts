import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import { cleanAssigneeName, customAssigneeRef, findAssigneeByName } from '#plan/document/assignees.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

const descriptionMax = 160;

type AssigneeFields = { [Field in 'name' | 'description' | 'image']?: CustomAssignee[Field] | undefined };

/** An assignee with some fields changed. A blank description or an empty image is removed. */
function withFields(assignee: CustomAssignee, { name, description, image }: AssigneeFields): CustomAssignee {
  const changed = { ...assignee, name: cleanAssigneeName(name ?? '') || assignee.name };
  if (description !== undefined) changed.description = cutText(description.trim(), descriptionMax);
  if (image !== undefined) changed.image = image;
  if (!changed.description) delete changed.description;
  if (!changed.image) delete changed.image;
  return changed;
}

/** People without an account here, to whom tasks can be assigned. */
export const assigneeOperations = {
  /** Adds an assignee and returns its id; if the name already exists, it returns the id of the assignee who has it. */
  addAssignee(this: PlanStore, name: string, fields: Omit<AssigneeFields, 'name'> = {}): string {
    const assignees = this.data.settings.assignees ?? [];
    const wanted = cleanAssigneeName(name) || 'New assignee';
    const known = findAssigneeByName(assignees, wanted);
    if (known) return known.id;
    this.checkpoint('Added a custom assignee');
    const id = this.id('ca');
    this.updateSettings({ assignees: [...assignees, withFields({ id, name: wanted }, fields)] });
    return id;
  },

  updateAssignee(this: PlanStore, id: string, fields: AssigneeFields): void {
    const assignees = this.data.settings.assignees ?? [];
    if (!recordById(assignees, id)) return;
    this.checkpoint('Changed a custom assignee');
    this.updateSettings({
      assignees: assignees.map((assignee) => (assignee.id === id ? withFields(assignee, fields) : assignee)),
    });
  },

  /** Deletes an assignee and returns how many tasks were assigned to it. These are then assigned to nobody. */
  deleteAssignee(this: PlanStore, id: string): number {
    const assignees = this.data.settings.assignees ?? [];
    if (!recordById(assignees, id)) return 0;
    this.checkpoint('Deleted a custom assignee');
    const assigned = this.data.tasks.filter((task) => task.assignee === customAssigneeRef(id));
    for (const task of assigned) this.edit(task).assignee = null;
    this.bury(id);
    this.data.settings.assignees = assignees.filter((assignee) => assignee.id !== id);
    return assigned.length;
  },
};
