/*
 * Checks which tasks count as belonging to a note, and how a task made from a note gets its title.
 */
import { expect, test } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import { tasksOfNote, taskTitleFromNote } from './note-tasks.ts';

test('a task made from a note without a title is named after the first line of the note', () => {
  // Lines are trimmed and blank ones skipped, then the 250 letters are cut to 200.
  expect(taskTitleFromNote({ title: '', body: `\n  \n ${'a'.repeat(250)}\nb` })).toBe('a'.repeat(200));
  expect(taskTitleFromNote({ title: '', body: ' ' })).toBe('New task');
});

test('a note has the tasks made from it and those linked to it', () => {
  const link = { kind: 'note', id: 'n' } as const;
  const tasks = [
    makeTask('Made', { noteId: 'n' }),
    makeTask('Linked', { links: [link] }),
    makeTask('Let go', { noteId: 'n', status: 'released' }),
    makeTask('Other'),
  ];
  // The released task is left out although its noteId matches.
  expect(tasksOfNote(makePlan({ tasks }), 'n').map(({ title }) => title)).toEqual(['Made', 'Linked']);
});
