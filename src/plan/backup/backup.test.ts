import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makePlan, makeTask } from '#kit/plans.ts';
import { backupFileName, backupSummaryText, makeBackup, parseBackup } from './backup.ts';

const plan = makePlan({
  tasks: [makeTask('A', { status: 'done' })],
  goals: ['B', 'C'].map((title) => makeGoal(title)),
});

test('a backup is restored completely and says what it contains', () => {
  setClock('2026-03-04T23:30:00.000Z', 'Europe/Berlin');
  const check = parseBackup(JSON.stringify(makeBackup(plan)));
  expect(check).toEqual({
    ok: true,
    data: plan,
    summary: expect.objectContaining({ tasksDone: 1, lists: 1 }),
  });
  expect(check.ok && backupSummaryText(check.summary)).toBe('1 task, 2 goals');
  expect(backupSummaryText({})).toBe('nothing at all');
  expect(backupFileName()).toBe('orvane-backup-2026-03-05.json');
});

test.each([
  ['an envelope of an older version', { orvane: 'backup', version: 25, data: plan }, 25],
  ['one under the first name', { vindle: 'backup', version: 26, data: plan }, undefined],
  ['a bare plan without most collections', { pillars: [], tasks: [] }, undefined],
])('%s is accepted', (_, file, fromVersion) => {
  const check = parseBackup(JSON.stringify(file));
  expect(check).toMatchObject({ ok: true });
  expect(check.ok && check.fromVersion).toBe(fromVersion);
});

test.each([
  ['{', 'That file is not JSON'],
  ['null', 'That file is empty, or is not an Orvane backup.'],
  ['{"orvane":"backup"}', 'That file has no Orvane data in it.'],
  ['[]', 'it has no pillars or tasks in it'],
  [
    '{"orvane":"backup","version":27,"data":{"pillars":[],"tasks":[]}}',
    'schema 27, this build understands 26',
  ],
])('%s is refused with a reason', (text, reason) => {
  expect(parseBackup(text)).toEqual({ ok: false, error: expect.stringContaining(reason) });
});
