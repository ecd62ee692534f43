import { expect, test } from 'vitest';
import { readZip } from '#foundation/zip.ts';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makeNote, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { collectImageIdsInUse } from '#plan/document/images-in-use.ts';
import { parseBackup } from './backup.ts';
import { buildExport, photosOf, readBackupFile } from './export.ts';
import { safeFileName } from './file-names.ts';
import { noteTextFiles } from './note-files.ts';
import { tasksCsv } from './task-table.ts';

test.each([
  ['a/b: c?', 'a b c'],
  ['  Plan \t for\n2026. ', 'Plan for 2026'],
  ['...', 'Untitled'],
  ['.hidden', 'hidden'],
  ['Con', 'Con_'],
  ['lpt1.old', 'lpt1.old_'],
  ['Contract', 'Contract'],
  [`${'a'.repeat(79)}🎈`, 'a'.repeat(79)],
])('a file can be called %j', (name, file) => {
  expect(safeFileName(name, 'Untitled')).toBe(file);
});

test('the table has the open and the done tasks, and nothing in it runs as a formula', () => {
  const plan = makePlan({
    lists: [makeList('Home, sweet', { id: 'l-home' })],
    goals: [makeGoal('Garden')],
    pillars: [makePillar('Health')],
    tasks: [
      makeTask('=1+1', {
        listId: 'l-home',
        goalId: 'g-garden',
        pillarIds: ['gone', 'p-health'],
        impact: 'medium',
        starred: true,
        deadline: '2026-03-09',
        note: 'Say "hi"\nto all',
      }),
      makeTask('Sweep', { status: 'done', doneAt: '2026-03-05T10:00:00.000Z' }),
      makeTask('Given up', { status: 'released' }),
    ],
  });
  const [first, second] = plan.tasks;
  expect(tasksCsv(plan)).toBe(
    '\ufeffTitle,List,Status,Scheduled,Time,Deadline,Impact,Priority Pin,Pillars,Goal,Description,Created,Done\r\n' +
      `'=1+1,"Home, sweet",Open,,,2026-03-09,Medium,Yes,Health,Garden,"Say ""hi""\nto all",${first?.createdAt},\r\n` +
      `Sweep,,Done,,,,,,,,,${second?.createdAt},2026-03-05T10:00:00.000Z\r\n`,
  );
});

test('each note is a text file of its own in the folder of its notebook', () => {
  const html = '<p>Tell &amp;lt; from &lt;</p><ul><li>One</li><li>Two</li></ul>';
  const notes = [
    makeNote('Plan', { notebookId: 'nb-1', html }),
    makeNote('plan', { notebookId: 'nb-1', body: 'Second' }),
    makeNote('', { notebookId: 'gone' }),
    makeNote('plan', { notebookId: 'nb-1', body: 'Third' }),
    makeNote('Alone'),
    makeNote('Marked as deleted by another program', { deletedAt: '2026-03-02T08:00:00Z' }),
  ];
  const plan = makePlan({
    notes,
    notepads: [{ id: 'nb-1', name: 'Work', sections: [], order: 0, createdAt: '2026-03-01' }],
  });
  const files = noteTextFiles(plan).map(({ name, data }) => [name, new TextDecoder().decode(data)]);
  expect(files).toEqual([
    ['notes/Work/Plan.txt', 'Plan\n\nTell &lt; from <\n• One\n• Two\n'],
    ['notes/Work/plan (2).txt', 'plan\n\nSecond\n'],
    ['notes/Notebook/Untitled.txt', '\n\n\n'],
    ['notes/Work/plan (3).txt', 'plan\n\nThird\n'],
    ['notes/No notebook/Alone.txt', 'Alone\n\n\n'],
  ]);
});

test('an archive gives the same plan and pictures back, and contains nothing that gives access to other services', async () => {
  setClock('2026-03-04T10:00:00.000Z');
  const attachments = [
    { id: 'at-1', imageId: 'im-pdf' },
    { id: 'at-2', imageId: 'im-lost' },
  ];
  const plan = makePlan({
    notes: [makeNote('Roof', { imageId: 'im-1', attachments: attachments as never })],
  });
  const images = new Map([
    ['im-1', new Blob(['dot'], { type: 'image/png' })],
    ['im-pdf', new Blob(['page'], { type: 'application/pdf' })],
  ]);
  const secret = {
    ...plan,
    settings: { ...plan.settings, googleLink: 'key', calendarFeeds: { all: 'key' } },
  };
  const loadImage = async (id: string) => {
    const image = images.get(id);
    if (!image) throw new Error('Out of reach');
    return image;
  };
  const { archive, photos, missing } = await buildExport(secret, collectImageIdsInUse(plan), loadImage);
  expect([photos, missing]).toEqual([2, 1]);
  expect((await readZip(archive)).map(({ name }) => name)).toEqual([
    'orvane-backup-2026-03-04.json',
    'tasks.csv',
    'notes/No notebook/Roof.txt',
    'photos/im-1.png',
    'photos/im-pdf.pdf',
  ]);

  const found = await readBackupFile(new Blob([archive]));
  expect(parseBackup(found?.text ?? '')).toMatchObject({ ok: true, data: plan });
  expect(found?.text).not.toContain('"key"');
  const back = found && photosOf(plan, found);
  expect(
    await Promise.all([...(back ?? [])].map(async ([id, blob]) => [id, blob.type, await blob.text()])),
  ).toEqual([
    ['im-1', 'image/png', 'dot'],
    ['im-pdf', 'application/pdf', 'page'],
  ]);
});
