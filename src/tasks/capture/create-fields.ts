import { recordById } from '#foundation/records.ts';
import { type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { type GoalCategory, goalCategoryLabels, goalCategoryOrder } from '#plan/goals/goal-categories.ts';
import { listIdOfBoard } from '#plan/lists/owned-lists.ts';
import type { CreateKind } from '#shell/openers.ts';
import { choiceMenu } from '#tasks/pickers/choice-menu.ts';
import { buildWherePickers } from '#tasks/pickers/where-pickers.ts';
import { buildPillarLinker } from '#tasks/pillar-chips.ts';
import { newEventFields } from './event-fields.ts';
import { type FieldsView, fieldRow, whereRow } from './field-row.ts';
import { linkedToRow } from './linked-to.ts';
import { newGoalPillarId, withLink } from './new-item.ts';
import { noteFields } from './note-fields.ts';
import { taskFields } from './task-fields.ts';

function habitFields(view: FieldsView): Child[] {
  const { item } = view;
  const { store, options, habit } = item;
  const boardListId = options.board && listIdOfBoard(store.data, options.board);
  const { where } = buildWherePickers(store, {
    listId: habit.listId ?? (recordById(store.data.lists, boardListId)?.isInbox ? '' : boardListId),
    forHabit: true,
    onChange: (picked) => {
      habit.listId = picked;
    },
  });
  return [
    whereRow('List', where),
    linkedToRow(view, {
      pillarsNow: () => habit.pillarIds,
      setPillars: (ids) => {
        habit.pillarIds = ids;
      },
      links: {
        now: habit.links,
        set: (link, on) => {
          habit.links = withLink(habit.links, link, on);
        },
      },
    }),
  ];
}

/** The settings for the stage and the pillar of a new goal. */
export function goalRows(store: FieldsView['item']['store'], goal: FieldsView['item']['goal']): Child[] {
  const stages = goalCategoryOrder.map((stage) => [stage, goalCategoryLabels[stage]] as const);
  return [
    fieldRow(
      'Stage',
      choiceMenu('Stage', stages, goal.stage, (stage) => {
        goal.stage = stage as GoalCategory;
      }),
    ),
    fieldRow(
      'Linked to',
      buildPillarLinker(store, newGoalPillarId(store, goal), (pillarId) => {
        goal.pillarId = pillarId;
      }),
    ),
  ];
}

function goalFields({ item, addPillarFirst }: FieldsView): Child[] {
  const { store, goal } = item;
  if (!newGoalPillarId(store, goal)) {
    return [fieldRow('Linked to', makeButton('mini-btn', addPillarFirst, 'Add a pillar first'))];
  }
  return goalRows(store, goal);
}

const hint = (text: string) => () => [makeDiv('newitem-hint', text)];

/** The fields of each kind, below the title. */
export const createFields: Readonly<Partial<Record<CreateKind, (view: FieldsView) => Child[]>>> = {
  task: taskFields,
  event: newEventFields,
  note: noteFields,
  habit: habitFields,
  goal: goalFields,
  view: hint('A page of your own, built from blocks. Opens empty, ready to fill.'),
  folder: hint('A folder in the sidebar to drag lists into.'),
  notebook: hint('A notebook with sections and pages.'),
};
