import '#pages/all-blocks.ts';
import { expect, test } from 'vitest';
import { makeHabit, makeNote, makePillar, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderTagPage } from './tag-page.ts';
import { renderTagsPage } from './tags-page.ts';

registerPages({ tag: renderTagPage, tags: renderTagsPage });

test('tags can be added, renamed together with their nested tags, and removed', () => {
  const store = makeStore({
    tasks: [makeTask('Wash up', { tags: ['home/kitchen'] }), makeTask('Read', { tags: ['homework'] })],
  });
  const page = openRoomPage(store, 'tags');
  expect(document.body.textContent).toContain('Wash up');
  press('Notes');
  expect(document.body.textContent).not.toContain('Wash up');

  press('Edit tags');
  write('A new tag', 'Deep Work');
  press('Add tag');
  expect(store.tags).toEqual(['deep-work', 'home', 'home/kitchen', 'homework']);

  const row = (tag: string) => button(`#${tag}`).parentElement ?? document;
  press('Rename', row('home'));
  write('New name', 'house');
  pressKey('Enter');
  expect(store.data.tasks[0]?.tags).toEqual(['house/kitchen']);
  press('Delete', row('house'));
  press('Remove it');
  expect(store.tags).toEqual(['deep-work', 'homework']);
  press('#homework');
  expect(page.at).toBe('tasks?tag:homework');
});

test('renaming a tag or making it a pillar opens the new page', () => {
  const life = makePillar('Life');
  const store = makeStore({
    pillars: [life],
    tasks: [makeTask('Post the parcel', { tags: ['errand/post'], pillarId: life.id })],
    habits: [makeHabit('Shop', { tags: ['errand'] })],
    notes: [makeNote('Other', { tags: ['errands'] })],
  });
  const page = openRoomPage(store, 'tag', 'Errand');
  const rename = (typed: string) => {
    press(page.at.replace('tag?', '').toLowerCase());
    (document.activeElement as HTMLInputElement).value = typed;
    pressKey('Enter');
  };
  rename('?!');
  expect(document.querySelector('h1')?.textContent).toBe('#errand');
  rename('Out and about');
  expect(page.at).toBe('tag?out-and-about');
  expect(document.body.textContent).toContain('Post the parcel');
  rename('errand');

  press('Make this a pillar');
  const pillar = store.data.pillars.at(-1);
  expect([pillar?.name, page.at]).toEqual(['Errand', `pillar?${pillar?.id}`]);
  expect(store.data.tasks[0]?.pillarIds).toEqual([life.id, pillar?.id]);
  expect(store.data.habits[0]?.pillarIds).toEqual([pillar?.id]);
  expect(store.data.notes[0]?.pillarIds).toBeUndefined();
  page.go('tag', 'errand');
  expect(button('Make this a pillar').title).toBe('There is already a pillar called errand');

  press('#errand Settings');
  press('Remove', document.querySelector('.sw-side') ?? document);
  press('Delete #errand');
  expect([page.at, store.tags]).toEqual(['tags?', ['errands']]);
  press('Undo');
  expect(store.tags).toContain('errand/post');
});
