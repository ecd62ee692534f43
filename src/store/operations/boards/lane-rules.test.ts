import { expect, test } from 'vitest';
import { makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { columnRules } from '#plan/boards/column-rules.ts';
import type { Lane } from '#plan/document/board-types.ts';

const lane = (id: string, fields: Partial<Lane> = {}): Lane => ({ id, name: id, order: 0, ...fields });
const storeWith = (lanes?: Lane[]) => makeStore({ lists: [makeList('Home', lanes ? { lanes } : {})] });

test('a board has one done lane and one default lane', () => {
  const store = storeWith([
    lane('a', { done: true, rule: 'today' }),
    lane('b', { order: 1 }),
    lane('c', { rule: 'default', order: 2 }),
  ]);
  const rules = () => store.data.lists[0]?.lanes?.map(({ done, rule }) => (done ? 'done' : rule));
  store.setLaneRule('list', 'l-home', 'b', 'done');
  expect(rules()).toEqual(['today', 'done', 'default']);
  store.setLaneRule('list', 'l-home', 'a', 'default');
  expect(rules()).toEqual(['default', 'done', undefined]);
  store.setDoneLane('list', 'l-home', 'c');
  expect(rules()).toEqual(['default', undefined, 'done']);
  store.setDoneLane('list', 'l-home', null);
  expect(rules()).toEqual(['default', undefined, undefined]);
});

test('the implied column of a board without stored columns can get a rule', () => {
  const store = storeWith();
  store.setLaneRule('list', 'l-home', 'lane-first-l-home', 'today');
  expect(store.data.lists[0]?.lanes).toMatchObject([
    { id: 'lane-first-l-home', name: 'Tasks', rule: 'today' },
  ]);
});

test('a column with a rule is added last and named after the rule, in one undo step', () => {
  const store = storeWith();
  const last = () => store.data.lists[0]?.lanes?.at(-1);
  const id = store.addRuleLane('list', 'l-home', 'overdue');
  expect(last()).toMatchObject({
    id,
    name: columnRules.find((rule) => rule.id === 'overdue')?.name,
    rule: 'overdue',
  });
  store.addRuleLane('list', 'l-home', 'filter', undefined, { beside: true });
  expect(last()).toMatchObject({ name: 'New column', beside: true, filter: { match: 'all', rules: [] } });
  expect(store.addRuleLane('list', 'no such list', 'today')).toBeNull();
  store.undo();
  store.undo();
  expect(store.canUndo).toBe(false);
  expect(store.data.lists[0]?.lanes ?? []).toEqual([]);
});
