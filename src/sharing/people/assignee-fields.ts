import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { latest, recordById } from '#foundation/records.ts';
import { customAssigneeRef } from '#plan/document/assignees.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeTask } from '#tasks/change-task.ts';
import { openAssigneeEditor } from './assignee-editor.ts';
import {
  assigneesToAdd,
  customAssigneeOptions,
  planTaskAssigneeOption,
  sharedAssigneeOption,
  sharePeopleOptions,
  workingShare,
} from './assignee-options.ts';
import { assigneeField } from './assignee-picker.ts';

/** Opens the editor for a new custom assignee. `onCreated` gets the assignee once it is saved. */
export function createAssignee(
  store: PlanStore,
  name: string,
  onCreated: (made: CustomAssignee) => void,
): void {
  openAssigneeEditor(store, {
    name,
    onSaved: (id) => {
      const made = recordById(store.data.settings.assignees, id);
      if (made) onCreated(made);
    },
  });
}

/** Adds one of the person's custom assignees to a share. Resolves to whether the share has the assignee afterwards. */
export function addToShare(engine: ShareEngine, shareId: string, assignee: CustomAssignee): Promise<boolean> {
  const { assignees } = engine.store.data.settings;
  return engine.offerAssignee(shareId, latest(assignees, assignee), engine.myEmail ?? undefined);
}

/** The control that assigns a task of the person's own plan. */
export function planTaskAssigneeField(store: PlanStore, task: Task): HTMLElement {
  const findShare = () => workingShare(store.data, latest(store.data.tasks, task));
  const assign = (ref?: string) =>
    changeTask(store, task.id, 'Changed the assignee', { assignee: ref ?? null });
  const set = async (ref?: string, adds?: CustomAssignee) => {
    const share = findShare();
    if (!share || !adds || (await addToShare(share.engine, share.id, adds))) assign(ref);
  };
  return assigneeField({
    value: planTaskAssigneeOption(store.data, task),
    // These are read when the picker opens, because somebody may have joined since the task's window was drawn.
    get people() {
      const share = findShare();
      return share ? sharePeopleOptions(share.engine, share.id) : [];
    },
    get customs() {
      const share = findShare();
      return customAssigneeOptions(
        share ? share.engine.assigneesOf(share.id) : store.data.settings.assignees,
      );
    },
    get others() {
      const share = findShare();
      return share ? assigneesToAdd(share.engine, share.id) : [];
    },
    canCreate: true,
    editable: true,
    set,
    create: (name) => createAssignee(store, name, (made) => void set(customAssigneeRef(made.id), made)),
  });
}

/**
 * The control that assigns a task on somebody else's list. Only people who manage the share can add custom assignees.
 */
export function sharedTaskAssigneeField(
  engine: ShareEngine,
  shareId: string,
  { ref, editable, set }: { ref: string | null | undefined; editable: boolean; set: (ref?: string) => void },
): HTMLElement {
  const manages = engine.manages(shareId);
  const choose = async (picked?: string, adds?: CustomAssignee) => {
    if (!adds || (await addToShare(engine, shareId, adds))) set(picked);
  };
  return assigneeField({
    value: sharedAssigneeOption(engine, shareId, ref),
    get people() {
      return sharePeopleOptions(engine, shareId);
    },
    get customs() {
      return customAssigneeOptions(engine.assigneesOf(shareId));
    },
    get others() {
      return manages ? assigneesToAdd(engine, shareId) : [];
    },
    canCreate: manages,
    editable,
    set: choose,
    create: (name) =>
      createAssignee(engine.store, name, (made) => void choose(customAssigneeRef(made.id), made)),
  });
}
