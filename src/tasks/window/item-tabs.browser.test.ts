import { afterEach, beforeEach, expect, test } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { buttonsNamed, field, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Comment, HistoryEntry } from '#plan/document/history-types.ts';
import { renderThreadTabs, threadPane } from './item-tabs.ts';
import { mentionNames, setShareMembersProvider, threadAccess } from './item-thread.ts';

beforeEach(() => setClock('2026-03-04T10:00:00Z'));
afterEach(() => {
  setShareMembersProvider(() => []);
  document.body.replaceChildren();
});

const ana = { name: 'Ana', email: 'ana@example.org' };
const comment = (text: string, more: Partial<Comment> = {}): Comment => ({
  id: `cm-${text}`,
  at: '2026-03-03T15:00:00Z',
  by: { name: 'You' },
  text,
  ...more,
});

function threadOf(comments: Comment[], history: HistoryEntry[] = []) {
  const store = makeStore({ tasks: [makeTask('Milk', { comments, history })] });
  const source = (names?: string[]) => () => threadAccess(store, 'task', 't-milk', names);
  return { store, source, comments: () => store.data.tasks[0]?.comments ?? [] };
}
const host = () => document.querySelector('.th-host')?.textContent ?? '';

test('deleted comments are not counted, and the next window opens on the same tab', () => {
  const { source } = threadOf([comment('Hi', { deletedAt: '2026-03-03T16:00:00Z' })]);
  const show = (history = true) =>
    document.body.replaceChildren(renderThreadTabs([makeDiv('', 'Fields')], source(), { history }));
  show();
  press('Comments');
  expect(host()).toContain('No comments yet.');
  press('History');
  show();
  expect(host()).toContain('No changes yet.');
  show(false);
  expect(host()).toBe('DetailsCommentsFields');
});

test('the fields show what has changed while another tab was open', () => {
  const { store, source } = threadOf([]);
  const note = () => store.data.tasks[0]?.note ?? '';
  document.body.replaceChildren(
    renderThreadTabs([followedDiv('fields', () => [new Text(note())])], source()),
  );
  for (const tab of ['Comments', 'History']) {
    press(tab);
    store.updateTask('t-milk', { note: `Changed behind ${tab}` });
    drawNow();
    press('Details');
    expect(document.querySelector('.fields')?.textContent).toBe(`Changed behind ${tab}`);
  }
});

test('comments can be written, edited only by their author, and deleted', () => {
  const { source, comments } = threadOf([comment('Mine'), comment('Hers', { by: ana })]);
  document.body.replaceChildren(threadPane('comments', source()));
  expect([buttonsNamed('Edit').length, buttonsNamed('Delete').length]).toEqual([1, 2]);
  press('Edit');
  write('Edit comment', 'Mine too');
  press('Save');
  expect(host()).toContain('Yesterday 3:00 PM · edited');
  write('Comment', '  New  ');
  pressKey('Enter', { ctrlKey: true });
  press('Delete');
  expect(comments().map(({ text, deletedAt }) => (deletedAt ? 'gone' : text))).toEqual([
    'Mine too',
    'Hers',
    'gone',
  ]);

  document.body.replaceChildren(threadPane('comments', () => ({ me: ana, comments: comments() })));
  expect(document.querySelector('button, textarea')).toBeNull();
});

test('an unfinished comment is restored when the item is redrawn', () => {
  const { source } = threadOf([comment('Old')]);
  const show = () => document.body.replaceChildren(threadPane('comments', source()));
  show();
  write('Comment', 'Half a thought');
  show();
  expect(field('Comment').value).toBe('Half a thought');
  press('Comment');
  show();
  expect(field('Comment').value).toBe('');

  press('Edit');
  write('Edit comment', 'Half a change');
  show();
  expect(field('Edit comment').value).toBe('Half a change');
  press('Cancel');
  expect(host()).toContain('Old');
});

test('@ offers the people who can be mentioned, and the comment notifies them by their address', () => {
  setShareMembersProvider(() => [ana, { name: 'Anton', email: 'anton@example.org' }]);
  const { source, store, comments } = threadOf([]);
  const names = mentionNames(store, 'task', 't-milk');
  document.body.replaceChildren(threadPane('comments', source(names), { names }));
  const offered = () =>
    [...document.querySelectorAll('.th-mentions:not([hidden]) > *')].map(({ textContent }) => textContent);

  write('Comment', 'Ask @an about it').setSelectionRange(7, 7);
  field('Comment').dispatchEvent(new Event('input'));
  expect(offered()).toEqual(['Ana', 'Anton']);
  pressKey('Escape');
  expect(offered()).toEqual([]);
  field('Comment').dispatchEvent(new Event('input'));
  pressKey('Enter');
  expect(field('Comment').value).toBe('Ask @Ana  about it');
  write('Comment', 'Ask @Ana or @zed');
  expect(offered()).toEqual([]);
  pressKey('Enter', { metaKey: true });
  expect(comments()[0]?.mentions).toEqual(['ana@example.org']);
});

test('if nobody can be mentioned, the menu says how to add people', () => {
  document.body.replaceChildren(threadPane('comments', threadOf([]).source()));
  write('Comment', '@');
  expect(document.querySelector('.th-mentions')?.textContent).toBe(
    'No one to mention · add custom assignees in Global Settings',
  );
});

test('the history is grouped by day, newest first', () => {
  const entry = (id: string, at: string): HistoryEntry => ({ id, at, by: ana, what: id, how: 'cleared' });
  const { source } = threadOf(
    [],
    [
      entry('list', '2026-02-01T09:00:00Z'),
      entry('time', '2026-03-04T09:00:00Z'),
      // Somebody else has done this on a share, and it was heard of only later.
      entry('day', '2026-03-03T09:00:00Z'),
    ],
  );
  document.body.replaceChildren(threadPane('history', source()));
  expect([...document.querySelectorAll('li')].map(({ textContent }) => textContent)).toEqual([
    'Today',
    'Ana cleared time9:00 AM',
    'Yesterday',
    'Ana cleared dayYesterday 9:00 AM',
    'Sun Feb 1',
    'Ana cleared listSun Feb 1, 9:00 AM',
  ]);
});
