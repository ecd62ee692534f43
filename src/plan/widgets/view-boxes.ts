import type { DayKey } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { evaluateFeed } from '#plan/feeds/feed.ts';
import { normalizeFeedSpec } from '#plan/feeds/feed-spec.ts';
import { placeOfPage } from '#plan/lists/lists-on-pages.ts';
import { listLabelById } from '#plan/lists/owned-lists.ts';
import { allLayoutBlocks, blockBoardRef } from '#plan/pages/layout-model.ts';
import { isEmptyRule } from '#plan/rules/rules.ts';
import { convertLegacyListBlock } from '#plan/upgrade/legacy-blocks.ts';
import { tasksOnList } from './task-source.ts';

function listOfBlock(block: Block): string | undefined {
  const board = block.kind === 'feed' ? undefined : blockBoardRef(block);
  return board?.kind === 'list' ? board.id : undefined;
}

/** The blocks of a view that hold tasks: lists and Feed Boxes. */
function taskBlocks(plan: PlanDocument, view: Dashboard): Block[] {
  const inbox = plan.lists.find((list) => list.isInbox);
  return allLayoutBlocks(view).flatMap((block) => {
    if (block.kind === 'feed' || listOfBlock(block) !== undefined) return [block];
    return convertLegacyListBlock(block, inbox?.id) ?? [];
  });
}

/** The boxes of a view from which a widget can take tasks. */
export function viewBoxes(plan: PlanDocument, viewId: string): { id: string; name: string }[] {
  const view = recordById(plan.dashboards, viewId);
  const blocks = view ? taskBlocks(plan, view) : [];
  return blocks.map((block, index) => ({
    id: block.id,
    name: block.title || listLabelById(plan, listOfBlock(block)) || `Box ${index + 1}`,
  }));
}

function feedTasks(
  plan: PlanDocument,
  view: Dashboard,
  { config }: Block,
  day: DayKey,
  withDone: boolean,
): Task[] {
  const spec = normalizeFeedSpec(config);
  // Without rules, a Feed Box shows nothing on its page, either.
  if (isEmptyRule(spec.rules) && !spec.all) return [];
  const wrap = config.followsPreset === false ? undefined : view.lens;
  const { columns } = evaluateFeed(plan, spec, {
    when: day,
    wrap,
    place: placeOfPage('views', view.id),
    done: { show: withDone, keep: 'day' },
  });
  const tasks = columns.flatMap(({ items }) =>
    items.flatMap((item) => (item.kind === 'task' ? item.task : [])),
  );
  return [...new Set(tasks)];
}

/**
 * The tasks that a box of a view shows on a day and, if asked, those done on it. If there is no such box, these are the
 * tasks of the view's first one.
 */
export function tasksOfViewBox(
  plan: PlanDocument,
  viewId: string,
  boxId: string,
  day: DayKey,
  withDone: boolean,
): readonly Task[] {
  const view = recordById(plan.dashboards, viewId);
  if (!view) return [];
  const blocks = taskBlocks(plan, view);
  const block = recordById(blocks, boxId) ?? blocks[0];
  if (!block) return [];
  const listId = listOfBlock(block);
  return listId === undefined
    ? feedTasks(plan, view, block, day, withDone)
    : tasksOnList(plan, listId, withDone);
}
