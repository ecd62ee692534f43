import { beforeEach, expect, test, vi } from 'vitest';
import { emptyDeviceStorage } from '#kit/device-storage.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { tellOfMentions, watchMentions } from './mentions.ts';
import { localNotices } from './notices.ts';

const me = { name: 'Ann Lee', email: 'ann@example.com' };
const comment = (minute: string) => ({
  id: `cm-${minute}`,
  at: `2026-03-04T${minute}:00.000Z`,
  by: { name: 'ben' },
  text: '@ann look',
  mentions: ['ann@example.com'],
});

beforeEach(() => {
  emptyDeviceStorage();
  localNotices.followTabs(null);
  vi.useFakeTimers({ now: new Date('2026-03-04T10:00:00Z') });
});

test('comments that mention the person appear once under the bell, but not those from before the first check', () => {
  const settings = { noticeMention: true };
  const look = (...minutes: string[]) => {
    const milk = makeTask('Milk', { comments: minutes.map(comment) });
    tellOfMentions({ data: makePlan({ settings, tasks: [milk] }), me });
    return localNotices.list().map(({ id }) => id);
  };
  expect(look('09:59')).toEqual([]);
  // It was written before, but has only arrived now.
  expect(look('09:58', '09:59')).toEqual(['mention:cm-09:58']);
  localNotices.dismiss('mention:cm-09:58');
  // Somebody restores a backup.
  vi.setSystemTime('2026-05-04T10:00:00Z');
  expect(look('09:57', '09:58', '09:59')).toEqual([]);
  vi.setSystemTime('2026-03-04T10:00:00Z');
  expect(look('09:59', '10:01')).toEqual(['mention:cm-10:01']);
  localNotices.dismiss('mention:cm-10:01');
  expect(look('09:59', '10:01', '10:02')).toEqual(['mention:cm-10:02']);
  expect(localNotices.list()).toMatchObject([
    { text: 'ben mentioned you on “Milk”: @ann look', link: 'task:t-milk' },
  ]);

  settings.noticeMention = false;
  expect(look('10:03')).toEqual(['mention:cm-10:02']);
  settings.noticeMention = true;
  expect(look('10:03')).toEqual(['mention:cm-10:02']);
});

test('a new device tells of nothing that was in the plan when it got that', () => {
  const account = { facts: { lastSyncedAt: null as string | null } };
  const store = makeStore();
  const look = watchMentions(Object.assign(store, { me }), account);
  vi.advanceTimersByTime(1000);
  const milk = store.addTask('Milk', { comments: [comment('09:00')] });
  account.facts.lastSyncedAt = '2026-03-04T10:00:01.000Z';
  vi.advanceTimersByTime(1000);
  expect(localNotices.list()).toEqual([]);
  store.updateTask(milk.id, { comments: [comment('09:00'), comment('09:30')] });
  look();
  vi.advanceTimersByTime(1000);
  expect(localNotices.list().map(({ id }) => id)).toEqual(['mention:cm-09:30']);
});
