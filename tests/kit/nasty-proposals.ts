/*
 * Builds random lists of proposals, in which correct, misplaced and impossible values are mixed.
 * The word lists feed anyValue, which fills the members of additions and changes; now and then it
 * also takes the place of a title, a set or a whole proposal. The ids come from the caller, so
 * that some proposals point to things that exist.
 */
import fc from 'fast-check';
import { nastyMarkup } from './nasty-markup.ts';

/**
 * The last two are names that plain objects inherit, so a lookup by kind can find something that
 * nobody put there.
 */
const kinds = [
  ...['task', 'habit', 'note', 'event', 'block', 'vision', 'goal', 'pillar', 'list', 'notebook'],
  ...['delete', 'change', 'project', 'constructor', '__proto__'],
];
const refs = ['a', 'b', 'c'];
/**
 * The second and the last fit the pattern of a date, but there is no such day.
 */
const dates = ['2026-03-04', '2026-02-30', '9999-12-31', '0000-01-01', '2026-13-45'];
const times = ['09:00', '23:59', '00:00', '24:00', '9:00'];

/** Values that look right, values that belong to other fields, and values that nobody should send. */
const anyValue = (ids: readonly string[]) =>
  fc.oneof(
    fc.constantFrom(...ids, ...refs.map((ref) => `@${ref}`), ...dates, ...times, ...kinds),
    fc.constantFrom(true, null, 0, 3, -1, 1e300, 'week', 'active', 'x'.repeat(5000), {
      toString: 1,
      valueOf: 1,
    }),
    nastyMarkup,
    fc.array(fc.constantFrom<unknown>(0, 3, 6, '1', ...ids, { toString: 1, valueOf: 1 }), { maxLength: 4 }),
    fc.record({ every: fc.constantFrom('day', 'week', 'year', 'eon'), n: fc.constantFrom(1, 0, 365, 'x') }),
    fc.jsonValue({ maxDepth: 2 }),
  );

const members = [
  ...[
    'label',
    'name',
    'body',
    'kind',
    'id',
    'set',
    'goalId',
    'pillarId',
    'pillarIds',
    'listId',
    'notebookId',
  ],
  ...[
    'tags',
    'estimateMin',
    'starred',
    'notify',
    'remind',
    'eventId',
    'repeat',
    'scheduledFor',
    'time',
    'date',
  ],
  ...['start', 'end', 'calendarId', 'location', 'days', 'timesPerWeek', 'description', 'stage', 'targetDate'],
  ...['impact', 'why'],
];

/** Proposals in an answer that is invented, or written by somebody who means harm. Some of them can be added. */
export function nastyProposals(ids: readonly string[]): fc.Arbitrary<unknown[]> {
  const value = anyValue(ids);
  const some = fc.dictionary(fc.constantFrom(...members), value, { maxKeys: 10 });
  const title = fc.oneof({ weight: 3, arbitrary: fc.constantFrom('One', 'Two', 'Three') }, value);
  // A title comes from the three short ones three times out of four, so that one list often holds
  // the same title twice. The ref 7 is not a text.
  const addition = fc
    .tuple(some, fc.record({ type: fc.constantFrom(...kinds), title, ref: fc.constantFrom(...refs, 7) }))
    .map(([others, first]) => ({ ...others, ...first }));
  // There must be at least one id, because constantFrom refuses an empty choice. One set in ten is
  // any value instead of an object with members.
  const change = fc.record({
    type: fc.constantFrom('change', 'delete'),
    kind: fc.constantFrom(...kinds),
    id: fc.constantFrom(...ids),
    set: fc.oneof({ weight: 9, arbitrary: some }, value),
  });
  return fc.array(fc.oneof({ weight: 6, arbitrary: addition }, { weight: 3, arbitrary: change }, value), {
    maxLength: 8,
  });
}
