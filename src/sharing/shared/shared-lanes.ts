import { openColumnSettings } from '#boards/open-column-settings.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { recordById } from '#foundation/records.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import { laneRuleOf } from '#plan/boards/column-rules.ts';
import { laneWordTitle, removeLaneFrom, stepLaneIn } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import { sharedBoardLanes } from '#plan/sharing/board-task.ts';
import { laneSummaries } from '#plan/sharing/share-state.ts';

/** The functions that read and change the columns of a shared list. */
export function sharedLaneEditor(engine: ShareEngine, shareId: string) {
  const lanes = () => sharedBoardLanes(engine.share(shareId)?.meta?.lanes);
  const set = (changed: readonly Lane[]): Promise<boolean> => {
    const summaries = laneSummaries(changed).map((lane, order) => ({ ...lane, order }));
    return engine.setLook(shareId, { lanes: summaries });
  };
  return {
    lanes,
    set,
    /** Moves a column by one place: -1 back, 1 forward. */
    move(laneId: string, step: -1 | 1) {
      const known = lanes();
      const moved = stepLaneIn(known, laneId, step);
      if (moved.some((lane, at) => lane.id !== known[at]?.id)) void set(moved);
    },
    /**
     * Removes a column, and offers to put it back with the tasks that it had. These stay on the list. The last column
     * can't be removed.
     */
    async remove(laneId: string) {
      const known = lanes();
      const lane = recordById(known, laneId);
      if (!lane || known.length === 1 || !(await set(removeLaneFrom(known, laneId)))) return;
      const isGone = () => !recordById(lanes(), laneId);
      const putBack = () => void set(lanes().toSpliced(known.indexOf(lane), 0, lane));
      actionToast(`Removed “${lane.name}”`, 'Undo', putBack, isGone);
    },
  };
}

/** A copy of a column with another rule, or with none. */
function withRule({ rule: _rule, done: _done, ...lane }: Lane, rule: string | null): Lane {
  if (rule === 'done') return { ...lane, done: true };
  return rule ? { ...lane, rule } : lane;
}

/** Opens the settings of a shared list's column beside a control. */
export function openSharedColumnSettings(
  engine: ShareEngine,
  shareId: string,
  laneId: string,
  anchor: HTMLElement,
): void {
  const { lanes, set, remove } = sharedLaneEditor(engine, shareId);
  const lane = recordById(lanes(), laneId);
  if (!lane) return;
  const change = (changed: (lane: Lane) => Lane) =>
    set(lanes().map((each) => (each.id === laneId ? changed(each) : each)));
  openColumnSettings(anchor, {
    name: lane.name,
    rule: laneRuleOf(lane),
    word: laneWordTitle(engine.share(shareId)?.meta?.look?.shape),
    rename: (name) => change((each) => ({ ...each, name })),
    setRule: (rule) => change((each) => withRule(each, rule)),
    remove: lanes().length > 1 ? () => remove(laneId) : undefined,
  });
}
