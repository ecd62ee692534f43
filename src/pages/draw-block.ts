import type { BoardKind } from '#foundation/basic-types.ts';
import type { Block } from '#plan/document/layout-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { isEmptyFilter, mergeFilters } from '#plan/rules/task-filter.ts';
import { type BlockActions, type BlockPlace, blockKind } from './block-kinds.ts';

/** Where a block is drawn, and what the page lets it do. */
export interface BlockSurroundings extends BlockPlace {
  /** The filter of the page. */
  readonly lens?: TaskLens | undefined;
  /** What a person can do with a block of the page. Absent in a preview. */
  readonly actionsOf?: ((blockId: string) => BlockActions) | undefined;
}

const boardFacets = { goal: 'goals', project: 'projects', list: 'lists' } as const;

/** The lens for the goal, project or list whose page this is, or undefined on other pages. */
function boardLens({ store, host }: BlockPlace): TaskLens | undefined {
  if (!host) return undefined;
  const { view, query } = host.page;
  const facet = boardFacets[view as BoardKind] as (typeof boardFacets)[BoardKind] | undefined;
  return facet && boardRecord(store.data, { kind: view as BoardKind, id: query }) && { [facet]: [query] };
}

/** Draws the body of a block. Undefined if the block has nothing to show or if its kind is unknown. */
export function renderBlock(block: Block, around: BlockSurroundings): HTMLElement | undefined {
  const kind = blockKind(block.kind);
  if (!kind) return undefined;
  const { store, host, lens, actionsOf } = around;
  const followsPage = block.config.followsPreset !== false;
  const pageLens = followsPage ? mergeFilters(kind.followsBoard ? boardLens(around) : undefined, lens) : {};
  const isNarrowed = !isEmptyFilter(pageLens);
  return kind.draw({
    store,
    host,
    // A copy, since the stored block keeps its own lens.
    block: isNarrowed
      ? {
          ...block,
          config: {
            ...block.config,
            lens: mergeFilters(pageLens, block.config.lens as TaskLens | undefined),
          },
        }
      : block,
    pageLens: isNarrowed ? pageLens : undefined,
    drawInner: (inner) => renderBlock(inner, around),
    ...actionsOf?.(block.id),
  });
}
