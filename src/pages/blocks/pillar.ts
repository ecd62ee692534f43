/*
 * Shows how many open tasks belong to one pillar, with its name, stance and colour. The config
 * holds only the pillar's id; drawing and title look it up in the store through `pillarOf`, so a
 * new name or colour appears without a change to the block.
 */
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { recordRow } from '#foundation/ui/setting-rows.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { stanceLabels } from '#plan/goals/pillar-words.ts';
import { pillarById, resolveTaskPillar, sortedPillars } from '#plan/goals/pillars.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { unsetPrompt } from './empty-block-text.ts';

const pillarOf = ({ config }: Block, { data }: PlanStore) =>
  pillarById(data, config.pillarId as string | null);

function renderPillarBlock({ store, block, openSettings }: BlockContext): HTMLElement {
  const { data } = store;
  const pillar = pillarOf(block, store);
  // Covers a block without a choice as well as an id that finds no pillar. The prompt leads to the
  // settings if they can be opened here.
  if (!pillar) return unsetPrompt('Pick a pillar', openSettings);
  // Asks `resolveTaskPillar` for the pillar of each open task instead of reading a field, so the
  // rules for it stay in one place.
  const count = openTasks(data).filter((task) => resolveTaskPillar(data, task) === pillar.id).length;
  const figure = makeDiv(
    'dash-figure',
    makeDiv('dash-figure-value', makeSpan('', count), ' open'),
    makeDiv('dash-figure-note', `${pillar.name} · ${stanceLabels[pillar.stance]}`),
  );
  // Passes the colour to the stylesheet as a custom property.
  figure.style.setProperty('--dot', pillarColor(data, pillar));
  return figure;
}

registerBlockKinds({
  pillar: {
    draw: renderPillarBlock,
    title: (block, { store }) => pillarOf(block, store)?.name ?? 'Pillar',
    settings({ store, block, write }) {
      const pillars = sortedPillars(store.data).map(({ id, name }) => ({ id, label: name }));
      const pick = (id: string | null) => write({ pillarId: id });
      return { content: recordRow('Pillar', block.config.pillarId, 'Pick a pillar', pillars, pick) };
    },
  },
});
