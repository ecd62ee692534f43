/*
 * Checks that a hidden list takes its name, its board and its being in use from the goal or
 * project that owns it. Both tests only read one plan, with owners that are active, ended or
 * missing, and one ordinary list for contrast.
 */
import { describe, expect, test } from 'vitest';
import { makeGoal, makeList, makePlan, makeProject } from '#kit/plans.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import { boardOfList, isListLive, listLabel } from './owned-lists.ts';

describe('the hidden list of a goal or project', () => {
  const hidden = (name: string, fields: Partial<PlanList>) => makeList(name, { isDefault: true, ...fields });
  const plan = makePlan({
    goals: [makeGoal('Run'), makeGoal('Sing', { status: 'released' })],
    projects: [makeProject('Shed'), makeProject('Roof', { status: 'done' })],
    lists: [
      hidden('A', { goalId: 'g-run' }),
      hidden('B', { goalId: 'g-sing' }),
      hidden('C', { projectId: 'pr-shed' }),
      hidden('D', { projectId: 'pr-roof' }),
      hidden('E', { goalId: 'g-gone' }),
      makeList('F', { goalId: 'g-sing' }),
    ],
  });
  const lists = plan.lists;

  test("has the name of its owner, and is shown on the owner's board", () => {
    // E falls back to its own name because its goal is not in the plan. F also names a goal but
    // lacks `isDefault`, so it has no owner.
    expect(lists.map((list) => listLabel(plan, list))).toEqual(['Run', 'Sing', 'Shed', 'Roof', 'E', 'F']);
    expect(boardOfList(plan, 'l-c')).toEqual({ kind: 'project', id: 'pr-shed' });
    expect(boardOfList(plan, 'l-f')).toEqual({ kind: 'list', id: 'l-f' });
    expect(boardOfList(plan, 'l-z')).toBeNull();
  });

  test('is in use only while its owner is', () => {
    const live = lists.filter((list) => isListLive(plan, list)).map(({ name }) => name);
    // B's goal is released, D's project is not active and E's goal is missing.
    expect(live).toEqual(['A', 'C', 'F']);
  });
});
