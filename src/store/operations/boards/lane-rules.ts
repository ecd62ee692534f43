import type { BoardKind } from '#foundation/basic-types.ts';
import { columnRules, filterRule } from '#plan/boards/column-rules.ts';
import { appendLane, mainSlot } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { RuleGroup } from '#plan/document/rule-types.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { newRuleGroup } from '#plan/rules/rule-nodes.ts';
import { keepListShape } from '#store/list-shape.ts';
import type { PlanStore } from '#store/plan-store.ts';

const doneRule = 'done';
const defaultRule = 'default';

/** Gives a lane a rule, or none. Its filter stays stored, in case the lane is to filter again. */
function withRule({ done: _done, rule: _rule, ...lane }: Lane, rule: string | null): Lane {
  if (rule === doneRule) return { ...lane, done: true };
  if (rule === filterRule) return { ...lane, rule, filter: lane.filter ?? newRuleGroup() };
  return rule ? { ...lane, rule } : lane;
}

/** A board has only one done lane and one default lane, so any other lane loses that role when one gets it. */
function withoutTakenRole(lane: Lane, rule: string | null): Lane {
  const gives = rule === doneRule ? 'done' : rule === defaultRule && lane.rule === rule && 'rule';
  if (!gives) return lane;
  const { [gives]: _, ...others } = lane;
  return others;
}

/** The rules of a board's lanes. */
export const laneRuleOperations = {
  /** Sets the rule by which a lane collects tasks. Without a rule, it is an ordinary lane. */
  setLaneRule(this: PlanStore, kind: BoardKind, boardId: string, laneId: string, rule: string | null): void {
    const board = this.edit(boardRecord(this.data, { kind, id: boardId }));
    const lanes = board ? this.laneBase(board, laneId) : [];
    if (!board || !lanes.some((lane) => lane.id === laneId)) return;
    this.checkpoint('Changed the column');
    board.lanes = lanes.map((lane) =>
      lane.id === laneId ? withRule(lane, rule) : withoutTakenRole(lane, rule),
    );
  },

  /** Adds a lane after the other columns, with a rule or without one. */
  addRuleLane(
    this: PlanStore,
    kind: BoardKind,
    boardId: string,
    rule: string | null,
    name?: string,
    { beside = false }: { beside?: boolean } = {},
  ): string | null {
    const board = this.edit(boardRecord(this.data, { kind, id: boardId }));
    if (!board) return null;
    const id = this.id('ln');
    const usualName = columnRules.find((each) => each.id === rule)?.name ?? 'New column';
    this.batch('Added a column', () => {
      keepListShape(this, { kind, id: boardId });
      const lanes = appendLane(this.laneBase(board, undefined, mainSlot), id, name ?? usualName);
      board.lanes = beside ? lanes.map((lane) => (lane.id === id ? { ...lane, beside } : lane)) : lanes;
      if (rule) this.setLaneRule(kind, boardId, id, rule);
    });
    return id;
  },

  /** Makes a lane collect what a filter finds. */
  setLaneFilter(this: PlanStore, kind: BoardKind, boardId: string, laneId: string, filter: RuleGroup): void {
    const board = this.edit(boardRecord(this.data, { kind, id: boardId }));
    if (!board) return;
    board.lanes = this.laneBase(board, laneId).map((lane) =>
      lane.id === laneId ? { ...lane, rule: filterRule, filter } : lane,
    );
  },

  /** Chooses the lane that collects done tasks. With null, done tasks stay in their lanes. */
  setDoneLane(this: PlanStore, kind: BoardKind, boardId: string, laneId: string | null): void {
    const board = this.edit(boardRecord(this.data, { kind, id: boardId }));
    if (!board?.lanes) return;
    for (const lane of board.lanes) {
      if (lane.id === laneId) lane.done = true;
      else delete lane.done;
    }
  },
};
