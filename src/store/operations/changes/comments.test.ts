import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { liveComments, mentionsIn, mentionsOf, mergeCommentLists } from '#plan/changes/comments.ts';
import type { Comment } from '#plan/document/history-types.ts';
import { PlanStore } from '#store/plan-store.ts';

const ann = { name: 'Ann', email: 'ann@example.com' };
const bob = { name: 'Bob' };

function makeStore(): PlanStore {
  const records = {
    tasks: [makeTask('A')],
    notes: [makeNote('N')],
    events: [makeEvent('Trip', '2026-03-05')],
  };
  const store = new PlanStore(makePlan(records), { save: async () => {} });
  store.me = ann;
  return store;
}

test('only its author can change a comment, and only its author or the plan’s owner can delete it', () => {
  const store = makeStore();
  const mine = store.addComment('note', 'n-n', ' Hello ');
  const theirs = store.asActor(bob, () => store.addComment('note', 'n-n', 'Hi'));
  const [mineId, theirsId] = [mine?.id ?? '', theirs?.id ?? ''];
  expect(store.addComment('note', 'n-n', ' ')).toBeUndefined();
  expect(store.addComment('note', 'gone', 'x')).toBeUndefined();

  expect(store.editComment('note', 'n-n', theirsId, 'Mine now')).toBe(false);
  expect(store.editComment('note', 'n-n', mineId, '  ')).toBe(false);
  expect(store.editComment('note', 'n-n', mineId, 'Hello!')).toBe(true);
  expect(store.asActor(bob, () => store.deleteComment('note', 'n-n', mineId))).toBe(false);
  expect(store.deleteComment('note', 'n-n', theirsId)).toBe(true);
  const [note] = store.data.notes;
  expect(liveComments(note?.comments).map(({ text }) => text)).toEqual(['Hello!']);
  expect(note?.comments?.[1]).toEqual({
    id: theirsId,
    at: theirs?.at,
    by: bob,
    text: '',
    deletedAt: note?.updatedAt,
  });
});

test('somebody who is mentioned in a comment is told of it, with its beginning', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const store = makeStore();
  const eventId = store.data.events[0]?.id ?? '';
  store.asActor({ ...ann, ai: 'Helper' }, () =>
    store.addComment('event', eventId, `@ann, ${'x'.repeat(100)}`, ['Ann']),
  );
  store.asActor(bob, () => store.addComment('task', 't-a', '@Ann', ['Ann'], () => 'ANN@example.com'));
  store.addComment('task', 't-a', '@ann to myself', ['Ann']);
  const told = mentionsOf(store.data, ann, new Set());
  expect(told.map(({ text, link }) => [text, link])).toEqual([
    ['Bob mentioned you on “A”: @Ann', 'task:t-a'],
    [`Ann (AI) mentioned you on “Trip”: @ann, ${'x'.repeat(83)}…`, undefined],
  ]);
  expect(mentionsOf(store.data, ann, new Set(told.map(({ id }) => id)))).toEqual([]);
});

test.each([
  ['Hi @ann, look', ['ann']],
  ['Hi @Anna', ['anna']],
  ['@annabel @ann', ['ann']],
  ['ann', []],
])('%j calls %j', (text, called) => {
  expect(mentionsIn(text, ['Ann', 'Anna', ' '])).toEqual(called);
});

test('of two copies of a comment the one changed last wins, and a deleted one stays deleted', () => {
  const at = (minute: number) => new Date(Date.UTC(2026, 2, 4, 10, minute)).toISOString();
  const first = { id: '1', at: at(1), by: ann, text: 'first' };
  const second = { id: '2', at: at(0), by: bob, text: 'second' };
  const edited: Comment = { ...first, text: 'edited', editedAt: at(5) };
  const deleted: Comment = { ...first, text: '', deletedAt: at(6) };
  expect(mergeCommentLists([first], [edited, second])).toEqual([second, edited]);
  expect(mergeCommentLists([deleted], [edited])).toEqual([deleted]);
  expect(mergeCommentLists([first, second], [edited], 1)).toEqual([edited]);
});

test('merging in what others said does not count as a change by the person', () => {
  const store = makeStore();
  const { revision } = store;
  const theirs = { id: 'cm-1', at: '2026-03-04T10:00:00.000Z', by: bob, text: 'Hi' };
  store.mergeComments('task', 't-a', [theirs], undefined);
  store.mergeComments('event', 'ev-unknown', [], []);
  expect(store.data.tasks[0]?.comments).toEqual([theirs]);
  expect([store.revision, store.data.threads, store.data.tasks[0]?.history]).toEqual([
    revision,
    undefined,
    undefined,
  ]);
});
