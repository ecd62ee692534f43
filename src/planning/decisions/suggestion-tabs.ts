import '#planning/planner-card.css';
import './suggestion-tabs.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameLong, dayNameShort, todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { part, standingDiv } from '#foundation/ui/parts.ts';
import { renderActiveGoalsList } from '#goals/active-goals.ts';
import { tabStrip } from '#pages/tab-strip.ts';
import type { Task } from '#plan/document/task-types.ts';
import { activeGoals } from '#plan/goals/goal-categories.ts';
import { type CleanupCandidate, cleanupCandidates, cleanupReason } from '#plan/planning/clean-up.ts';
import { planViewConfig } from '#plan/planning/planner-choices.ts';
import { type DayPlanTab, dayPlanTabLabel, plannerTabShown } from '#plan/planning/planner-prefs.ts';
import { dayPlanOf, type OfferedTask } from '#plan/planning/suggestions.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/late-rows.ts';
import { doWithUndo } from './decide.ts';
import { chosenSuggestionTab, overdueShown, type RowsShown, suggestedShown } from './decision-state.ts';
import { renderSuggestionCard, type SuggestionCardOptions } from './suggestion-card.ts';

const usualCardPx = 92;

/** For which planner tasks are offered. */
export interface SuggestionOptions extends Pick<SuggestionCardOptions, 'day' | 'move'> {
  view: 'today' | 'tomorrow' | 'week' | 'month';
  /** The first and last of several days that are being planned: what has one of them already is not suggested. */
  span?: readonly [first: DayKey, last: DayKey];
}

/** One tab of what is offered. */
interface SuggestionTab {
  id: DayPlanTab;
  count: number;
  isLate?: boolean;
  /** Gives the first of its tasks; the goals draw themselves. */
  first?: (rows: number) => readonly OfferedTask[];
  /** How many of them are shown; without it, all are. */
  shown?: RowsShown;
  /** Stands in place of its tasks when there are none. */
  none?: string;
  /** What can be done with all of them. */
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

/** What is left of today while tomorrow is planned. */
function leftOverTasks({ data }: PlanStore, { view }: SuggestionOptions): readonly Task[] {
  return view === 'tomorrow' ? tasksOfDay(data, todayKey()).filter(({ status }) => status === 'open') : [];
}

function isWithin(span: SuggestionOptions['span'], { scheduledFor }: Task): boolean {
  return !!span && !!scheduledFor && scheduledFor >= span[0] && scheduledFor <= span[1];
}

function moveAllButton(store: PlanStore, tasks: readonly Task[], day: DayKey): HTMLElement {
  const moveAll = () => {
    const says = `Moved ${plural(tasks.length, 'task')} to ${dayNameLong(day)}`;
    store.moveToDay(
      tasks.map(({ id }) => id),
      day,
      says,
    );
    return says;
  };
  return makeButton('mini-btn', () => doWithUndo(store, moveAll), `Move all to ${dayNameShort(day)}`);
}

/** The tabs that the person wants to see. */
function offeredTabs(
  store: PlanStore,
  options: SuggestionOptions,
  { go }: Pick<ShellHooks, 'go'>,
): readonly SuggestionTab[] {
  const { data } = store;
  const { day, view, span } = options;
  const config = planViewConfig(data, view === 'week' || view === 'month' ? 'week' : 'today');
  const left = leftOverTasks(store, options);
  const leftOnes = new Set(left);
  const isNotLeft = ({ task }: OfferedTask) => !leftOnes.has(task);
  const plan = dayPlanOf(data, config, day);
  const overdue = plan.overdue.filter(isNotLeft);
  const suggested = plan.suggested.filter((offer) => isNotLeft(offer) && !isWithin(span, offer.task));
  const candidates = cleanupCandidates(data);

  const tabs: readonly (SuggestionTab | false)[] = [
    left.length > 0 && {
      id: 'left',
      count: left.length,
      first: () => left.map((task) => ({ task, why: 'From today' })),
      foot: moveAllButton(store, left, day),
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

/** The tab that the person has chosen, else what should not wait. */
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
  // Its cards stay where they are when one of them goes.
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

/** Tasks that could go on the day being planned, under tabs; nothing when the person has hidden them all. */
export function renderSuggestionTabs(
  ...given: Parameters<typeof drawSuggestionTabs>
): HTMLElement | undefined {
  return part('suggestions', () => drawSuggestionTabs(...given));
}
