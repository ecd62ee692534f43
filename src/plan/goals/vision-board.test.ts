/*
 * Checks where visions and goals end up on the board, both by pillar and in the person's own
 * columns, then which pillar a new goal gets and how photos count. Most tests start from board,
 * which builds a new plan on each call, so one test can add a goal without affecting others.
 * Columns are compared as text: the name, then visions, then goals.
 */
import { expect, test } from 'vitest';
import { makeGoal, makePillar, makePlan, makeVision } from '#kit/plans.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { VisionBoardSettings } from '#plan/document/settings-types.ts';
import { ownBoard, pillarBoard, pillarForGoal, shownStages } from './vision-board.ts';
import { isBlankVision, visionPhotos } from './visions.ts';

/**
 * Garden is listed before Table but has the higher order, so sorting shows. Lost names a pillar
 * that does not exist, and Secret must never appear.
 */
function board(visionBoard?: VisionBoardSettings): PlanDocument {
  return makePlan({
    ...(visionBoard && { settings: { visionBoard } }),
    pillars: [
      makePillar('Home', { order: 0 }),
      makePillar('Work', { order: 1 }),
      makePillar('Unassigned', { system: 'unassigned' }),
    ],
    pillarVisions: [
      makeVision('Garden', { order: 1 }),
      makeVision('Table', { order: 0 }),
      makeVision('Team', { pillarId: 'p-work' }),
      makeVision('Lost', { pillarId: 'gone' }),
      makeVision('Secret', { showOnBoard: false }),
    ],
    goals: [
      makeGoal('Dig', { pillarId: 'p-home' }),
      makeGoal('Lead', { pillarId: 'p-work' }),
      makeGoal('Sail', { pillarId: 'p-home', status: 'dormant' }),
    ],
  });
}

const columnsOf = (plan: PlanDocument) =>
  pillarBoard(plan).columns.map(({ pillar, visions, goals }) =>
    [pillar?.name ?? '–', ...[...visions, ...goals].map(({ title }) => title)].join(' '),
  );

test('by itself the board shows visions and active goals under their pillars', () => {
  expect(shownStages(board())).toEqual(['vision', 'goal']);
  expect(columnsOf(board())).toEqual(['Home Table Garden Dig', 'Work Team Lead']);
});

test('a hidden pillar takes its goals along; the column without a pillar comes with loose goals, or when asked for', () => {
  // With no hidden stages Sail would be on the board too, but it goes with Home.
  expect(columnsOf(board({ hiddenPillars: ['p-home', '~none'], hiddenStages: [] }))).toEqual([
    'Work Team Lead',
  ]);
  // An empty list of hidden pillars is still a choice, so the last column appears without any
  // loose goals.
  expect(columnsOf(board({ hiddenPillars: [], order: ['p-work'] }))).toEqual([
    'Work Team Lead',
    'Home Table Garden Dig',
    '– Lost',
  ]);
  const loose = board();
  loose.goals.push(makeGoal('Loose', { pillarId: 'p-unassigned' }));
  expect(columnsOf(loose).at(-1)).toBe('– Lost Loose');
});

test('in own columns a goal goes with most visions of its pillar, unless it was placed itself', () => {
  const ownColumns = (customPlacements: Record<string, string>) =>
    ownBoard(
      board({
        customColumns: [
          { id: 'vc-1', name: 'Now' },
          { id: 'vc-2', name: 'Later' },
        ],
        customPlacements,
      }),
    ).map(({ name, visions, goals }) =>
      [name ?? '–', ...[...visions, ...goals].map(({ title }) => title)].join(' '),
    );
  const placed = { 'pv-garden': 'vc-2', 'pv-table': 'vc-2', 'pv-team': 'vc-1', 'pv-lost': 'vc-1' };
  // Home has two visions in vc-2, so Dig follows them there; Lead follows Team to vc-1.
  expect(ownColumns(placed)).toEqual(['Now Team Lost Lead', 'Later Table Garden Dig']);
  expect(ownColumns({ ...placed, 'g-dig': '~unsorted', 'g-lead': 'vc-2' })).toEqual([
    'Now Team Lost',
    'Later Table Garden Lead',
    '– Dig',
  ]);
  // An unknown column counts as no placement. No vision is then in an own column, so the goals
  // have none to follow and land in the third, nameless one.
  expect(ownColumns({ 'pv-garden': 'vc-gone', 'g-dig': 'vc-gone' })[2]).toBe(
    '– Table Team Lost Garden Dig Lead',
  );
});

test('a new goal belongs to the pillar of most visions beside it, else to the first one', () => {
  const plan = board();
  const [garden, table, team, lost] = plan.pillarVisions;
  const pillarOf = (...visions: (typeof garden)[]) =>
    pillarForGoal(
      plan,
      visions.filter((vision) => vision !== undefined),
    );
  expect(pillarOf(team, garden, table)).toBe('p-home');
  // At one vision each, the pillar met first wins, here that of Team.
  expect(pillarOf(team, garden)).toBe('p-work');
  // Lost has no existing pillar and is not counted, so it gives the same result as no visions: the
  // first pillar.
  expect([pillarOf(lost), pillarOf()]).toEqual(['p-home', 'p-home']);
});

test('the main photo of a vision comes first and once; a vision is blank without photos, icon and words', () => {
  // The empty photo is dropped, and the second 'c' is left out because it equals the main photo.
  const photos = [{ url: 'a' }, { imageId: 'b' }, {}, { url: 'c' }];
  expect(visionPhotos({ photo: { url: 'c' }, photos })).toEqual([
    { url: 'c' },
    { url: 'a' },
    { imageId: 'b' },
  ]);
  expect(visionPhotos({ photo: null, photos })).toHaveLength(3);
  expect(isBlankVision(makeVision(' ', { photo: {}, photos: [{}] }))).toBe(true);
  expect(isBlankVision(makeVision('', { photos: [{ url: 'a' }] }))).toBe(false);
  expect(isBlankVision(makeVision('', { glyph: '🌱' }))).toBe(false);
});
