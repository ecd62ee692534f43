import { expect, test } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import { makeTemplate, templateSummary, templateTasks } from './task-templates.ts';

test('a template keeps the days between its tasks, and starts with all steps unticked', () => {
  const template = makeTemplate(
    ' ',
    [
      makeTask('Pack', {
        scheduledFor: '2026-03-04',
        steps: [{ id: 'st-1', text: 'Socks', done: true, order: 4 }],
      }),
      makeTask('Book', { scheduledFor: '2026-03-02', tags: ['trip'] }),
      makeTask('Dream'),
    ],
    () => 'tpl-1',
    '2026-02-01',
  );
  expect(template).toMatchObject({ id: 'tpl-1', name: 'Template', createdAt: '2026-02-01' });
  expect(templateSummary(template)).toBe('3 things, spread over 3 days');
  expect(templateTasks(template, '2026-02-27')).toEqual([
    {
      title: 'Pack',
      scheduledFor: '2026-03-01',
      estimateMin: 30,
      steps: [{ text: 'Socks', done: false, order: 0 }],
    },
    { title: 'Book', scheduledFor: '2026-02-27', estimateMin: 30, tags: ['trip'], steps: [] },
    { title: 'Dream', scheduledFor: null, estimateMin: 30, steps: [] },
  ]);
});

test('the summary of a template tells over how many days its tasks are spread', () => {
  const summary = (...days: (string | null)[]) =>
    templateSummary(
      makeTemplate(
        '',
        days.map((scheduledFor) => makeTask('A', { scheduledFor })),
        () => 'tpl-1',
      ),
    );
  expect(summary(null)).toBe('1 thing, none of them dated');
  expect(summary('2026-03-02', '2026-03-02', null)).toBe('3 things, all on the same day');
});
