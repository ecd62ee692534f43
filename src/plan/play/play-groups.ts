import { derived } from '#plan/document/derived.ts';
import type { Block } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { pillarHue } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import type { PlayItem } from './play-items.ts';

/** What the buildings of a site stand for. */
export type PlayGrouping = 'board' | 'pillar';

/** What the person chose for the blocks of one list or pillar. */
export interface PlayGroupOverride {
  hue?: number;
  /** Whether the group makes no blocks. */
  off?: true;
}

/** The name of an item's group. */
export function playGroupName(item: PlayItem, by: PlayGrouping): string {
  return by === 'pillar' ? item.pillar : item.board;
}

/** The settings of a block for single groups, by their ids. */
export function playGroupOverrides({ config }: Pick<Block, 'config'>): Record<string, PlayGroupOverride> {
  const { groups } = config;
  const isMap = typeof groups === 'object' && groups !== null && !Array.isArray(groups);
  return isMap ? (groups as Record<string, PlayGroupOverride>) : {};
}

const boardHues = derived(
  (plan): ReadonlyMap<string, number> =>
    new Map(
      listBoards(plan, { includeHidden: true }).map(
        ({ id, hue, pillarId }) => [id, hue ?? pillarHue(plan, pillarById(plan, pillarId))] as const,
      ),
    ),
);

/** The hue of a board, or that of its pillar if it has none. Undefined when the sidebar can't show such a board. */
export function boardHue(plan: PlanDocument, boardId: string): number | undefined {
  return boardHues(plan).get(boardId);
}

/**
 * Returns a function that leaves out the items of groups that make no blocks, and gives the others the colour of their
 * group.
 */
export function playGroupFilter(
  plan: PlanDocument,
  by: PlayGrouping,
  overrides: Readonly<Record<string, PlayGroupOverride>>,
): (items: readonly PlayItem[]) => PlayItem[] {
  const groupOf = ({ pillarId, boardId }: PlayItem) => (by === 'pillar' ? pillarId : boardId);
  const hueOf = (item: PlayItem) => {
    const chosen = overrides[groupOf(item)]?.hue;
    // The settings may come from elsewhere, and the hue goes into the text of a colour.
    if (typeof chosen === 'number' && Number.isFinite(chosen)) return chosen;
    return (by === 'board' ? boardHue(plan, item.boardId) : undefined) ?? item.hue;
  };
  return (items) =>
    items.filter((item) => !overrides[groupOf(item)]?.off).map((item) => ({ ...item, hue: hueOf(item) }));
}
