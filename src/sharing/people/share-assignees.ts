/*
 * Builds the settings section in which whoever manages a share adds and takes off its custom
 * assignees. Rows and picker read the current list from the engine, and changes go back through
 * it, so no copy of the list is kept here.
 */
import './share-assignees.css';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { configNote, configSectionHead } from '#foundation/ui/setting-rows.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import type { ShareAssignee } from '#plan/sharing/share-state.ts';
import { assigneeFace } from './assignee-face.ts';
import { addToShare, createAssignee } from './assignee-fields.ts';
import { assigneesToAdd } from './assignee-options.ts';
import { openAssigneePicker } from './assignee-picker.ts';

const saysMs = 2_200;

function assigneeRow(engine: ShareEngine, shareId: string, assignee: ShareAssignee): HTMLElement {
  const { id, name, description, by } = assignee;
  const takeOff = async () => {
    // Reads the list at the click rather than when the row was drawn, so that assignees added in
    // between aren't lost. The engine is given the whole remaining list: from a, b and c, taking
    // off b sends a and c.
    const others = engine.assigneesOf(shareId).filter((other) => other.id !== id);
    if (await engine.setAssignees(shareId, others)) showLightToast(`${name} is off this list`, saysMs);
  };
  return makeDiv(
    'as-row',
    assigneeFace(assignee),
    makeDiv(
      'as-row-words',
      makeDiv('as-row-name', name),
      description && makeDiv('as-row-sub', description),
      makeDiv('as-row-sub', by && by !== engine.myEmail ? `Added by ${by}` : 'Added by you'),
    ),
    removeButton(`Take ${name} off this list`, () => void takeOff()),
  );
}

/** The custom assignees of a shared list. Empty unless the person manages the share. */
export function shareAssigneeSection(engine: ShareEngine, shareId: string): HTMLElement[] {
  if (!engine.manages(shareId)) return [];
  const assignees = engine.assigneesOf(shareId);
  const offer = (assignee: CustomAssignee) => void addToShare(engine, shareId, assignee);
  const openPicker = () =>
    openAssigneePicker(add, {
      value: undefined,
      people: [],
      customs: [],
      others: assigneesToAdd(engine, shareId),
      canCreate: true,
      editable: true,
      // The reference is ignored because nothing is being assigned to a task. Only a pick that
      // brings an assignee to add changes the share.
      set: (_ref, adds) => adds && offer(adds),
      // Hands over the same callback that a pick uses, so both ways of adding end in addToShare.
      create: (name) => createAssignee(engine.store, name, offer),
    });
  const add = makeButton('mini-btn', openPicker, '+ Add custom assignee');
  return [
    configSectionHead('Custom assignees'),
    ...(assignees.length > 0
      ? assignees.map((assignee) => assigneeRow(engine, shareId, assignee))
      : [configNote('None yet')]),
    makeDiv('as-row-foot', add),
  ];
}
