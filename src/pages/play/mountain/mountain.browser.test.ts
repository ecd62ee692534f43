import { expect, onTestFinished, test, vi } from 'vitest';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { makeGoal } from '#kit/plans.ts';
import { registerPlayScenes } from '#pages/play/play-scenes.ts';
import { playStates } from '#pages/play/play-states.ts';
import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { renderMountainBlock } from './mountain.ts';
import type { MountainState } from './mountain-state.ts';

registerPlayScenes({ mountain: renderMountainBlock });

const km = (current: number): GoalMeasure => ({
  kind: 'quantity',
  unit: 'km',
  start: 0,
  current,
  target: 100,
  milestoneStep: null,
});

function openMountain(goals: Goal[], config = {}) {
  playStates.clear();
  const open = openPage(makeLayout([makeRow([[makeBlock('mountain', { config })]])]), { goals });
  const words = () => open.page.querySelector('.play-count')?.textContent;
  const state = (key = 'mountain') => playStates.get(key) as MountainState;
  const setTo = (current: number) => {
    open.store.updateGoal('g-run', { measure: km(current) });
    drawNow();
  };
  return { ...open, words, state, setTo };
}

test('the climber walks as far as the goal has come, and a reached goal is celebrated once', async () => {
  const { state, setTo, words } = openMountain([makeGoal('Run', { measure: km(98) })]);
  expect(words()).toBe('Run · 98 km · 98%');
  expect(state().s).toBe(0.98);
  expect(document.querySelector('.play-words')?.ariaLabel).toBe('Goal Mountain: 98 km · 98%');

  setTo(100);
  const scene = state();
  const way: number[] = [];
  const follow = () => {
    way.push(scene.s);
    if (scene.s < 1) requestAnimationFrame(follow);
  };
  follow();
  await expect.poll(() => scene.confetti.length).toBeGreaterThan(0);
  expect(way.some((place) => place > 0.98 && place < 1)).toBe(true);
  expect(scene.s).toBe(1);
  scene.confetti = [];
  setTo(100);
  await new Promise((after) => setTimeout(after, 60));
  expect(scene.confetti).toEqual([]);
});

test('with reduced motion the climber arrives at once, without confetti', async () => {
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  onTestFinished(() => void vi.restoreAllMocks());
  const { state, setTo } = openMountain([makeGoal('Run', { measure: km(0) })]);
  setTo(100);
  await expect.poll(() => state().summited.size).toBe(1);
  expect(state()).toMatchObject({ s: 1, confetti: [] });
});

test('a mountain shows its goal in any state, else the first active goal, else what to do', () => {
  const goals = [makeGoal('Run'), makeGoal('Swim', { status: 'achieved', outcome: 'Cross the lake' })];
  expect(openMountain(goals, { goalId: 'g-swim' }).words()).toContain('Cross the lake · ');
  expect(openMountain(goals, { goalId: 'g-gone' }).words()).toContain('Run · ');
  expect(openMountain([]).words()).toBe('Make a goal and its mountain appears here.');
});

test('the mountain and the block of goals show goals of other spaces only if the person has picked them', () => {
  const spaces = ['Home', 'Work'].map((name, order) => ({ id: name, name, hue: 0, order, createdAt: '' }));
  const goals = spaces.map(({ id }, order) => makeGoal(`${id} goal`, { spaceId: id, order }));
  const picked = makeBlock('mountain', { id: 'picked', config: { goalId: goals[0]?.id } });
  const blocks = [makeBlock('goals'), makeBlock('mountain'), picked];
  const { page, store } = openPage(makeLayout([makeRow([blocks])]), { spaces, goals });
  const shown = () =>
    blocks.map(({ id }) => {
      const text = page.querySelector(`[data-block-id="${id}"]`)?.textContent ?? '';
      return ['Home goal', 'Work goal'].filter((title) => text.includes(title)).join(', ');
    });
  expect(shown()).toEqual(['Home goal, Work goal', 'Home goal', 'Home goal']);
  setCurrentSpace(store.data, 'Work');
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  drawNow();
  expect(shown()).toEqual(['Work goal', 'Work goal', 'Home goal']);
});
