import './milestone-editor.css';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import type { Goal, GoalMilestone } from '#plan/document/goal-types.ts';
import {
  copyMilestonesOf,
  type MilestoneState,
  milestonesOf,
  placeOnTheWay,
} from '#plan/goals/milestones.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { bindEnterAction } from '#tasks/capture/enter-key.ts';
import { priorityPinToggle } from '#tasks/row/priority-pin.ts';
import { settledField } from '#tasks/settled-field.ts';
import { typeOverNewest } from './type-over.ts';

interface MilestoneRow {
  store: PlanStore;
  goal: Goal;
  milestone: MilestoneState;
}

/** Changes the current milestones of a goal as one undo step. Automatic milestones become the goal's own by that. */
function edit(
  { store, goal }: Omit<MilestoneRow, 'milestone'>,
  says: string,
  change: (milestones: GoalMilestone[]) => GoalMilestone[],
): void {
  const current = recordById(store.data.goals, goal.id);
  if (!current) return;
  store.setGoalMilestones(goal.id, change(copyMilestonesOf(current)), says);
}

function change(row: MilestoneRow, changes: Partial<GoalMilestone>, says = 'Changed a milestone'): void {
  const { id } = row.milestone;
  edit(row, says, (all) => all.map((each) => (each.id === id ? { ...each, ...changes } : each)));
}

function tick(row: MilestoneRow): HTMLElement {
  const { goal, milestone } = row;
  const { reached, title } = milestone;
  const face = reached && '✓';
  if (goal.measure.kind === 'quantity' && typeof milestone.value === 'number') {
    const mark = makeSpan('ms-tick', face);
    mark.title = reached ? 'Reached' : 'Ticks itself when progress reaches it';
    return mark;
  }
  const flip = () =>
    change(row, { done: !milestone.done }, milestone.done ? 'Milestone not reached' : 'Milestone reached');
  const button = makeButton('ms-tick', flip, face);
  button.title = reached ? 'Reached. Press to undo.' : 'Mark reached';
  button.ariaLabel = `${title}: ${button.title}`;
  button.ariaPressed = String(reached);
  return button;
}

const newName = 'New milestone';
/** The milestone that was added last, and the step that has added it. */
let lastAdded: { id: string; step: PlanStore['lastUndo'] } | undefined;

/** Whether a milestone has no name of its own yet, nor anything else. */
function isUntouched({ title, date, value, done, pinned }: MilestoneState): boolean {
  return title === newName && !date && value === null && !done && !pinned;
}

/** Adds a milestone for the person to name. If there is one already, they go on with that. */
function addMilestone(store: PlanStore, goal: Goal): void {
  const current = recordById(store.data.goals, goal.id);
  const newest = current && milestonesOf(current).at(-1);
  if (!newest || !isUntouched(newest)) {
    const id = `ms-${Date.now().toString(36)}`;
    const milestone = { id, title: newName, date: null, value: null, done: false };
    edit({ store, goal }, 'Added a milestone', (all) => [...all, milestone]);
    lastAdded = { id, step: store.lastUndo };
  }
  typeOverNewest('.ms-name');
}

/** Removes a new milestone if the person has left it without a name or anything else. */
function dropUntouched(row: MilestoneRow): void {
  const { store, goal, milestone } = row;
  const { id } = milestone;
  const focused = document.activeElement?.closest<HTMLElement>('.ms-row');
  const current = recordById(store.data.goals, goal.id);
  const left = current && milestonesOf(current).find((each) => each.id === id);
  if (document.hidden || focused?.dataset.record === `milestone:${id}` || !left || !isUntouched(left)) return;
  // If nothing else was done since, nothing is left to undo.
  const { lastUndo } = store;
  if (lastAdded?.id === id && lastAdded.step === lastUndo) store.undoThis(lastUndo);
  else edit(row, 'Deleted a milestone', (all) => all.filter((each) => each.id !== id));
}

function nameField(row: MilestoneRow): HTMLInputElement {
  const { title } = row.milestone;
  const field = textInput('Milestone', title);
  field.classList.add('ms-name');
  field.ariaLabel = 'Milestone name';
  field.addEventListener('change', () => {
    const typed = field.value.trim() || (title === newName ? newName : 'Milestone');
    if (typed !== title) change(row, { title: typed });
    else field.value = title;
  });
  // Enter ends the name and begins the next milestone, until one is left as it is.
  bindEnterAction(field, () => {
    field.blur();
    if (field.value !== newName) addMilestone(row.store, row.goal);
  });
  return field;
}

function valueField(row: MilestoneRow, unit: string): HTMLInputElement {
  const { id } = row.milestone;
  const field = buildElement('input', {
    class: 'cmp-input ms-value',
    type: 'number',
    step: 'any',
    value: String(row.milestone.value ?? ''),
    placeholder: unit || 'At',
    'aria-label': 'Reached at',
    onChange() {
      const value = Number.isFinite(field.valueAsNumber) ? field.valueAsNumber : null;
      edit(row, 'Changed a milestone', (all) => {
        const changed = all.map((each) => (each.id === id ? { ...each, value } : each));
        return placeOnTheWay(row.goal, changed, id);
      });
    },
  });
  return field;
}

function milestoneRow(row: MilestoneRow): HTMLElement {
  const { store, goal, milestone } = row;
  const { id, title, reached, pinned } = milestone;
  const remove = makeButton(
    'icon-btn ms-x',
    () => edit(row, 'Deleted a milestone', (all) => all.filter((each) => each.id !== id)),
    '×',
  );
  remove.title = 'Delete milestone';
  const date = settledField('date', milestone.date, 'Milestone date', (day) => change(row, { date: day }));
  date.classList.toggle('is-empty', !milestone.date);
  remove.ariaLabel = `Delete milestone ${title}`;
  return buildElement(
    'div',
    {
      class: reached ? 'ms-row is-reached' : 'ms-row',
      dataset: { record: `milestone:${id}` },
      onFocusOut: () => setTimeout(() => afterPointerUp(() => dropUntouched(row))),
    },
    tick(row),
    nameField(row),
    makeDiv('ms-when', goal.measure.kind === 'quantity' && valueField(row, goal.measure.unit), date),
    priorityPinToggle(pinned, () => store.setMilestonePinned(goal.id, id, !pinned)),
    remove,
  );
}

/** The milestones of a goal as editable rows. */
export function renderMilestoneEditor(store: PlanStore, goalId: string): HTMLElement {
  const goal = recordById(store.data.goals, goalId);
  if (!goal) return makeDiv('ms');
  const milestones = milestonesOf(goal);
  const useAutomatic = () => store.setGoalMilestones(goalId, null, 'Milestones back to automatic');
  return makeDiv(
    'ms',
    milestones.length > 0
      ? milestones.map((milestone) => milestoneRow({ store, goal, milestone }))
      : makeDiv('ms-none', 'None'),
    makeDiv(
      'ms-foot',
      makeButton('goal-add', () => addMilestone(store, goal), '+ Milestone'),
      goal.measure.kind === 'quantity' &&
        goal.milestones &&
        makeButton('goal-add', useAutomatic, 'Use automatic'),
    ),
  );
}
