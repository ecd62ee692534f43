import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';
import { playBar, playCanvas } from '#pages/play/canvas.ts';
import { playTheme } from '#pages/play/palette.ts';
import { playStates } from '#pages/play/play-states.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { siteContents } from '#plan/play/site-contents.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openTaskWindow } from '#tasks/window/task-window.ts';
import { dropBrick } from './brick-physics.ts';
import { drawSite } from './draw-site.ts';
import { siteControls } from './site-controls.ts';
import { sitePointer } from './site-pointer.ts';
import { newSite, type SkylineState } from './site-state.ts';
import { stepSite } from './site-steps.ts';

/** The site with a key; another period starts a new one. */
function siteOf(stateKey: string, siteKey: string): SkylineState {
  const known = playStates.get(stateKey);
  if (known?.kind === 'skyline' && known.siteKey === siteKey) return known;
  const site = newSite(siteKey);
  playStates.set(stateKey, site);
  return site;
}

/** Builds the building site on which everything finished in a period becomes a brick. */
export function renderSkylineBlock(
  store: PlanStore,
  block: Block,
  rerender: () => void,
  { stateKey = block.id, popped = false }: { stateKey?: string; popped?: boolean } = {},
): HTMLElement {
  const palette = playTheme(block);
  const contents = siteContents(store.data, block);
  const state = siteOf(stateKey, contents.siteKey);
  const isQuiet = prefersReducedMotion();
  // The scene in which the brick was taken hold of has gone.
  if (state.drag && state.ground) dropBrick(state, state.ground);

  const { buttons, showMode } = siteControls(state, palette, contents.by);
  return playCanvas(
    `is-skyline is-${palette}`,
    playBar(palette, buttons),
    (context, width, height, time) => {
      const ground = stepSite(state, { contents, width, height, isQuiet }, time);
      drawSite(context, { palette, contents, width, height, popped, isQuiet }, state, ground);
    },
    sitePointer(state, {
      openTask: (id) => openTaskWindow(store, id, rerender),
      onDrag: showMode,
    }),
  );
}
