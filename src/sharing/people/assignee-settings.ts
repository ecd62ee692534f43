import './share-assignees.css';
import { plural } from '#foundation/text.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { customAssigneeRef } from '#plan/document/assignees.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openAssigneeEditor } from './assignee-editor.ts';
import { assigneeFace } from './assignee-face.ts';

/** The number of tasks of each assignee, without released tasks. */
function countTasks({ data }: PlanStore): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { assignee, status } of data.tasks) {
    if (assignee && status !== 'released') counts.set(assignee, (counts.get(assignee) ?? 0) + 1);
  }
  return counts;
}

function assigneeRow(store: PlanStore, assignee: CustomAssignee, count: number): HTMLElement {
  const { id, name, description } = assignee;
  const remove = () => {
    const freed = store.deleteAssignee(id);
    const says = `Deleted ${name}`;
    undoToast(store, freed > 0 ? `${says} · ${plural(freed, 'task')} back to nobody` : says);
  };
  const edit = makeButton('mini-btn', () => openAssigneeEditor(store, { existing: assignee }), 'Edit');
  edit.ariaLabel = `Edit ${name}`;
  return makeDiv(
    'as-row',
    assigneeFace(assignee, 40),
    makeDiv(
      'as-row-words',
      makeDiv('as-row-name', name),
      description && makeDiv('as-row-sub', description),
      makeDiv('as-row-sub', plural(count, 'task')),
    ),
    edit,
    removeButton(`Delete ${name}`, remove, { className: 'mini-btn is-danger', title: '', face: 'Delete' }),
  );
}

/** The person's own custom assignees, with buttons to add, edit and delete them. */
export function renderAssigneeSettings(store: PlanStore): HTMLElement[] {
  const { assignees = [] } = store.data.settings;
  const counts = countTasks(store);
  const add = () => openAssigneeEditor(store);
  return [
    makeDiv('as-row-foot', makeButton('mini-btn', add, '+ New custom assignee')),
    ...assignees.map((assignee) =>
      assigneeRow(store, assignee, counts.get(customAssigneeRef(assignee.id)) ?? 0),
    ),
    ...(assignees.length === 0 ? [makeDiv('as-row-foot as-row-sub', 'No custom assignees yet')] : []),
  ];
}
