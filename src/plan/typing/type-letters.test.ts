import { expect, test } from 'vitest';
import { makePlan } from '#kit/plans.ts';
import { readTypePrefix } from './type-letters.ts';

test('A letter or a word at the start of a line names its kind', () => {
  const plan = makePlan();
  const cases: [text: string, kind?: string, rest?: string][] = [
    ['n Gift ideas', 'note', 'Gift ideas'],
    ['  E: lunch at 1pm', 'event', 'lunch at 1pm'],
    ['t.call Ann', 'task', 'call Ann'],
    ['e ', 'event', ''],
    ['to do: sweep', 'task', 'sweep'],
    ['To-do sweep', 'task', 'sweep'],
    ['note, milk is off', 'note', 'milk is off'],
    ['T.Call Ann', 'task', 'Call Ann'],
    ['n. Y', 'note', 'Y'],
    ['notes for Ann'],
    ['T.J. birthday card'],
    ['t.j. birthday card'],
    ['E.ON bill'],
    ['N.Y. trip'],
    // While somebody writes one of these in the sheet, the letter must not go.
    ['T.'],
    ['T.J'],
    ['a walk'],
    ['n'],
    ['event'],
  ];
  for (const [text, kind, rest] of cases) {
    expect(readTypePrefix(plan, text, true), text).toEqual(kind && { kind, rest });
  }
  expect(readTypePrefix(plan, 'note, milk is off')).toBeUndefined();
});

test('The person chooses the letters, or switches them off', () => {
  const own = makePlan({ settings: { smartAdd: { letters: { event: ' M ', note: 'no' } } } });
  expect(readTypePrefix(own, 'm lunch')?.kind).toBe('event');
  expect(readTypePrefix(own, 'e lunch')).toBeUndefined();
  expect(readTypePrefix(own, 'n lunch')?.kind).toBe('note');

  const off = makePlan({ settings: { smartAdd: { typeLetters: false } } });
  expect(readTypePrefix(off, 'n lunch')).toBeUndefined();
});
