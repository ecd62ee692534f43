/*
 * Checks how pillars are divided into columns and which of them can be reordered together. One
 * plan is shared and changed step by step, so each expectation depends on the changes made before
 * it.
 */
import { expect, test } from 'vitest';
import { makePillar, makePlan } from '#kit/plans.ts';
import { pillarColumns, pillarOrderGroup } from './pillar-columns.ts';

const plan = makePlan({
  pillars: [
    makePillar('Health', { order: 3, satisfaction: 4, groupId: 'body' }),
    makePillar('Home', { order: 1, satisfaction: 4, groupId: 'gone' }),
    makePillar('Work', { order: 2, satisfaction: null, groupId: 'body' }),
    makePillar('Unassigned', { system: 'unassigned' }),
  ],
});
const shown = () => pillarColumns(plan).map(({ pillars }) => pillars.map(({ name }) => name).join());

test('pillars are shown all together, by their rating, or in the groups that the person made', () => {
  expect(shown()).toEqual(['Home,Work,Health']);
  expect(pillarOrderGroup(plan, 'p-work')).toEqual(['p-home', 'p-work', 'p-health']);

  plan.settings.pillarsGroup = 'satisfaction';
  // Columns run from rating 5 down to 1, then unrated. An empty rating keeps its column, but an
  // empty unrated column is dropped, as happens once Work is rated 1.
  expect(shown()).toEqual(['', 'Home,Health', '', '', '', 'Work']);
  expect(pillarOrderGroup(plan, 'p-health')).toEqual(['p-home', 'p-health']);
  const [, , work] = plan.pillars;
  if (work) work.satisfaction = 1;
  expect(shown()).toEqual(['', 'Home,Health', '', '', 'Work']);

  plan.settings.pillarsGroup = 'custom';
  expect(shown()).toEqual(['Home,Work,Health']);
  plan.settings.pillarGroups = [
    { id: 'mind', name: 'Mind' },
    { id: 'body', name: 'Body' },
  ];
  // No group has the id `gone`, so Home lands in the column without a group, which comes first.
  expect(shown()).toEqual(['Home', '', 'Work,Health']);
  for (const pillar of plan.pillars) pillar.groupId = 'mind';
  expect(shown()).toEqual(['Home,Work,Health', '']);
});
