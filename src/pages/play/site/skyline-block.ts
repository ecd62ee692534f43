import { makeButton } from '#foundation/ui/element.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';
import { playBar, playCanvas, popOutButton } from '#pages/play/canvas.ts';
import { playTheme } from '#pages/play/play-colours.ts';
import type { RenderScene } from '#pages/play/play-scenes.ts';
import { playStates } from '#pages/play/play-states.ts';
import { openPlayPopOut } from '#pages/play/pop-out.ts';
import { sceneWords } from '#pages/play/scene-words.ts';
import type { PlayItem } from '#plan/play/play-items.ts';
import { type SiteContents, siteContents } from '#plan/play/site-contents.ts';
import { openScreen } from '#shell/openers.ts';
import { dropBrick } from './brick-physics.ts';
import { drawSite } from './draw-site.ts';
import { siteControls } from './site-controls.ts';
import { sitePointer } from './site-pointer.ts';
import { newSite, type SkylineState } from './site-state.ts';
import { stepSite } from './site-steps.ts';

/** The site with a key. A new period starts a new site. */
function siteOf(stateKey: string, siteKey: string): SkylineState {
  const known = playStates.get(stateKey);
  if (known?.kind === 'skyline' && known.siteKey === siteKey) return known;
  const site = newSite(siteKey);
  playStates.set(stateKey, site);
  return site;
}

/** Describes the site in words: the finished items, and the tasks that wait in the yard. */
function siteWords({ period, finished, planned }: SiteContents, openTask: (id: string) => void): HTMLElement {
  const opener = ({ id, title, habit }: PlayItem) =>
    habit ? title : makeButton('', () => openTask(id), title);
  return sceneWords('Building Blocks', [
    {
      title: period === 'day' ? 'Built today' : 'Built this week',
      lines: finished.map(({ title }) => title),
    },
    { title: 'Waiting in the yard', lines: planned.map(opener) },
  ]);
}

/** Builds the building site, where each item that was finished in the period is a brick. */
export const renderSkylineBlock: RenderScene = (
  store,
  block,
  { stateKey = block.id, popped = false } = {},
) => {
  const palette = playTheme(block);
  const contents = siteContents(store.data, block);
  const state = siteOf(stateKey, contents.siteKey);
  const isQuiet = prefersReducedMotion();
  // The scene in which the brick was being dragged has been redrawn, so the brick is released.
  if (state.drag && state.ground) dropBrick(state, state.ground);

  // The controls are below the ground, and the names of the buildings are between the ground and the controls.
  const controlsHeight = matchMedia('(pointer: coarse)').matches ? 52 : 36;
  const belowGround = controlsHeight + 10;
  const belowNames = controlsHeight + 22;

  const openTask = (id: string) => openScreen('openTaskWindow', store, id);
  const { buttons, showMode } = siteControls(state, palette, contents.by);
  if (!popped) buttons.append(popOutButton(palette, () => openPlayPopOut(store, block)));
  return playCanvas(
    `is-skyline is-${palette}`,
    [siteWords(contents, openTask), playBar(palette, buttons)],
    (context, width, height, time) => {
      const isRoomy = popped || (width >= 760 && height >= 440);
      // In a narrow scene, the controls reach below the yard, whose name needs room as well.
      const foot = isRoomy || width < 480 ? belowNames : belowGround;
      const screen = { width, height, foot };
      const ground = stepSite(state, { contents, screen, isQuiet }, time);
      drawSite(context, { palette, contents, screen, isRoomy, isQuiet }, state, ground);
      return state.job !== undefined || state.queue.length > 0;
    },
    sitePointer(state, {
      openTask,
      onDrag: showMode,
    }),
  );
};
