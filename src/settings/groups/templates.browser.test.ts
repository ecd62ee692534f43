import { expect, test } from 'vitest';
import { addDays, todayKey } from '#foundation/dates.ts';
import { makeList, makePlan, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { choose, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { makeTemplate } from '#plan/tasks/task-templates.ts';
import { renderSettingsPage } from '#settings/settings-page.ts';
import { registerPages } from '#shell/page-builders.ts';

registerPages({ settings: renderSettingsPage });

test('a template shows a preview of its tasks, and creates them on the chosen list', () => {
  const tasks = Array.from({ length: 14 }, (_, day) =>
    makeTask(`Pack ${day}`, { scheduledFor: addDays('2026-01-01', day) }),
  );
  let count = 0;
  const template = makeTemplate('Trip', tasks, () => `tpl${++count}`);
  const store = makeStore({
    ...makePlan(),
    lists: [makeList('Errands'), makeList('Travel')],
    templates: [template],
  });
  openRoomPage(store, 'settings', 'tasks');
  press('Run Trip');
  expect(document.querySelectorAll('.tpl-tasks > li')).toHaveLength(12);
  expect(document.querySelector('.tpl-run')?.textContent).toContain('Pack 1tomorrow');
  expect(document.querySelector('.tpl-run')?.textContent).toContain('…and 2 more');
  choose('Into', 'Travel');
  press('Create them');
  expect(document.querySelector('.tpl-run')).toBeNull();
  const list = store.data.lists.find(({ name }) => name === 'Travel');
  expect(store.data.tasks.filter(({ listId }) => listId === list?.id)).toHaveLength(14);
  expect(store.data.tasks.find(({ title }) => title === 'Pack 13')?.scheduledFor).toBe(
    addDays(todayKey(), 13),
  );
  press('Undo');
  expect(store.data.tasks).toEqual([]);
});
