import '#planning/planner-card.css';
import './suggestion-tabs.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameLong, dayNameShort, todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { ownSignal, part, standingDiv } from '#foundation/ui/parts.ts';
import { tabStrip } from '#foundation/ui/tab-strip.ts';
import { renderActiveGoalsList } from '#goals/active-goals.ts';
import type { Task } from '#plan/document/task-types.ts';
import { activeGoals } from '#plan/goals/goal-categories.ts';
import { type CleanupCandidate, cleanupCandidates, cleanupReason } from '#plan/planning/clean-up.ts';
import {
  type DayPlanTab,
  dayPlanTabLabel,
  plannerTabShown,
  planViewConfig,
} from '#plan/planning/planner-prefs.ts';
import { dayPlanOf, type OfferedTask } from '#plan/planning/suggestions.ts';
import { stillOpen, tasksOfDay } from '#plan/tasks/task-queries.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import { doWithUndo } from './decide.ts';
import { chosenSuggestionTab, overdueShown, type RowsShown, suggestedShown } from './decision-state.ts';
import { renderSuggestionCard, type SuggestionCardOptions } from './suggestion-card.ts';

const usualCardPx = 92;

/** The planner and the days for which tasks are suggested. */
export interface SuggestionOptions extends Pick<SuggestionCardOptions, 'day' | 'move'> {
  view: 'today' | 'tomorrow' | 'week' | 'month';
  /** The first and last day, if several days are being planned. Tasks that are planned within them aren't suggested. */
  span?: readonly [first: DayKey, last: DayKey];
}

/** A tab of suggestions. */
interface SuggestionTab {
  id: DayPlanTab;
  count: number;
  isLate?: boolean;
  /** Returns the first tasks of the tab. The tab for goals has none, because goals are drawn in their own way. */
  first?: (rows: number) => readonly OfferedTask[];
  /** How many tasks are shown. Without it, all of them are. */
  shown?: RowsShown;
  /** The text for a tab without tasks. */
  none?: string;
  /** The button below the tasks. */
  foot?: HTMLElement | false;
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

/** Today's open tasks, if tomorrow is being planned. */
function leftOverTasks({ data }: PlanStore, { view }: SuggestionOptions): readonly Task[] {
  return view === 'tomorrow' ? tasksOfDay(data, todayKey()).filter(({ status }) => status === 'open') : [];
}

function isWithin(span: SuggestionOptions['span'], { scheduledFor }: Task): boolean {
  return !!span && !!scheduledFor && scheduledFor >= span[0] && scheduledFor <= span[1];
}

function moveAllButton(store: PlanStore, tasks: readonly Task[], day: DayKey): HTMLElement {
  const moveAll = () => {
    const ids = stillOpen(store.data, tasks).map(({ id }) => id);
    if (!ids.length) return undefined;
    store.moveToDay(ids, day, `Moved ${ids.length} to ${dayNameShort(day)}`);
    return `Moved ${plural(ids.length, 'task')} to ${dayNameLong(day)}`;
  };
  return makeButton('mini-btn', () => doWithUndo(store, moveAll), `Move all to ${dayNameShort(day)}`);
}

/** The tabs that the person hasn't hidden. */
function offeredTabs(
  store: PlanStore,
  options: SuggestionOptions,
  { go }: Pick<ShellHooks, 'go'>,
): readonly SuggestionTab[] {
  const { data } = store;
  const { day, view, span } = options;
  const config = planViewConfig(data, view === 'week' || view === 'month' ? 'week' : 'today');
  const left = leftOverTasks(store, options);
  // The tab stays when its last task was moved. Another one would put its own tasks under the pointer.
  const isLeftShown = ownSignal(`left ${day}`, left.length > 0).value || left.length > 0;
  const leftOnes = new Set(left);
  const isNotLeft = ({ task }: OfferedTask) => !leftOnes.has(task);
  const plan = dayPlanOf(data, config, day);
  const overdue = plan.overdue.filter(isNotLeft);
  const suggested = plan.suggested.filter((offer) => isNotLeft(offer) && !isWithin(span, offer.task));
  const candidates = cleanupCandidates(data);

  const tabs: readonly (SuggestionTab | false)[] = [
    isLeftShown && {
      id: 'left',
      count: left.length,
      first: () => left.map((task) => ({ task, why: 'From today' })),
      none: 'Nothing left over',
      foot: left.length > 0 && moveAllButton(store, left, day),
    },
    config.overdue && {
      id: 'overdue',
      count: overdue.length,
      isLate: overdue.length > 0,
      first: (rows) => overdue.slice(0, rows),
      shown: overdueShown,
      none: 'Nothing overdue',
    },
    { id: 'goals', count: activeGoals(data).length },
    (config.suggested || config.noDate || config.someday) && {
      id: 'suggested',
      count: suggested.length,
      first: (rows) => suggested.slice(0, rows),
      shown: suggestedShown,
      none: 'None',
    },
    {
      id: 'cleanup',
      count: candidates.length,
      first: (rows) => candidates.slice(0, rows).map((each) => ({ task: each.task, why: cleanupWhy(each) })),
      shown: overdueShown,
      none: 'Nothing to clean up',
      foot: candidates.length > 0 && makeButton('mini-btn', () => go('reviewnow'), 'Clean up tasks'),
    },
  ];
  return tabs.filter((tab) => tab !== false).filter(({ id }) => plannerTabShown(data, id));
}

/** The tab to show: the chosen one, or otherwise the most urgent one. */
function openTab(tabs: readonly SuggestionTab[]): SuggestionTab | undefined {
  return (
    tabs.find(({ id }) => id === chosenSuggestionTab.value) ??
    tabs.find(({ id }) => id === 'left') ??
    tabs.find(({ id, count }) => id === 'overdue' && count > 0) ??
    tabs[0]
  );
}

function moreButton({ count, shown }: SuggestionTab): HTMLElement | false {
  if (!shown || count <= shown.rows) return false;
  const showMore = () => shown.showMore();
  return makeButton('mini-btn', showMore, `See ${count - shown.rows} more`);
}

function drawSuggestionTabs(
  store: PlanStore,
  { go }: Pick<ShellHooks, 'go'>,
  options: SuggestionOptions,
): HTMLElement | undefined {
  const { day, move } = options;
  const tabs = offeredTabs(store, options, { go });
  const open = openTab(tabs);
  if (!open) return undefined;

  const card = (task: Task, why: string) => renderSuggestionCard(store, task, why, { day, move });
  const tasks = open.first
    ? drawStretches(
        open.id,
        open.first(open.shown?.rows ?? open.count),
        (some) => some.map(({ task, why }) => card(task, why)),
        usualCardPx,
      )
    : [renderActiveGoalsList(store, { day, taskRow: (task) => card(task, 'No date') })];
  const buttons = [moreButton(open), open.foot].filter((button) => button !== false);
  const panel = standingDiv('suggestions-panel', [
    ...(tasks.length > 0 ? tasks : [makeDiv('suggestions-none', open.none)]),
    makeDiv('suggestions-foot', buttons),
  ]);
  panel.role = 'tabpanel';
  panel.ariaLabel = dayPlanTabLabel(open.id);
  const strip = tabStrip(
    tabs.map(({ id, count, isLate }) => ({
      name: dayPlanTabLabel(id),
      count,
      isLate,
      isOn: id === open.id,
      choose() {
        chosenSuggestionTab.value = id;
      },
    })),
  );
  return standingDiv('planner-card suggestions', [strip, panel]);
}

/** Suggestions for the day that is being planned, in tabs. Undefined if the person has hidden all tabs. */
export function renderSuggestionTabs(
  ...given: Parameters<typeof drawSuggestionTabs>
): HTMLElement | undefined {
  return part('suggestions', () => drawSuggestionTabs(...given));
}
