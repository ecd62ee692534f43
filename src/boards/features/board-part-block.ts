/*
 * Registers the page block that shows one feature of the board whose page it is on. The block
 * stores only the id of the feature; the board itself comes from the page, so the same block shows
 * different content on another goal's page. Its settings offer the choice of feature and, for a
 * deadline, the date, which is written to the goal or project and not to the block.
 */
import type { BoardRef } from '#foundation/basic-types.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { type BlockPlace, type BlockSettingsContext, registerBlockKinds } from '#pages/block-kinds.ts';
import { quietText } from '#pages/blocks/empty-block-text.ts';
import { isArranging } from '#pages/page-state.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { boardHeader } from '#plan/lists/board-identity.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import {
  boardFeature,
  boardFeatureCatalog,
  renderBoardFeatureBlock,
  usualFeature,
} from './board-features.ts';

const experimentalFeatures: ReadonlySet<string> = new Set(['coach', 'checkin']);

/**
 * A missing, empty or non-text value falls back to the tasks, so a block without settings still
 * draws something.
 */
const partOf = ({ config: { part } }: Pick<Block, 'config'>): string =>
  typeof part === 'string' && part ? part : usualFeature;

/** The board whose page this is. */
function boardOfPage({ store, host }: Pick<BlockPlace, 'store' | 'host'>): BoardRef | undefined {
  return host && boardHeader(store.data, host.page.view, host.page.query);
}

function partRow({ store, block, write }: BlockSettingsContext): HTMLElement {
  const part = partOf(block);
  // The feature in use stays on offer even if it is otherwise held back, so that opening the
  // settings does not change the choice.
  const isOffered = (id: string) =>
    id === part || (id !== 'projects' && (!experimentalFeatures.has(id) || experimentalOn(store.data)));
  const choices = boardFeatureCatalog.filter(({ id }) => isOffered(id));
  const current = boardFeature(part);
  // A feature outside the catalog, such as the usual "tasks", is put in front so that the select
  // can show it as chosen.
  const all = current && !choices.includes(current) ? [current, ...choices] : choices;
  return selectRow('Part', part, all, (picked) => write({ part: picked }));
}

function dateRow(context: BlockSettingsContext): HTMLElement | undefined {
  const { store, block } = context;
  const board = boardOfPage(context);
  // A list has no target date, so it gets no date field even when its block is set to the
  // deadline.
  if (partOf(block) !== 'deadline' || !board || board.kind === 'list') return undefined;
  const record = boardRecord(store.data, board);
  const field = buildElement('input', {
    class: 'cmp-input',
    type: 'date',
    value: (record && 'targetDate' in record && record.targetDate) || '',
    'aria-label': 'The date',
  });
  // Emptying the field passes null, which takes the deadline away.
  field.addEventListener('change', () => store.setBoardDeadline(board.kind, board.id, field.value || null));
  return settingsRow('The date', field);
}

registerBlockKinds({
  board: {
    isPlain: true,
    title: (block) => {
      const feature = boardFeature(partOf(block));
      // A column already shows its name in its own head.
      return feature?.panel ? feature.label : '';
    },
    draw(context) {
      const { store, block } = context;
      const board = boardOfPage(context);
      if (!board) return quietText('This block shows part of a goal, project or list.');
      const { kind, id } = board;
      const part = renderBoardFeatureBlock(store, kind, id, partOf(block));
      // An empty feature stays invisible on the normal page. While arranging, a text takes its
      // place so that the block can still be seen and changed.
      if (part || !isArranging()) return part;
      return quietText(`Nothing to show here for this ${kind}. Pick a different part in Block Settings.`);
    },
    settings: (context) => ({ content: [partRow(context), dateRow(context)] }),
  },
});
