import fc from 'fast-check';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { surroundings } from '#foundation/signals.ts';
import { effect } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { said } from '#kit/assistant.ts';
import { setClock } from '#kit/clock.ts';
import { standInForGoogle, workCalendar } from '#kit/google-calendar.ts';
import { nastyProposals } from '#kit/nasty-proposals.ts';
import { makeEvent, makePillar, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderOfferCards } from './offer-cards.ts';
import { readProposals } from './read-proposals.ts';

beforeEach(() => setClock('2026-03-04T10:00:00Z'));

/** Shows the proposals of an answer as cards, as in the conversation. */
function show(store: PlanStore, raw: readonly unknown[], answer = said('out', JSON.stringify(raw))): void {
  const place = document.createElement('main');
  document.body.replaceChildren(place);
  effect(place, () => place.replaceChildren(renderOfferCards(store, readProposals(store, raw), answer)));
}

const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const results = () => texts('.coach-offer-result');
const task = (title: string, more: object = {}) => ({ type: 'task', title, ...more });

test('one press adds a proposal, and its toast can undo that', () => {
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

test("many proposals are shown as rows, and dismissed ones disappear and aren't counted", async () => {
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
  drawNow();
  expect(texts('.coach-offer-title')).toEqual([]);
  show(store, answer);
  expect(texts('.coach-offer-title')).toEqual(['Seven']);
});

test('the card of a deletion stays until the answer is shown again', async () => {
  const store = makeStore({ tasks: [makeTask('Pack')], settings: { coach: { general: 'delete' } } });
  const answer = [task('One'), { type: 'delete', kind: 'task', id: 't-pack' }, task('Two')];
  show(store, answer);
  press('Delete it');
  expect([results(), toastText()]).toEqual([['Deleted'], 'Deleted “Pack”']);
  await Promise.resolve();
  expect(store.trash).toMatchObject([{ title: 'Pack' }]);
  surroundings.note();
  drawNow();
  expect(results()).toEqual(['Deleted']);
  store.undo();
  drawNow();
  press('Add all (2)');
  expect([results(), toastText()]).toEqual([['Added', 'Added'], 'Added 2 suggestions']);
  expect(store.data.tasks.map(({ title }) => title).sort()).toEqual(['One', 'Pack', 'Two']);
  press('Delete it');
  expect(results()).toEqual(['Added', 'Deleted', 'Added']);
  show(store, answer);
  expect(results()).toEqual(['Added', 'Added']);
});

test('deletions are only pressed one by one', () => {
  const store = makeStore({
    tasks: [makeTask('Pack'), makeTask('Call')],
    settings: { coach: { general: 'delete' } },
  });
  const deletions = ['t-pack', 't-call'].map((id) => ({ type: 'delete', kind: 'task', id }));
  show(store, deletions);
  expect([buttonsNamed('Delete it').length, texts('.coach-offer-all')]).toEqual([2, []]);
});

test('several tasks with the same name each have their own card', () => {
  const store = makeStore();
  show(store, [
    task('Run', { scheduledFor: '2026-03-05' }),
    task('Run', { scheduledFor: '2026-03-07' }),
    task('Run', { scheduledFor: '2026-03-08' }),
    task('Run', { scheduledFor: '2026-03-09' }),
  ]);
  const cards = () =>
    [...document.querySelectorAll('.coach-offer')].map((card) =>
      [card.querySelector('.coach-offer-detail'), card.querySelector('.coach-offer-result')]
        .map((part) => part?.textContent ?? '')
        .join(' '),
    );
  press('No thanks', document.querySelectorAll('.coach-offer')[3]);
  press('Add it', document.querySelectorAll('.coach-offer')[1]);
  expect(cards()).toEqual([
    'Tomorrow · 30 min ',
    'Saturday Mar 7th · 30 min Added',
    'Sunday Mar 8th · 30 min ',
  ]);
  press('Add all (2)');
  const days = store.data.tasks.map(({ scheduledFor }) => scheduledFor).sort();
  expect(days).toEqual(['2026-03-05', '2026-03-07', '2026-03-08']);
  expect(results()).toEqual(['Added', 'Added', 'Added']);
  // The task still counts as added after it was moved.
  store.scheduleTask(store.data.tasks[0]?.id ?? '', '2026-04-01');
  show(store, [task('Run', { scheduledFor: '2026-03-05' })]);
  expect(results()).toEqual(['Added']);
});

test('a proposal can be made and accepted again later', () => {
  const store = makeStore();
  const offer = [task('Call Ann', { scheduledFor: '2026-03-04' }), { type: 'note', title: 'Meeting' }];
  const first = said('out', 'First');
  show(store, offer, first);
  press('Add all (2)');
  store.toggleTaskDone(store.data.tasks[0]?.id ?? '');
  setClock('2026-03-11T10:00:00Z');
  show(store, offer, first);
  expect(results()).toEqual(['Added', 'Added']);
  show(store, offer, said('out', 'Second'));
  press('No thanks');
  expect(texts('.coach-offer-title')).toEqual(['Call Ann']);
  // This is a different answer, although its text is the same.
  show(store, offer, said('out', 'Third'));
  press('Add all (2)');
  expect([store.data.tasks.length, results()]).toEqual([2, ['Added', 'Added']]);
});

test("if a goal can't be added yet, the person is told why and the proposal stays", () => {
  show(makeStore({ pillars: [] }), [{ type: 'goal', title: 'Swim' }]);
  press('Add it');
  expect(toastText()).toMatch(/Add a pillar first/);
  expect(button('Add it')).toBeTruthy();
});

test('an event is offered again if its calendar refuses it', async () => {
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
  expect(button('Add it')).toBeTruthy();
});

test('one press adds items to the plan and to Google Calendar, and Undo removes them from both', async () => {
  const google = standInForGoogle();
  const calendar = { connectedAs: null, sources: [workCalendar], lastSyncedAt: null, lastError: null };
  const store = makeStore({ calendar });
  const answer = [
    task('Bake'),
    { type: 'event', title: 'Tea', date: '2026-03-05', start: '16:00', calendarId: 'work' },
  ];
  show(store, answer);
  press('Add all (2)');
  press('Undo');
  expect([results(), store.data.tasks]).toEqual([[], []]);
  await vi.waitFor(() => expect(google.told.map(({ what }) => what)).toEqual(['saved', 'deleted']));

  // This Undo comes after the event has appeared in the plan. It must remove nothing else.
  store.addTask('Own');
  press('Add it', document.querySelectorAll('.coach-offer')[1]);
  await vi.waitFor(() => expect(google.events.size).toBe(1));
  const [id = ''] = google.events.keys();
  const tea = makeEvent('Tea', '2026-03-05', { id, sourceId: 'work', start: '16:00' });
  store.replaceEventWindow('2026-03-01', '2026-03-31', [tea], ['work']);
  google.refuse('Away');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  press('Undo');
  await vi.waitFor(() => expect(toastText()).toMatch(/“Tea” is still in your calendar/));
  expect(store.data.events).toMatchObject([{ title: 'Tea' }]);
  expect(store.data.tasks).toMatchObject([{ title: 'Own' }]);
});

test('whatever an answer contains is shown as plain text, and its buttons work', () => {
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
