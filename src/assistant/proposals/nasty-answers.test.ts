import fc from 'fast-check';
import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { nastyProposals } from '#kit/nasty-proposals.ts';
import { makeEvent, makeGoal, makeHabit, makeList, makeNote, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { describeProposal } from '#plan/assistant/describe-proposal.ts';
import { splitProposals } from '#plan/assistant/proposal-block.ts';
import { applyProposal } from './apply-proposal.ts';
import { proposalDone } from './made-already.ts';
import { readProposals } from './read-proposals.ts';

beforeEach(() => setClock('2026-03-04T10:00:00Z'));

const records = () => ({
  pillars: [makePillar('Home')],
  goals: [makeGoal('Move', { pillarId: 'p-home' })],
  lists: [makeList('Inbox', { isInbox: true, isDefault: true }), makeList('Errands')],
  tasks: [makeTask('Pack')],
  habits: [makeHabit('Read')],
  notes: [makeNote('Plans')],
  events: [makeEvent('Dentist', '2026-03-05')],
  settings: { coach: { general: 'delete' } },
});
const ids = ['p-home', 'g-move', 'l-errands', 't-pack', 'hb-read', 'n-plans', 'ev-dentist', 'orvane-local'];

test('reading any answer changes nothing, and its proposals can be added and undone', () => {
  fc.assert(
    fc.property(nastyProposals(ids), (propose) => {
      const store = makeStore(records());
      const before = JSON.stringify(store.data);
      const { raw } = splitProposals(`<<<ORVANE${JSON.stringify({ propose })}ORVANE>>>`);
      const group = readProposals(store, raw);
      for (const item of group) describeProposal(store.data, item, group);
      expect(JSON.stringify(store.data)).toBe(before);

      store.batch('Added', () => {
        for (const item of group) if (!proposalDone(store, item)) applyProposal(store, item, group);
      });
      expect(group.filter((item) => !proposalDone(store, item))).toEqual([]);
      const { tasks, habits, goals, notes, events } = JSON.parse(before);
      store.undo();
      expect(store.data).toMatchObject({ tasks, habits, goals, notes, events });
    }),
    { numRuns: 400 },
  );
});
