/*
 * Shows the milestones of a goal as rows whose name, value, date and tick can be edited in place.
 * The rows are drawn from `milestonesOf`, but nearly every edit passes through `edit`, which
 * fetches the goal again and hands a copy of its present milestones to a change function. Deleting
 * and going back to automatic take the longer way through `discard`, which adds the offer to undo.
 */
import './goal-fields.css';
import './milestone-editor.css';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv, makeGroup, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import type { Goal, GoalMilestone } from '#plan/document/goal-types.ts';
import { copyMilestonesOf, type MilestoneState, milestonesOf } from '#plan/goals/milestones.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinToggle } from '#tasks/row/priority-pin.ts';
import { settledField } from '#tasks/settled-field.ts';
import { typeOverNewest } from './type-over.ts';

/**
 * The goal and milestone as they were when drawn. Edits use their ids to find the present ones, so
 * older objects here don't overwrite newer data.
 */
interface MilestoneRow {
  store: PlanStore;
  goal: Goal;
  milestone: MilestoneState;
}

/**
 * Changes the current milestones of a goal as one undo step. Automatic milestones become the goal's own by that, and with
 * null they return.
 */
function edit(
  { store, goal }: Omit<MilestoneRow, 'milestone'>,
  says: string,
  change: (milestones: GoalMilestone[]) => GoalMilestone[] | null,
): void {
  // The goal may have been deleted since the row was drawn, and then nothing is stored.
  const current = recordById(store.data.goals, goal.id);
  if (!current) return;
  store.setGoalMilestones(goal.id, change(copyMilestonesOf(current)), says);
}

/** Makes a change that deletes what somebody may have written, and offers to bring it back. */
function discard(...[row, says, change]: Parameters<typeof edit>): void {
  // The parameters are taken from `edit`, so both keep the same signature, and one text serves the
  // undo offer and the step itself.
  changeWithUndo(row.store, says, () => edit(row, says, change));
}

/**
 * Merges the changes into the milestone with this id and keeps the others. The whole list is
 * stored even for one changed field.
 */
function change(row: MilestoneRow, changes: Partial<GoalMilestone>, says = 'Changed a milestone'): void {
  const { id } = row.milestone;
  edit(row, says, (all) => all.map((each) => (each.id === id ? { ...each, ...changes } : each)));
}

function tick(row: MilestoneRow): HTMLElement {
  const { goal, milestone } = row;
  const { reached, title } = milestone;
  const face = reached && '✓';
  // A milestone with a number on a quantity goal follows the progress, so it gets a plain mark
  // that can't be pressed. 0 counts as a number here, while null leads to the button below.
  if (goal.measure.kind === 'quantity' && typeof milestone.value === 'number') {
    const mark = makeSpan('ms-tick', face);
    mark.title = reached ? 'Reached' : 'Ticks itself when progress reaches it';
    return mark;
  }
  // The press flips the stored `done`, while the face and the labels follow `reached`.
  const flip = () =>
    change(row, { done: !milestone.done }, milestone.done ? 'Milestone not reached' : 'Milestone reached');
  const button = makeButton('ms-tick', flip, face);
  button.title = reached ? 'Reached. Press to undo.' : 'Mark reached';
  button.ariaLabel = `${title}: ${button.title}`;
  button.ariaPressed = String(reached);
  return button;
}

function nameField(row: MilestoneRow): HTMLInputElement {
  const { title } = row.milestone;
  const field = textInput('Milestone', title);
  field.classList.add('ms-name');
  field.ariaLabel = 'Milestone name';
  field.addEventListener('change', () => {
    // A cleared name is saved as "Milestone". If that is the title already, nothing is stored and
    // the field just shows it again.
    const typed = field.value.trim() || 'Milestone';
    if (typed !== title) change(row, { title: typed });
    else field.value = title;
  });
  return field;
}

/**
 * A missing value is drawn as an empty field, but 0 stays visible as "0", because `??` replaces
 * only null and undefined.
 */
function valueField(row: MilestoneRow, unit: string): HTMLInputElement {
  const field = buildElement('input', {
    class: 'cmp-input ms-value',
    type: 'number',
    step: 'any',
    value: String(row.milestone.value ?? ''),
    placeholder: unit || 'At',
    'aria-label': 'Reached at',
    // Clearing the field gives NaN, which is stored as null. The milestone then has no number to
    // tick itself by and gets a button again.
    onChange: () => change(row, { value: Number.isFinite(field.valueAsNumber) ? field.valueAsNumber : null }),
  });
  return field;
}

function milestoneRow(row: MilestoneRow): HTMLElement {
  const { store, goal, milestone } = row;
  const { id, title, reached, pinned } = milestone;
  const removeIt = () => discard(row, 'Deleted a milestone', (all) => all.filter((each) => each.id !== id));
  const remove = removeButton(`Delete milestone ${title}`, removeIt, {
    className: 'icon-btn ms-x',
    title: 'Delete milestone',
  });
  const date = settledField('date', milestone.date, 'Milestone date', (day) => change(row, { date: day }));
  date.classList.toggle('is-empty', !milestone.date);
  // The value field is left out for other kinds of measure, where `tick` ignores the value. The
  // pin has its own store call and doesn't pass through `edit`.
  const element = makeGroup(
    reached ? 'ms-row is-reached' : 'ms-row',
    title,
    tick(row),
    nameField(row),
    makeDiv('ms-when', goal.measure.kind === 'quantity' && valueField(row, goal.measure.unit), date),
    priorityPinToggle(pinned, () => store.setMilestonePinned(goal.id, id, !pinned)),
    remove,
  );
  element.dataset.record = `milestone:${id}`;
  return element;
}

/** The milestones of a goal as editable rows. */
export function renderMilestoneEditor(store: PlanStore, goalId: string): HTMLElement {
  // Looks the goal up by id, so the rows show what the store holds now. A goal that is gone gives
  // an empty block.
  const goal = recordById(store.data.goals, goalId);
  if (!goal) return makeDiv('ms');
  const milestones = milestonesOf(goal);
  const add = () => {
    const id = `ms-${Date.now().toString(36)}`;
    const milestone = { id, title: 'New milestone', date: null, value: null, done: false };
    // The milestone has to be stored before `typeOverNewest` is called, as that is meant for the
    // name of the new row.
    edit({ store, goal }, 'Added a milestone', (all) => [...all, milestone]);
    typeOverNewest('.ms-name');
  };
  // Null drops the goal's own list. The button for this appears only on quantity goals that have
  // such a list, and an empty one counts, since an empty array is truthy.
  const useAutomatic = () => discard({ store, goal }, 'Milestones back to automatic', () => null);
  return makeDiv(
    'ms',
    milestones.length > 0
      ? milestones.map((milestone) => milestoneRow({ store, goal, milestone }))
      : makeDiv('ms-none', 'None'),
    makeDiv(
      'ms-foot',
      makeButton('add-btn', add, '+ Milestone'),
      goal.measure.kind === 'quantity' &&
        goal.milestones &&
        makeButton('add-btn', useAutomatic, 'Use automatic'),
    ),
  );
}
