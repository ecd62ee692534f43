import fc from 'fast-check';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { standInForGoogle, workCalendar } from '#kit/google-calendar.ts';
import { nastyProposals } from '#kit/nasty-proposals.ts';
import { makePillar, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderOfferCards } from './offer-cards.ts';
import { readProposals } from './read-proposals.ts';

beforeEach(() => setClock('2026-03-04T10:00:00Z'));

/** Shows the cards of an answer, as the conversation draws them. */
function show(store: PlanStore, raw: readonly unknown[]): void {
  document.body.replaceChildren(renderOfferCards(store, readProposals(store, raw)));
}

const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const results = () => texts('.coach-offer-result');
const task = (title: string, more: object = {}) => ({ type: 'task', title, ...more });

test('a card adds what it offers with one press, and its toast takes that back', () => {
  const store = makeStore({ pillars: [makePillar('Home')] });
  show(store, [
    { type: 'goal', title: 'Swim', ref: 'swim', stage: 'active' },
    task('Buy goggles', { goalId: '@swim' }),
    task('Find a pool', { goalId: '@swim' }),
  ]);
  expect(texts('.coach-offer-kind')).toEqual(['Goal', 'Task', 'Task']);
  press('Add it', document.querySelectorAll('.coach-offer')[1]);
  expect([results(), toastText()]).toEqual([['Added', 'Added'], 'Added “Buy goggles”']);
  expect(store.data.tasks).toMatchObject([{ title: 'Buy goggles', goalId: store.data.goals[0]?.id }]);
  expect(buttonsNamed('Add all (1)')).toEqual([]);
  press('Undo');
  expect([results(), store.data.tasks, store.data.goals]).toEqual([[], [], []]);

  press('Add all (3)');
  expect([results(), store.data.tasks.length, toastText()]).toEqual([
    ['Added', 'Added', 'Added'],
    2,
    'Added 3 suggestions',
  ]);
  expect(store.undo()).toBe('Added what Assistant suggested');
  expect([store.data.tasks, store.data.goals]).toEqual([[], []]);
});

test('many cards are rows; those left out go, by keyboard too, and do not count', async () => {
  const store = makeStore();
  show(
    store,
    ['One', 'Two', 'Three', 'Four', 'Five', 'Six'].map((title) => task(title)),
  );
  const focused = () => document.activeElement?.closest('.coach-offer')?.ariaLabel;
  buttonsNamed('Leave this one out')[1]?.focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(focused()).toBe('Task: Three'));
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(focused()).toBe('Task: Four'));
  expect(texts('.coach-offer-title')).toEqual(['One', 'Four', 'Five', 'Six']);
  press('Add all (4)');
  expect(store.data.tasks.map(({ title }) => title).sort()).toEqual(['Five', 'Four', 'One', 'Six']);

  const answer = [task('Seven')];
  show(store, answer);
  press('No thanks');
  expect(document.querySelector('.coach-offers')?.checkVisibility()).toBe(false);
  store.addNote();
  show(store, answer);
  expect(texts('.coach-offer-title')).toEqual([]);
  document.body.replaceChildren();
  show(store, answer);
  expect(texts('.coach-offer-title')).toEqual(['Seven']);
});

test('a deletion is said yes to by itself, and its card stays until the answer is shown again', async () => {
  const store = makeStore({ tasks: [makeTask('Pack')], settings: { coach: { general: 'delete' } } });
  const answer = [task('One'), { type: 'delete', kind: 'task', id: 't-pack' }, task('Two')];
  show(store, answer);
  press('Add all (2)');
  expect(store.data.tasks.map(({ title }) => title)).toContain('Pack');
  press('Delete it');
  expect([results(), toastText()]).toEqual([['Added', 'Deleted', 'Added'], 'Deleted “Pack”']);
  await Promise.resolve();
  expect(store.trash).toMatchObject([{ title: 'Pack' }]);
  show(store, answer);
  expect(results()).toEqual(['Added', 'Deleted', 'Added']);
  store.undo();
  show(store, answer);
  press('Delete it');
  document.body.replaceChildren();
  show(store, answer);
  expect(results()).toEqual(['Added', 'Added']);
});

test('a goal that can not be added yet says why, and stays on offer', () => {
  show(makeStore({ pillars: [] }), [{ type: 'goal', title: 'Swim' }]);
  press('Add it');
  expect(toastText()).toMatch(/Add a pillar first/);
  expect(button('Add it')).toBeTruthy();
});

test('an event that its calendar refuses is offered again', async () => {
  const google = standInForGoogle();
  const calendar = { connectedAs: null, sources: [workCalendar], lastSyncedAt: null, lastError: null };
  const store = makeStore({ calendar });
  const offer = [{ type: 'event', title: 'Tea', date: '2026-03-05', start: '16:00', calendarId: 'work' }];
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  google.refuse('Away');
  show(store, offer);
  press('Add it');
  expect(results()).toEqual(['Added']);
  await vi.waitFor(() => expect(toastText()).toBe('Couldn’t save that. Please try again.'));
  expect(log).toHaveBeenCalledWith('Assistant event not added', expect.any(Error));
  show(store, offer);
  expect(button('Add it')).toBeTruthy();
});

test('what an answer says is shown as text, whatever it is, and can be pressed', () => {
  fc.assert(
    fc.property(nastyProposals(['p-home', 't-pack']), (answer) => {
      const store = makeStore({
        pillars: [makePillar('Home')],
        tasks: [makeTask('Pack')],
        settings: { coach: { general: 'delete' } },
      });
      show(store, answer);
      const parts = [...document.querySelectorAll('.coach-offers *:not(svg, svg *)')];
      const kinds = new Set(parts.map(({ localName }) => localName));
      expect([...kinds].filter((kind) => !['div', 'span', 'button'].includes(kind))).toEqual([]);
      for (const _ of buttonsNamed('Add it')) buttonsNamed('Add it')[0]?.click();
      expect(buttonsNamed('Add it')).toEqual([]);
    }),
    { numRuns: 100 },
  );
});
