import { recordById } from '#foundation/records.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { renderMeasureEditor } from '#goals/controls/measure-editor.ts';
import {
  fieldUnderName,
  lineField,
  type MeasureWords,
  measureFields,
} from '#goals/controls/measure-fields.ts';
import { renderMilestoneEditor } from '#goals/controls/milestone-editor.ts';
import { noteProgress } from '#goals/controls/reach-goal.ts';
import { goalPhotoButtons } from '#goals/goal-photo.ts';
import { photoView } from '#notes/pictures/photo-view.ts';
import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import {
  categoryStatus,
  goalCategory,
  goalCategoryLabels,
  goalCategoryOrder,
} from '#plan/goals/goal-categories.ts';
import { measureKinds } from '#plan/goals/goal-measures.ts';
import { hasPhoto } from '#plan/goals/visions.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { restoreForText } from '#tasks/window/item-window.ts';
import { renderHorizonField, renderTargetDateField } from './goal-date-fields.ts';
import { renderGoalLinksField } from './goal-links.ts';
import { renderProseField } from './prose-field.ts';

/** An open goal popover. */
export interface GoalView {
  store: PlanStore;
  goal: Goal;
  close: () => void;
}

const stages = goalCategoryOrder.map((id) => ({ id, label: goalCategoryLabels[id] }));

const words: MeasureWords = {
  start: 'Start',
  target: 'Target',
  unit: 'Unit',
  unitHints: { level: 'lb, miles, $', total: 'lb, miles, $' },
  question: 'Question',
  rating: 'Now (1–5)',
};

function row(label: string, control: Child, isWide = false): HTMLElement {
  return makeDiv(
    isWide ? 'goal-row is-wide' : 'goal-row',
    makeSpan('goal-row-name', label),
    makeDiv('goal-row-value', control),
  );
}

/** Changes a goal as one undo step. */
export function changeGoal(store: PlanStore, id: string, says: string, changes: Changes<Goal>): void {
  store.batch(says, () => store.updateGoal(id, changes));
}

/** Measures a goal in another way. A phone has no other way back to what the old measure knew. */
export function changeMeasureKind(store: PlanStore, id: string, kind: GoalMeasure['kind']): void {
  if (recordById(store.data.goals, id)?.measure.kind === kind) return;
  store.setMeasureKind(id, kind);
  undoToast(store, 'Type changed');
}

/** The field for the reason for a goal. */
export function reasonField(store: PlanStore, id: string, placeholder: string): HTMLElement {
  const stored = () => recordById(store.data.goals, id)?.why;
  return renderProseField('Why', stored, placeholder, (text, field) => {
    const isGone = !recordById(store.data.goals, id);
    if (isGone) restoreForText(store, id, field);
    const why = isGone ? field.value.trim() : text;
    store.goOn(field, 'Changed why', () => store.updateGoal(id, { why }));
  });
}

function measureRows({ store, goal }: GoalView): Child {
  const fields = measureFields(store, goal, words);
  if (fields.length > 0) {
    return makeDiv(
      'goal-fields',
      fields.map((field) => fieldUnderName(field)),
    );
  }
  return goal.measure.kind === 'criteria' && row('Criteria', renderMeasureEditor(store, goal));
}

/** The title of the goal, which can be edited, and the button that closes the popover. */
export function goalPopoverHead({ store, goal, close }: GoalView): HTMLElement {
  const rename = (title: string) => changeGoal(store, goal.id, 'Renamed the goal', { title });
  const cross = makeButton('icon-btn goal-pop-x', close, '×');
  cross.ariaLabel = 'Close';
  return makeDiv(
    'goal-pop-head',
    buildElement('h2', null, renameableLabel(goal.title, 'goal-pop-title', rename)),
    cross,
  );
}

/** The rows with all editable details of a goal. */
export function goalPopoverRows(view: GoalView): Child {
  const { store, goal, close } = view;
  const { id, photo } = goal;
  const change = (says: string, changes: Changes<Goal>) => changeGoal(store, id, says, changes);
  const isOnBoard = goal.showOnBoard !== false;
  return [
    hasPhoto(photo) && photoView('goal-pop-photo', photo, goal.title),
    row(
      'Stage',
      selectControl('Stage', goalCategory(goal) ?? 'dream', stages, (category) =>
        noteProgress(store, id, 'Changed the stage', () => store.updateGoal(id, categoryStatus(category))),
      ),
    ),
    row(
      'Show on Vision board',
      buildSwitchSelect({
        label: 'Show on Vision board',
        on: isOnBoard,
        flip: () => change('Changed the Vision board', { showOnBoard: !isOnBoard }),
      }),
    ),
    row(
      'Finish line',
      lineField('Finish line', 'What “done” looks like', goal.outcome ?? '', (outcome) =>
        change('Changed the finish line', { outcome }),
      ),
    ),
    row('Why', reasonField(store, id, 'Why it matters')),
    row(
      'Target date',
      renderTargetDateField(goal.targetDate, (targetDate) =>
        change('Changed the target date', { targetDate }),
      ),
    ),
    row(
      'Horizon',
      renderHorizonField(goal.horizon, (horizon) => change('Changed the horizon', { horizon })),
    ),
    row(
      'Type',
      selectControl('Type', goal.measure.kind, measureKinds, (kind) => changeMeasureKind(store, id, kind)),
    ),
    measureRows(view),
    row('Milestones', renderMilestoneEditor(store, id), true),
    row('Photo', goalPhotoButtons(store, goal)),
    row('Linked to', renderGoalLinksField(store, goal, close)),
  ];
}
