import { afterEach, expect, test, vi } from 'vitest';
import { saveImage } from '#cloud/image-store.ts';
import { makeGoal, makePillar } from '#kit/plans.ts';
import { pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { visionCardDefaults } from '#plan/pages/display-options.ts';
import { registerOpeners } from '#shell/openers.ts';
import { renderGoalVisionCard } from './vision-card.ts';

const all = { ...visionCardDefaults, outcome: true, stage: true };
const pillars = [makePillar('Home'), makePillar('Unassigned', { id: 'p-none', system: 'unassigned' })];

afterEach(() => document.body.replaceChildren());

function draw(fields: Partial<Goal>, shown = all): HTMLElement {
  const goal = makeGoal('Sail', fields);
  const card = renderGoalVisionCard(makeStore({ pillars, goals: [goal] }), goal, shown);
  document.body.append(card);
  return card;
}

test.each([
  [{ pillarId: 'p-home', targetDate: '2027-03-31', outcome: 'Sail' }, 'SailHomeMar 2027Active goal'],
  [{ pillarId: 'p-none', status: 'dormant', outcome: 'To the islands' }, 'SailTo the islandsSomeday goal'],
  [{ status: 'achieved' }, 'SailAchieved goalAchieved'],
] as [Partial<Goal>, string][])('a goal with %j reads “%s”', (fields, text) => {
  const card = draw(fields);
  expect(card.textContent).toBe(text);
  expect(card.querySelector('.vcard-photo')).toBeNull();
});

test('a photo appears once it has loaded, and a placeholder says if it is missing', async () => {
  const imageId = (await saveImage(new Blob(['GIF'], { type: 'image/gif' }))) ?? '';
  const here = draw({ photo: { imageId } });
  const away = draw({ photo: { imageId: 'im-away' } });
  await expect.poll(() => here.querySelector('img')?.alt).toBe('Sail');
  await expect.poll(() => away.textContent).toContain('Photo is on another device');
});

test('a card without any details still opens its goal, by a press and by Enter', () => {
  const card = draw(
    {},
    { photo: true, title: false, outcome: false, date: false, pillar: false, stage: false },
  );
  const openGoalPopover = vi.fn();
  registerOpeners({ openGoalPopover });
  card.click();
  card.focus();
  pressKey('Enter');
  expect(openGoalPopover.mock.calls.map(([, id]) => id)).toEqual(['g-sail', 'g-sail']);
});
