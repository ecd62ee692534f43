/*
 * Checks how a three-way merge joins the note of a shared task when two plans have each taken in
 * different revisions of it. Plans are built with a note, the share texts that it went on from and
 * the last revision seen, then merged from a base plan. The merged note has to hold each line
 * once, in its latest wording. Every pair of sides is merged in both orders, so a result that
 * depends on which device is merging fails.
 */
import { expect, test } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import type { SharedText } from '#plan/document/history-types.ts';
import { mergeFromBase } from './merge-from-base.ts';

/** A plan whose task has gone on from texts of a share. `seen` is the last revision of others that it contains. */
const planWith = (note: string, texts: SharedText[], seen = texts[0]?.rev ?? 0) =>
  makePlan({
    tasks: [makeTask('Trip', { note, sharedSeen: { s: seen }, sharedTexts: { s: texts } })],
  });

// In each row the first plan is the base and the next two are the sides. A third value is given
// only where the revision seen differs from that of the first text: `3` beside a text of revision
// 1 is a device that has read further than its texts tell. An empty list of texts gives 0.
test.each<[string, Parameters<typeof planWith>[], string]>([
  [
    'what a member wrote while two devices were open is there once, as it was last',
    [
      ['Tickets', [{ rev: 1, note: 'Tickets' }]],
      ['Tickets\nPack the te', [{ rev: 2, note: 'Tickets\nPack the te' }]],
      ['Socks\nTickets\nPack the tent', [{ rev: 4, note: 'Tickets\nPack the tent' }]],
    ],
    'Socks\nTickets\nPack the tent',
  ],
  [
    'the owner’s own words that were not on the share yet are kept, too',
    [
      ['Tickets\nMap', [{ rev: 1, note: 'Tickets' }]],
      ['Tickets\nMap\nTen', [{ rev: 2, note: 'Tickets\nTen' }]],
      ['Tickets\nMap of Rome\nTent', [{ rev: 3, note: 'Tickets\nTent' }]],
    ],
    'Tickets\nMap of Rome\nTent',
  ],
  [
    'words whose answer was lost had arrived, because a member has gone on from them',
    [
      [
        'Tickets\nMa',
        [
          { rev: 1, note: 'Tickets' },
          { rev: 2, write: 'w-1', note: 'Tickets\nMa' },
        ],
      ],
      ['Tickets\nMap\nTen', [{ rev: 3, write: 'w-1', note: 'Tickets\nMa\nTen' }]],
      ['Tickets\nMa\nTent', [{ rev: 4, write: 'w-1', note: 'Tickets\nMa\nTent' }]],
    ],
    'Tickets\nMap\nTent',
  ],
  [
    'a device with an earlier build takes in words without noting where it has gone on',
    [
      ['Tickets', [{ rev: 1, note: 'Tickets' }]],
      ['Tickets\nTent', [{ rev: 1, note: 'Tickets' }], 3],
      ['Tickets\nTent\nMap', [{ rev: 4, note: 'Tickets\nTent\nMap' }]],
    ],
    'Tickets\nTent\nMap',
  ],
  [
    'a device with an older version brings back a task that was deleted, after a member has written more',
    [
      ['Map\nTent', [{ rev: 4, write: 'w-1', note: 'Map\nTent' }]],
      ['Map\nTent', [{ rev: 4, write: 'w-1', note: 'Map\nTent' }]],
      ['Map\nTen', [{ rev: 2, write: 'w-1', note: 'Map\nTen' }]],
    ],
    'Map\nTent',
  ],
  [
    'two devices put the same new task on the share while one of them is writing there',
    [
      ['Map\nTen', []],
      ['Map\nTen', [{ rev: 1, note: 'Map\nTen' }]],
      ['Map\nTent', [{ rev: 1, note: 'Map\nTent' }]],
    ],
    'Map\nTent',
  ],
])('%s', (_, plans, text) => {
  const [before, one, other] = plans.map((plan) => planWith(...plan));
  // Narrows the types for the calls below, and a row with too few plans stops here with a clear
  // message.
  if (!before || !one || !other) throw new Error('Three plans are needed.');
  for (const sides of [[one, other] as const, [other, one] as const]) {
    expect(mergeFromBase(before, ...sides).tasks[0]?.note).toBe(text);
  }
});

test('a task that two devices have taken in, or restored, by themselves is there as it was last', () => {
  // The clocks contradict the revisions on purpose: the side that saw revision 1 has the later
  // `updatedAt`, by one second. The side with revision 2 must still win, with its day as well as
  // its note.
  const [early, late] = [
    makeTask('Trip', {
      note: 'Tickets\nPack the te',
      sharedSeen: { s: 1 },
      updatedAt: '2026-03-03T08:00:02.000Z',
    }),
    makeTask('Trip', {
      ...{ note: 'Tickets\nPack the tent', scheduledFor: '2026-04-01' },
      ...{ sharedSeen: { s: 2 }, updatedAt: '2026-03-03T08:00:01.000Z' },
    }),
  ].map((task) => makePlan({ tasks: [task] }));
  if (!early || !late) throw new Error('Two plans are needed.');
  for (const sides of [[early, late] as const, [late, early] as const]) {
    // The base has no tasks, so both sides count as having added theirs. Only the two fields named
    // here are compared.
    expect(mergeFromBase(makePlan({}), ...sides).tasks[0]).toMatchObject({
      note: 'Tickets\nPack the tent',
      scheduledFor: '2026-04-01',
    });
  }
});

test('a line typed on while its task was deleted and restored is there once', () => {
  // With an empty base, this text is the one point that both sides share: from "Pack th" one went
  // on to "Pack the " and the other to "Pack the blue te".
  const sent = { rev: 2, write: 'w-1', note: 'Pack th' };
  // The revision seen is 1 here, that of the first text, though revision 2 is in the list.
  const restored = planWith('Pack the ', [{ rev: 1, note: '' }, sent]);
  const typedOn = planWith('Pack the blue te', [sent, { rev: 3, write: 'w-2', note: 'Pack the blue te' }]);
  for (const sides of [[restored, typedOn] as const, [typedOn, restored] as const]) {
    expect(mergeFromBase(makePlan({}), ...sides).tasks[0]?.note).toBe('Pack the blue te');
  }
});
