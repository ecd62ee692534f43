import type { Impact } from '#foundation/basic-types.ts';
import { dateKeyOf, monthDayOrYear } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { memo } from '#foundation/ui/parts.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import { keepUnderPointer } from '#foundation/ui/under-pointer.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { hasNumberMeasure, measureSummary } from '#plan/goals/goal-measures.ts';
import { goalPace } from '#plan/goals/goal-pace.ts';
import { horizonLabel } from '#plan/goals/horizons.ts';
import { impactEnabled, impactOf } from '#plan/tasks/impact.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { impactSegments } from '#tasks/task-controls.ts';
import { goalColour, paceLabel, showGoalDetails } from './goal-side.ts';
import { goalMoveKeys, placeGoal } from './move-goal.ts';
import { clearSelection, selectedGoalId } from './page-state.ts';

function impactControl(store: PlanStore, goal: Goal): HTMLElement | false {
  if (!impactEnabled(store.data)) return false;
  const change = (impact: Impact) =>
    store.batch('Changed the impact', () => store.updateGoal(goal.id, { impact }));
  // In goals that are sorted or grouped by impact, the row moves.
  const pick = (impact: Impact) => keepUnderPointer(control, () => change(impact));
  const control = makeDiv('goal-line-impact', impactSegments(impactOf(goal), pick));
  return control;
}

/** The row of a goal: the parts that all rows share, and the given ones. */
function goalLine(
  store: PlanStore,
  goal: Goal,
  kind: 'active' | 'achieved' | 'someday',
  { mark, under, beside }: { mark?: Child; under?: Child; beside?: Child },
): HTMLElement {
  const { id, title } = goal;
  const isSelected = computed(() => selectedGoalId.value === id);
  const toggle = () => (isSelected && kind === 'active' ? clearSelection() : showGoalDetails(id));
  // Beside the details, the rows above it are taller.
  const open = () => keepUnderPointer(name, toggle);
  const name = makeButton('goal-line-name', open, title);
  name.ariaPressed = String(isSelected);
  name.setAttribute('aria-keyshortcuts', goalMoveKeys);
  const grip = buildElement(
    'span',
    { class: 'goal-grip', title: 'Drag to move', 'aria-hidden': 'true' },
    '⠿',
  );
  const line = buildElement(
    'div',
    {
      class: isSelected ? `goal-line is-${kind} is-selected` : `goal-line is-${kind}`,
      style: { '--dot': goalColour(store, goal) },
      role: 'group',
      'aria-label': title,
    },
    grip,
    makeDiv('goal-line-main', mark ? makeSpan('goal-line-mark', mark) : makeSpan('pillar-dot'), name, under),
    beside,
  );
  wholeCardOpener(line, open);
  return makeDraggable(line, id, 'vision');
}

function progress(store: PlanStore, goal: Goal): Child {
  if (!hasNumberMeasure(goal)) return undefined;
  const { done } = goalPace(goal);
  return [
    progressBar(done / 100, goalColour(store, goal)),
    makeSpan('goal-line-done', `${done}% done`),
    paceLabel(goal),
  ];
}

/** The row of an active goal, with its progress. */
export const renderActiveLine = memo(
  (_store, goal) => goal.id,
  (store: PlanStore, goal: Goal) => {
    const summary = measureSummary(goal);
    return goalLine(store, goal, 'active', {
      under: summary && makeSpan('goal-line-sub', summary),
      beside: [
        makeDiv('goal-line-progress wrap-row', progress(store, goal)),
        makeSpan('goal-line-date', goal.targetDate && monthDayOrYear(goal.targetDate)),
        impactControl(store, goal),
      ],
    });
  },
);

/** The row of an achieved goal, with the day on which it was achieved. */
export const renderAchievedLine = memo(
  (_store, goal) => goal.id,
  (store: PlanStore, goal: Goal) => {
    const reached = goal.achievedAt ?? goal.updatedAt;
    return goalLine(store, goal, 'achieved', {
      mark: '✓',
      beside: makeSpan('goal-line-date', reached && monthDayOrYear(dateKeyOf(reached))),
    });
  },
);

/** The row of a someday goal, with a button that makes it active. */
export const renderSomedayLine = memo(
  (_store, goal) => goal.id,
  (store: PlanStore, goal: Goal) => {
    const horizon = horizonLabel(goal.horizon);
    const activate = () => placeGoal(store, goal.id, { category: 'goal', goals: [] }, 0);
    return goalLine(store, goal, 'someday', {
      under: horizon && makeSpan('chip', horizon),
      beside: [
        makeButton('text-btn is-adder goal-activate', activate, 'Make active'),
        impactControl(store, goal),
      ],
    });
  },
);
