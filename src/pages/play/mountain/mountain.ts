import { recordById } from '#foundation/records.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';
import { type DrawFrame, playBar, playCanvas, popOutButton, type ScenePointer } from '#pages/play/canvas.ts';
import { drawKeptLayer } from '#pages/play/kept-layer.ts';
import { drawTip } from '#pages/play/labels.ts';
import { type PlayPalette, playTheme } from '#pages/play/palette.ts';
import { type RenderScene, registerPlayScenes } from '#pages/play/play-scenes.ts';
import { playStates } from '#pages/play/play-states.ts';
import { closePlayPopOut, openPlayPopOut } from '#pages/play/pop-out.ts';
import { drawSky } from '#pages/play/sky.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { activeGoalsByOrder, type ClimbModel, climbModel } from '#plan/play/climb.ts';
import { routeText } from '#shell/hooks.ts';
import { drawClimber } from './climber.ts';
import { mountainColours } from './mountain-colours.ts';
import { drawConfetti, throwConfetti } from './mountain-confetti.ts';
import type { MountainState } from './mountain-state.ts';
import { drawFlag, paintScenery, type SceneSize, stepInScene } from './scenery.ts';

/** How far the climber gets in a frame: the whole way takes ten seconds. */
const stride = 0.0016;
const frameMs = 1000 / 60;
const mostFramesAtOnce = 3;

function stateOf(key: string, goal: Goal, s: number): MountainState {
  let state = playStates.get(key);
  if (state?.kind !== 'mountain') {
    state = {
      kind: 'mountain',
      goal: goal.id,
      s,
      at: 0,
      confetti: [],
      summited: new Set(),
      hover: undefined,
    };
    playStates.set(key, state);
  }
  if (state.goal !== goal.id) Object.assign(state, { goal: goal.id, s });
  return state;
}

/** Moves the climber towards where the goal is, and tells whether there is still some way to go. */
function walk(state: MountainState, climb: ClimbModel, frames: number): boolean {
  const way = climb.s - state.s;
  if (Math.abs(way) <= 0.0005) return false;
  state.s += Math.sign(way) * Math.min(Math.abs(way), stride * frames);
  return true;
}

function mountainFrame(state: MountainState, climb: ClimbModel, palette: PlayPalette): DrawFrame {
  const colours = mountainColours[palette];
  const isStill = prefersReducedMotion();
  return (context, width, height, time) => {
    const size = { width, height };
    // Screens differ in how many frames they show: the climber is as quick on all of them.
    const frames = Math.min(mostFramesAtOnce, Math.max(0, (time - state.at) / frameMs));
    state.at = time;
    const clock = isStill ? 0 : time;

    drawSky(context, width, height, palette);
    drawKeptLayer(context, 'mountain', '', size, (surface) => paintScenery(surface, colours, climb, size));
    drawFlag(context, colours, climb.done, size, clock);

    const isWalking = walk(state, climb, isStill ? Number.POSITIVE_INFINITY : frames);
    if (climb.done && !isWalking && !state.summited.has(state.goal)) {
      state.summited.add(state.goal);
      if (!isStill) throwConfetti(state, stepInScene(1, size));
    }
    const pose = isWalking ? 'walking' : climb.done ? 'cheering' : 'standing';
    drawClimber(context, colours, stepInScene(state.s, size), pose, clock);
    drawConfetti(context, state, height, frames);

    const camp = climb.camps[state.hover ?? -1];
    if (!camp) return;
    const { x, y } = stepInScene(camp.s, size);
    drawTip(context, palette, x, y - 10, width, camp.label, camp.reached ? 'Reached' : 'Ahead');
  };
}

const renderMountainBlock: RenderScene = (store, block, rerender, options = {}) => {
  const { stateKey = block.id, popped = false } = options;
  const palette = playTheme(block);
  const classes = `is-climb is-${palette}`;
  const actions =
    !popped &&
    makeDiv(
      'play-acts',
      popOutButton(palette, () => openPlayPopOut(store, block, rerender)),
    );
  const goal =
    recordById(store.data.goals, String(block.config.goalId ?? '')) ?? activeGoalsByOrder(store.data)[0];
  if (!goal) {
    const hint = makeSpan('play-count', 'Make a goal and its mountain appears here.');
    return playCanvas(classes, playBar(palette, hint), (context, width, height) =>
      drawSky(context, width, height, palette),
    );
  }

  const climb = climbModel(store.data, goal);
  const state = stateOf(stateKey, goal, climb.s);
  const name = makeButton(
    'play-count play-goal',
    () => {
      closePlayPopOut();
      moveToHash(`#${routeText('goal', goal.id)}`);
    },
    `${goal.outcome || goal.title} · ${climb.status}`,
  );
  name.title = 'Open the goal';
  const draw = mountainFrame(state, climb, palette);
  let size: SceneSize | undefined;
  const findCamp: ScenePointer = (kind, x, y) => {
    const isAt = (share: number) => {
      if (!size) return false;
      const place = stepInScene(share, size);
      return Math.hypot(place.x - x, place.y - 6 - y) <= 14;
    };
    const at = kind === 'leave' ? -1 : climb.camps.findIndex(({ s }) => isAt(s));
    state.hover = at < 0 ? undefined : at;
  };
  return playCanvas(
    classes,
    playBar(palette, name, actions),
    (context, width, height, time) => {
      size = { width, height };
      draw(context, width, height, time);
    },
    findCamp,
  );
};

registerPlayScenes({ mountain: renderMountainBlock });
