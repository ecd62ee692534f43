import { editLaneName, laneSettingsToOpen } from '#boards/board-state.ts';
import type { BoardKind } from '#foundation/basic-types.ts';
import { boardGroupOptions, normalizeBoardView } from '#plan/boards/board-view.ts';
import { columnRuleLabel, columnRules, filterRule, laneRuleOf } from '#plan/boards/column-rules.ts';
import { laneWordTitle, mainSlot } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { ColumnRow, ColumnsSectionModel, GroupSortChoice } from './group-sort-model.ts';

const ownColumns = 'column';
const newName = 'New column';

/** Describes the columns of a board for the Group & Sort editor, with the functions that create new ones. */
export function boardColumnsModel(
  store: PlanStore,
  kind: BoardKind,
  boardId: string,
  shapeId: string | undefined,
  groups: readonly GroupSortChoice[],
  setGroup: (id: string) => void,
): ColumnsSectionModel {
  const word = laneWordTitle(shapeId);
  const { group } = normalizeBoardView(store.mainBlockView(kind, boardId));
  const isGrouped = group !== ownColumns;
  const named = groups.find(({ id }) => id === group) ?? boardGroupOptions.find(({ id }) => id === group);

  const lanes = store.lanesIn(kind, boardId, mainSlot);
  const rowOf = (lane: Lane): ColumnRow => {
    const rule = laneRuleOf(lane);
    return {
      id: lane.id,
      name: lane.name,
      ...(rule && { sub: columnRuleLabel(rule) }),
      off: isGrouped && !lane.beside,
    };
  };
  const custom = lanes.filter((lane) => !laneRuleOf(lane)).map(rowOf);
  const addRuleLane = (rule: string | null, name?: string) =>
    store.addRuleLane(kind, boardId, rule, name, { beside: isGrouped });

  return {
    word,
    custom,
    customNote:
      isGrouped && custom.some(({ off }) => off)
        ? `Dimmed ${word.toLowerCase()}s come back when you pick None. New ones go beside ${named?.label ?? 'the grouping'}.`
        : undefined,
    autos: groups.filter(({ id }) => id !== ownColumns),
    auto: isGrouped ? group : '',
    setAuto: (id) => setGroup(id || ownColumns),
    smart: lanes.filter(laneRuleOf).map(rowOf),
    addCustom: () => {
      const id = isGrouped ? addRuleLane(null, newName) : store.addLane(kind, boardId, newName);
      editLaneName(id ?? undefined);
    },
    addDone: isGrouped || lanes.some(({ done }) => done) ? undefined : () => void addRuleLane('done'),
    defaultOk: !isGrouped,
    habitsOk: true,
    addRule: (rule) => void addRuleLane(rule, columnRules.find(({ id }) => id === rule)?.name),
    addFilter: () => {
      const laneId = addRuleLane(filterRule, newName);
      if (laneId) laneSettingsToOpen.ask(laneId);
    },
    settings: (laneId) => laneSettingsToOpen.ask(laneId),
  };
}
