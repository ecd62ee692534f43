import { recordById } from '#foundation/records.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';
import {
  type DrawFrame,
  playBar,
  playCanvas,
  popOutButton,
  type ScenePoint,
  type ScenePointer,
} from '#pages/play/canvas.ts';
import { drawKeptLayer } from '#pages/play/kept-layer.ts';
import { drawTip } from '#pages/play/labels.ts';
import { type PlayPalette, playTheme } from '#pages/play/play-colours.ts';
import type { RenderScene } from '#pages/play/play-scenes.ts';
import { playStates } from '#pages/play/play-states.ts';
import { closePlayPopOut, openPlayPopOut } from '#pages/play/pop-out.ts';
import { sceneWords } from '#pages/play/scene-words.ts';
import { drawSky } from '#pages/play/sky.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { containerInSpace } from '#plan/lists/spaces.ts';
import { activeGoalsByOrder, type ClimbCamp, type ClimbModel, climbModel } from '#plan/play/climb.ts';
import { routeText } from '#shell/hooks.ts';
import { campPlace, paintCamps } from './camps.ts';
import { drawClimber } from './climber.ts';
import { mountainColours } from './mountain-colours.ts';
import { drawConfetti, throwSummitConfetti } from './mountain-confetti.ts';
import { layOutMountain } from './mountain-layout.ts';
import type { MountainState } from './mountain-state.ts';
import { drawFlag, drawWalkedPath, flagFoot } from './progress-marks.ts';
import { paintScenery } from './scenery.ts';

/** The share of the path that the climber walks in a frame. The whole path takes ten seconds. */
const stride = 0.0016;
const frameMs = 1000 / 60;
const mostFramesAtOnce = 3;

/** The state with a key. If it belonged to another goal, the climber jumps to where this goal has come. */
function stateOf(key: string, goal: Goal, s: number): MountainState {
  const known = playStates.get(key);
  if (known?.kind === 'mountain')
    return known.goal === goal.id ? known : Object.assign(known, { goal: goal.id, s });
  const state: MountainState = {
    kind: 'mountain',
    goal: goal.id,
    s,
    at: 0,
    confetti: [],
    summited: new Set(),
    camps: [],
    hover: undefined,
  };
  playStates.set(key, state);
  return state;
}

/** Moves the climber towards the current progress of the goal. Returns whether the climber is still on the way. */
function walk(state: MountainState, climb: ClimbModel, frames: number): boolean {
  const way = climb.s - state.s;
  if (Math.abs(way) <= 0.0005) {
    state.s = climb.s;
    return false;
  }
  state.s += Math.sign(way) * Math.min(Math.abs(way), stride * frames);
  return true;
}

const standing = ({ reached }: ClimbCamp) => (reached ? 'Reached' : 'Ahead');

/** The camps in words, from the foot of the mountain. */
function climbWords({ base, camps, summit, status, done }: ClimbModel): HTMLElement {
  const way = camps.map((camp) => `${camp.label}: ${standing(camp)}`);
  return sceneWords(`Goal Mountain: ${status}`, [
    { title: 'The way up', lines: [base, ...way, `${summit}: ${done ? 'Reached' : 'Ahead'}`] },
  ]);
}

function mountainFrame(state: MountainState, climb: ClimbModel, palette: PlayPalette): DrawFrame {
  const colours = mountainColours[palette];
  const isStill = prefersReducedMotion();
  return (context, width, height, time) => {
    const layout = layOutMountain(width, height);
    // Screens differ in their frame rates, but the climber has the same speed on all of them.
    const frames = Math.min(mostFramesAtOnce, Math.max(0, (time - state.at) / frameMs));
    state.at = time;
    const clock = isStill ? 0 : time;
    const isWalking = walk(state, climb, isStill ? Number.POSITIVE_INFINITY : frames);
    if (climb.done && !isWalking && !state.summited.has(state.goal)) {
      state.summited.add(state.goal);
      if (!isStill) throwSummitConfetti(state, layout.place(flagFoot));
    }

    drawSky(context, width, height, palette);
    drawKeptLayer(context, 'mountain', '', layout, (surface) => paintScenery(surface, colours, layout));
    drawWalkedPath(context, colours, layout, state.s);
    drawKeptLayer(context, 'camps', '', layout, (surface) => paintCamps(surface, colours, climb, layout));
    drawFlag(context, colours, layout, climb.done, clock);
    const pose = isWalking ? 'walking' : climb.done ? 'cheering' : 'standing';
    drawClimber(context, colours, layout.step(state.s), layout.scale, pose, clock);
    drawConfetti(context, state, height, frames);

    state.camps = climb.camps.map((each) => campPlace(layout, each));
    const [camp, place] = [climb.camps[state.hover ?? -1], state.camps[state.hover ?? -1]];
    if (camp && place) {
      drawTip(context, palette, place.x, place.y - 10, width, camp.label, standing(camp));
    }
    return isWalking || state.confetti.length > 0;
  };
}

/** Remembers the camp under the pointer. */
function campFinder(state: MountainState): ScenePointer {
  return (kind, x, y) => {
    const isNear = (camp: ScenePoint) => Math.hypot(camp.x - x, camp.y - 6 - y) <= 14;
    const at = kind === 'leave' ? -1 : state.camps.findIndex(isNear);
    state.hover = at < 0 ? undefined : at;
  };
}

export const renderMountainBlock: RenderScene = (store, block, options = {}) => {
  const { stateKey = block.id, popped = false } = options;
  const palette = playTheme(block);
  const classes = `is-climb is-${palette}`;
  const actions =
    !popped &&
    makeDiv(
      'play-acts',
      popOutButton(palette, () => openPlayPopOut(store, block)),
    );
  const goal =
    recordById(store.data.goals, String(block.config.goalId ?? '')) ??
    activeGoalsByOrder(store.data).find(({ id }) => containerInSpace(store.data, id));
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
    makeSpan('play-goal-name', goal.outcome || goal.title),
    makeSpan('', ` · ${climb.status}`),
  );
  name.title = 'Open the goal';
  return playCanvas(
    classes,
    [climbWords(climb), playBar(palette, name, actions)],
    mountainFrame(state, climb, palette),
    campFinder(state),
  );
};
