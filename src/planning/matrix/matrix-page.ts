import './matrix-page.css';
import { todayKey } from '#foundation/dates.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import {
  matrixColumns,
  matrixGoalDots,
  matrixImpacts,
  matrixStages,
  matrixTaskDots,
} from '#plan/planning/priority-matrix.ts';
import { plannerCard } from '#planning/planner-card.ts';
import { openScreen } from '#shell/openers.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { matrixChart } from './matrix-chart.ts';

/** The page that arranges goals and open tasks by date and importance. */
export function renderPriorityMatrix({ store, go }: PageContext): HTMLElement {
  const today = todayKey();
  const shared = { columns: matrixColumns, isForFingers: isPhoneWidth() };
  const goals = () =>
    matrixChart({
      ...shared,
      rows: matrixStages,
      axis: 'Stage',
      dots: matrixGoalDots(store.data, today),
      ringRow: matrixStages.indexOf('Dream'),
      open: (id) => go('goal', id),
    });
  const tasks = () =>
    matrixChart({
      ...shared,
      columns: ['No deadline', ...matrixColumns.slice(1)],
      rows: matrixImpacts,
      axis: 'Impact',
      dots: matrixTaskDots(store.data, today),
      open: (id) => openScreen('openTaskWindow', store, id),
    });
  return makeDiv(
    'view pm-view',
    buildElement('h1', { class: 'page-title' }, 'Priority matrix'),
    makeDiv(
      'pm-pair',
      plannerCard('', 'Goals', null, part('goals', goals)),
      plannerCard('', 'Tasks', null, part('tasks', tasks)),
    ),
  );
}
