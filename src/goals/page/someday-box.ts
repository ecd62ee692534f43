import { groupSortLabel, openGroupSort } from '#boards/group-sort/group-sort.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { settledPart, standingDiv } from '#foundation/ui/parts.ts';
import { bindGroupOrderDrag } from '#pages/group-order-drag.ts';
import { moveInSequence } from '#plan/boards/saved-order.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import {
  type GoalGroup,
  groupGoals,
  orderedGoalGroups,
  type SomedayLayout,
  somedayLayout,
  sortSomeday,
} from '#plan/goals/someday-groups.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderFoldHead } from './fold-head.ts';
import { renderSomedayLine } from './goal-lines.ts';
import { type GoalPlace, placeGoal, renderGoalList } from './move-goal.ts';
import { type AddPlace, headAdd, renderQuickAdd } from './quick-add.ts';
import { openSomedayColumnSettings, renderColumnAdder } from './someday-columns.ts';
import { isSomedayLayoutChosen, keepGroupOrder, somedayGroupSortModel } from './someday-layout.ts';

interface SomedayView {
  store: PlanStore;
  layout: SomedayLayout;
  /** Whether the goals are probably visible when the page opens. */
  isInSight: boolean;
}

const lines = (view: SomedayView, place: GoalPlace, none = 'Drop a goal here'): HTMLElement =>
  renderGoalList(view.store, place, renderSomedayLine, none, view.isInSight);

/** The goals of a group, divided into subgroups if the person has chosen that. */
function groupBody(view: SomedayView, { goals, fields }: GoalGroup): Child {
  const { store, layout } = view;
  if (layout.split === 'none') return lines(view, { category: 'dream', goals, fields });
  return groupGoals(store.data, goals, layout.split, true).map((part) =>
    makeDiv(
      part.goals.length > 0 ? 'someday-part' : 'someday-part is-empty',
      buildElement('h4', { class: 'someday-part-name' }, part.name || '—'),
      lines(view, {
        category: 'dream',
        goals: part.goals,
        fields,
        fieldsAtEnd: (fields || part.fields) && { ...fields, ...part.fields },
      }),
    ),
  );
}

function columnHead({ store }: SomedayView, { id, name }: GoalGroup, place: AddPlace): HTMLElement {
  const title = `${name} Column Settings`;
  const gear = makeButton(
    'icon-btn',
    () => openSomedayColumnSettings(gear, store, { id, name }),
    buildIcon(iconPaths.gear, 14),
  );
  gear.title = title;
  gear.ariaLabel = title;
  return makeDiv('someday-head', buildElement('h3', null, name), headAdd(place), gear);
}

/** Finds the one column that has moved in the new order, and moves it in the store. */
function moveColumn(store: PlanStore, order: readonly string[], next: readonly string[]): void {
  next.some((id, at) => {
    const isMoved = moveInSequence(order, id, next[at + 1]).join() === next.join();
    if (isMoved) store.reorderSomedayColumn(id, next[at + 1]);
    return isMoved;
  });
}

function renderGroup(view: SomedayView, group: GoalGroup, order: readonly string[]): HTMLElement {
  const { store, layout } = view;
  const isColumn = layout.group === 'columns';
  const place: AddPlace = { category: 'dream', label: '+ Add a goal', columnId: group.id };
  const head = isColumn
    ? columnHead(view, group, place)
    : makeDiv('someday-head', buildElement('h3', null, group.name));
  const section = buildElement(
    'section',
    { class: 'someday-group', 'aria-label': group.name },
    head,
    isColumn && renderQuickAdd(store, place),
    groupBody(view, group),
  );
  // Outside the lists too, a goal lands in the group on which it is dropped.
  bindDropTarget(section, {
    kind: 'vision',
    accepts: (_, event) => !event.defaultPrevented,
    drop: ({ id }) => placeGoal(store, id, { category: 'dream', ...group }, group.goals.length),
  });
  if (order.length < 2) return section;
  const keep = (ids: string[]) =>
    store.batch('Moved the group', () => {
      if (isColumn) moveColumn(store, order, ids);
      else keepGroupOrder(store, layout.group, ids);
    });
  const axis = layout.show === 'list' ? 'y' : 'x';
  bindGroupOrderDrag(head, section, `someday:${layout.group}`, group.id, order, keep, axis);
  return section;
}

/** All groups, or a single list if there are none. */
function groupsOrList(view: SomedayView, groups: readonly GoalGroup[]): HTMLElement {
  const { show, split } = view.layout;
  const [first] = groups;
  if (!first || first.id === 'all') {
    const goals = first?.goals ?? [];
    return first && goals.length > 0 && split !== 'none'
      ? makeDiv('', groupBody(view, first))
      : lines(view, { category: 'dream', goals }, 'No someday goals');
  }
  const order = groups.map(({ id }) => id);
  return makeDiv(
    show === 'list' ? 'someday-groups' : 'someday-groups is-columns',
    groups.map((group) => renderGroup(view, group, order)),
  );
}

function groupSortButton({ store, layout }: Omit<SomedayView, 'isInSight'>): HTMLElement {
  const button = makeButton(
    isSomedayLayoutChosen(layout) ? 'text-btn on' : 'text-btn',
    () => openGroupSort(button, () => somedayGroupSortModel(store)),
    buildIcon(iconPaths.sort, 14),
    groupSortLabel(),
  );
  return button;
}

const isOpen = ({ data }: PlanStore): boolean => data.settings.goalsShown?.someday !== false;

const hasOwnColumns = ({ data }: PlanStore, { group }: SomedayLayout): boolean =>
  group === 'columns' && Boolean(data.settings.goalsSomeday?.columns?.length);

const generalPlace: AddPlace = { category: 'dream', label: '+ Add a someday goal' };

/** The head of the box with someday goals, with its buttons. */
export function renderSomedayHead(store: PlanStore, hasGoals: boolean): HTMLElement {
  const layout = somedayLayout(store.data);
  return renderFoldHead(
    store,
    'someday',
    isOpen(store),
    isOpen(store) && [
      !hasOwnColumns(store, layout) && headAdd(generalPlace),
      hasGoals && groupSortButton({ store, layout }),
    ],
    layout.group === 'columns' && renderColumnAdder(store),
  );
}

/** The someday goals, in the person's own columns or in groups. */
export function renderSomedayGoals(
  store: PlanStore,
  goals: readonly Goal[],
  isInSight: boolean,
): HTMLElement {
  if (!isOpen(store)) return makeDiv('');
  const { data } = store;
  const layout = somedayLayout(data);
  const groups = orderedGoalGroups(data, sortSomeday(goals, layout.sort), layout.group);
  // The groups are redrawn only if they have changed, not after a change to another goal.
  return settledPart('groups', { layout, groups }, () => {
    const view: SomedayView = { store, layout, isInSight };
    return standingDiv('someday-body', [
      ...(hasOwnColumns(store, layout) ? [] : [renderQuickAdd(store, generalPlace)]),
      groupsOrList(view, groups),
    ]);
  });
}
