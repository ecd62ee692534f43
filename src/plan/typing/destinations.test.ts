import { describe, expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan } from '#kit/plans.ts';
import {
  exactDestinationRun,
  fileByKeyword,
  matchDestination,
  resolveKeywordDestination,
} from './destinations.ts';

const archivedAt = '2026-01-01T00:00:00.000Z';
const plan = makePlan({
  pillars: [makePillar('Home'), makePillar('Inner', { system: 'inner' })],
  goals: [makeGoal('Run far'), makeGoal('Sing', { status: 'dormant' }), makeGoal('Gone', { archivedAt })],
  lists: [
    makeList('Inbox', { isInbox: true, isDefault: true }),
    makeList('Home'),
    makeList('Home repairs'),
    makeList('Old', { archivedAt }),
    makeList('Run far', { isDefault: true, goalId: 'g-run-far' }),
    makeList('C++ (draft)'),
  ],
});

test('a typed name finds the closest pillar, goal or list that takes tasks', () => {
  const found = (text: string) => matchDestination(plan, text)?.id;
  expect(found('hom')).toBe('p-home');
  expect(found('home rep')).toBe('l-home-repairs');
  expect(found('far')).toBe('g-run-far');
  expect(found('inbox')).toBe('l-inbox');
  for (const text of ['inner', 'sing', 'gone', 'old', 'zebra', '']) expect(found(text)).toBeUndefined();
});

test('a name of several words is taken whole, the longest first', () => {
  const run = (line: string, index = 0) => exactDestinationRun(plan, line.split(' '), index);
  expect(run('#home Repairs fix the sink')).toMatchObject({
    text: 'home Repairs',
    words: 2,
    dest: { id: 'l-home-repairs' },
  });
  expect(run('go #run far', 1)?.dest.kind).toBe('goal');
  expect(run('#home fix')).toBeNull();
  expect(run('home repairs')).toBeNull();
});

describe('keywords', () => {
  const list = (word: string, id: string) => ({ word, kind: 'list' as const, id });
  const filed = (title: string, smartKeywords: ReturnType<typeof list>[], keep?: Set<string>) => {
    const found = fileByKeyword({ ...plan, settings: { ...plan.settings, smartKeywords } }, title, keep);
    return found && `${found.word} → ${found.dest.name}`;
  };

  test('file by the first whole word of the title, the longer one at the same place', () => {
    const keywords = [list('sink', 'l-home'), list('fix', 'l-inbox'), list('fix  the', 'l-home-repairs')];
    expect(filed('Fix the sink', keywords)).toBe('Fix the → Home repairs');
    expect(filed('Fix the sink', keywords, new Set(['fix  the', 'fix']))).toBe('sink → Home');
    expect(filed('Prefix a sinking boat', keywords)).toBeNull();
    expect(filed('äfix', keywords)).toBeNull();
  });

  test('are matched literally, whatever characters they contain', () => {
    expect(filed('learn c++ (fast)', [list('c++', 'l-c-draft-')])).toBe('c++ → C++ (draft)');
    expect(filed('aaaa', [list('(a+)+$', 'l-home')])).toBeNull();
    expect(filed('a [b', [list('[b', 'l-home')])).toBe('[b → Home');
  });

  test('whose target is gone file nowhere', () => {
    expect(filed('old fix', [list('old', 'l-old'), list('fix', 'l-home')])).toBe('fix → Home');
    expect(resolveKeywordDestination(plan, { kind: 'goal', id: 'g-sing' })?.name).toBe('Sing');
    expect(resolveKeywordDestination(plan, { kind: 'project', id: 'g-sing' })).toBeNull();
  });
});
