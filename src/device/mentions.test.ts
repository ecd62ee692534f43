import { expect, test, vi } from 'vitest';
import { emptyDeviceStorage } from '#kit/device-storage.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { tellOfMentions } from './mentions.ts';
import { localNotices } from './notices.ts';

test('comments that mention the person appear once under the bell, but not those from before the first check', () => {
  emptyDeviceStorage();
  vi.useFakeTimers({ now: new Date('2026-03-04T10:00:00Z') });
  const me = { name: 'Ann Lee', email: 'ann@example.com' };
  const comment = (minute: string) => ({
    id: `cm-${minute}`,
    at: `2026-03-04T${minute}:00.000Z`,
    by: { name: 'ben' },
    text: '@ann look',
    mentions: ['ann@example.com'],
  });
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
