import '#planning/planner-card.css';
import './suggestion-tabs.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameLong, dayNameShort, todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { afterChange, part } from '#foundation/ui/parts.ts';
import { renderActiveGoalsList } from '#goals/active-goals.ts';
import { tabStrip } from '#pages/tab-strip.ts';
import type { Task } from '#plan/document/task-types.ts';
import { activeGoals } from '#plan/goals/goal-categories.ts';
import { type CleanupCandidate, cleanupCandidates, cleanupReason } from '#plan/planning/clean-up.ts';
import { planViewConfig } from '#plan/planning/planner-choices.ts';
import { type DayPlanTab, dayPlanTabs, plannerTabShown } from '#plan/planning/planner-prefs.ts';
import { dayPlanOf, type OfferedTask } from '#plan/planning/suggestions.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { doWithUndo } from './decide.ts';
import { chosenSuggestionTab, overdueShown, type RowsShown, suggestedShown } from './decision-state.ts';
import { renderSuggestionCard, type SuggestionCardOptions } from './suggestion-card.ts';

/** For which planner tasks are offered. */
export interface SuggestionOptions extends Pick<SuggestionCardOptions, 'day' | 'move'> {
  view: 'today' | 'tomorrow' | 'week' | 'month';
}

/** One tab of what is offered. */
interface SuggestionTab {
  id: DayPlanTab;
  isOffered: boolean;
  count: number;
  isLate?: boolean;
  draw: () => Child;
}

function cleanupWhy(candidate: CleanupCandidate): string {
  switch (candidate.kind) {
    case 'overdue':
      return `Overdue · ${plural(candidate.age, 'day')}`;
    case 'expired':
      return 'Past its deadline';
    case 'stale':
      return cleanupReason(candidate);
    case 'undated':
      return 'No date';
  }
}

/** What is left of today while tomorrow is planned. */
function leftOverTasks({ data }: PlanStore, { view }: SuggestionOptions): readonly Task[] {
  return view === 'tomorrow' ? tasksOfDay(data, todayKey()).filter(({ status }) => status === 'open') : [];
}

function moveAllButton(store: PlanStore, tasks: readonly Task[], day: DayKey, redraw: () => void): Child {
  const moveAll = () => {
    const says = `Moved ${plural(tasks.length, 'task')} to ${dayNameLong(day)}`;
    store.moveToDay(
      tasks.map(({ id }) => id),
      day,
      says,
    );
    return says;
  };
  return makeButton('mini-btn', () => doWithUndo(store, moveAll, redraw), `Move all to ${dayNameShort(day)}`);
}

function drawSuggestionTabs(
  store: PlanStore,
  rerender: () => void,
  { go }: Pick<ShellHooks, 'go'>,
  options: SuggestionOptions,
): HTMLElement | undefined {
  const { data } = store;
  const { day, view, move } = options;
  const redraw = afterChange(rerender);
  const config = planViewConfig(data, view === 'week' || view === 'month' ? 'week' : 'today');

  const left = leftOverTasks(store, options);
  const isNotLeft = ({ task }: OfferedTask) => !left.includes(task);
  const plan = dayPlanOf(data, config, day);
  const overdue = plan.overdue.filter(isNotLeft);
  const suggested = plan.suggested.filter(isNotLeft);
  const candidates = cleanupCandidates(data);

  const card = (task: Task, why: string) => renderSuggestionCard(store, task, why, { day, move, rerender });
  const foot = (...buttons: Child[]) => buttons.some(Boolean) && makeDiv('suggestions-foot', buttons);
  const more = (count: number, shown: RowsShown) =>
    count > shown.rows &&
    makeButton(
      'mini-btn',
      () => {
        shown.showMore();
        redraw();
      },
      `See ${count - shown.rows} more`,
    );
  const rows = (offered: readonly OfferedTask[], shown: RowsShown, none: string): Child => [
    offered.length === 0 && makeDiv('suggestions-none', none),
    offered.slice(0, shown.rows).map(({ task, why }) => card(task, why)),
  ];

  const all: readonly SuggestionTab[] = [
    {
      id: 'left',
      isOffered: left.length > 0,
      count: left.length,
      draw: () => [
        left.map((task) => card(task, 'From today')),
        foot(moveAllButton(store, left, day, redraw)),
      ],
    },
    {
      id: 'overdue',
      isOffered: config.overdue,
      count: overdue.length,
      isLate: overdue.length > 0,
      draw: () => [rows(overdue, overdueShown, 'Nothing overdue'), foot(more(overdue.length, overdueShown))],
    },
    {
      id: 'goals',
      isOffered: true,
      count: activeGoals(data).length,
      draw: () => renderActiveGoalsList(store, { day, rerender, taskRow: (task) => card(task, 'No date') }),
    },
    {
      id: 'suggested',
      isOffered: config.suggested || config.noDate || config.someday,
      count: suggested.length,
      draw: () => [rows(suggested, suggestedShown, 'None'), foot(more(suggested.length, suggestedShown))],
    },
    {
      id: 'cleanup',
      isOffered: true,
      count: candidates.length,
      draw: () => [
        rows(
          candidates.slice(0, overdueShown.rows).map((each) => ({ task: each.task, why: cleanupWhy(each) })),
          overdueShown,
          'Nothing to clean up',
        ),
        foot(
          more(candidates.length, overdueShown),
          candidates.length > 0 && makeButton('mini-btn', () => go('reviewnow'), 'Clean up tasks'),
        ),
      ],
    },
  ];
  const tabs = all.filter(({ id, isOffered }) => isOffered && plannerTabShown(data, id));
  const open =
    tabs.find(({ id }) => id === chosenSuggestionTab.value) ??
    tabs.find(({ id }) => id === 'left') ??
    tabs.find(({ id, count }) => id === 'overdue' && count > 0) ??
    tabs[0];
  if (!open) return undefined;

  const labelOf = (id: DayPlanTab) => dayPlanTabs.find((tab) => tab.id === id)?.label ?? '';
  const panel = makeDiv('suggestions-panel', open.draw());
  panel.role = 'tabpanel';
  panel.ariaLabel = labelOf(open.id);
  return makeDiv(
    'planner-card suggestions',
    tabStrip(
      tabs.map(({ id, count, isLate }) => ({
        name: labelOf(id),
        count,
        isLate,
        isOn: id === open.id,
        choose() {
          chosenSuggestionTab.value = id;
          redraw();
        },
      })),
    ),
    panel,
  );
}

/** Tasks that could go on the day being planned, under tabs; nothing when the person has hidden them all. */
export function renderSuggestionTabs(
  ...given: Parameters<typeof drawSuggestionTabs>
): HTMLElement | undefined {
  return part('suggestions', () => drawSuggestionTabs(...given));
}
