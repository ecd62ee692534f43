/*
 * Checks which notebook of a pillar receives a new note.
 */
import { expect, test } from 'vitest';
import { makeNote, makePillar, makePlan } from '#kit/plans.ts';
import { pillarNotebookId } from './pillar-notebooks.ts';

const pillars = [makePillar('Home'), makePillar('Work'), makePillar('Inner', { system: 'inner' })];

test('a new note of a pillar goes to the notebook last written in', () => {
  const notebook = (id: string) => ({
    id,
    name: id,
    sections: [],
    order: 0,
    pillarId: 'p-home',
    createdAt: '',
  });
  const plan = makePlan({ pillars, notepads: [notebook('one'), notebook('two'), notebook('three')] });
  // Without any notes the first linked notebook is taken.
  expect(pillarNotebookId(plan, 'p-home')).toBe('one');
  plan.notes = [
    makeNote('A', { notebookId: 'three', createdAt: '2026-03-01T00:00:00.000Z' }),
    makeNote('B', { notebookId: 'two', updatedAt: '2026-03-02T00:00:00.000Z' }),
    makeNote('C', { notebookId: 'other', createdAt: '2026-03-03T00:00:00.000Z' }),
  ];
  // B was changed a day after A was made, so "two" wins. C is later still, but its notebook is not
  // linked to the pillar.
  expect(pillarNotebookId(plan, 'p-home')).toBe('two');
  // A pillar without notebooks gives null.
  expect(pillarNotebookId(plan, 'p-work')).toBeNull();
});
