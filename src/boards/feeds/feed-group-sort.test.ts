import { expect, test } from 'vitest';
import { makeStore } from '#kit/stores.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import { defaultFeedSpec, type FeedSpec } from '#plan/feeds/feed-spec.ts';
import type { FeedEditing } from './feed-editing.ts';
import { feedColumnsModel, feedGroupSortModel } from './feed-group-sort.ts';

/** A Feed Box with this spec, and without a page around it. */
function editorOf(fields: Partial<FeedSpec>): FeedEditing {
  const spec: FeedSpec = { ...defaultFeedSpec(), ...fields };
  return {
    spec,
    change: (changes) => assignChanges(spec, typeof changes === 'function' ? changes(spec) : changes),
    blockId: 'b',
  };
}

test.each<[string, Partial<FeedSpec>, string[]]>([
  ['is the only one beside a grouping', { group: 'boardOnly' }, ['Overdue']],
  [
    'comes after those that are shown',
    { group: 'columns' },
    ['Overdue', 'Today', 'Upcoming', 'Unscheduled', 'Overdue'],
  ],
  [
    'comes after those that were there before the grouping',
    { group: 'boardOnly', cols: [{ id: 'c', name: 'Soon', rule: 'today' }] },
    ['Soon', 'Overdue'],
  ],
])('a smart column that is added %s', (_, fields, expected) => {
  const editing = editorOf(fields);
  const { spec } = editing;
  feedColumnsModel(editing, []).addRule('overdue');
  expect([spec.group, spec.cols?.map(({ name }) => name)]).toEqual(['columns', expected]);
});

test.each<[Partial<FeedSpec>, string[]]>([
  [{ kinds: ['task'] }, ['groups', 'own columns', 'sections']],
  [{ kinds: ['task', 'habit'] }, ['groups', 'sections']],
  [{ kinds: ['note'] }, ['groups', 'sections']],
  [{ kinds: ['note'], group: 'none' }, ['groups']],
  [{ kinds: ['task'], shape: 'wall' }, []],
])('a box with %j is offered only what it can show: %j', (fields, expected) => {
  const { groups, columns, splits } = feedGroupSortModel(makeStore(), editorOf(fields));
  const offered = { groups: groups.length, 'own columns': columns?.smart, sections: splits?.length };
  expect(Object.entries(offered).flatMap(([what, is]) => (is ? [what] : []))).toEqual(expected);
});
