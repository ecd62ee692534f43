import { expect, test, vi } from 'vitest';
import { makeEvent } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import {
  leaveUnsentEvent,
  noteUnsentEvent,
  sendLeftEvents,
  settleUnsentEvent,
  setUnsentEventSending,
  type UnsentEvent,
} from './unsent-events.ts';

test('changes of an event reach its calendar in their order, also those that are made while earlier ones wait', async () => {
  const call = makeEvent('Call', '2026-03-10', { start: '10:00', end: '11:00' });
  const lunch = makeEvent('Lunch', '2026-03-10', { start: '12:00', end: '13:00' });
  const noon = { date: '2026-03-13', start: '12:00', end: '13:00' };
  const leave = (id: string, event: UnsentEvent['event']) => {
    const left = { id, event, firstDay: event.date, scope: 'this', answers: [], time: noon };
    localStorage.setItem(`orvane.events.unsent.${id}`, JSON.stringify(left));
  };
  leave('1-call', call);
  leave('1-lunch', lunch);

  const note = (event: UnsentEvent['event']) =>
    noteUnsentEvent({ event, firstDay: event.date, scope: 'this', time: { ...noon, date: '2026-03-14' } });
  const again = note({ ...call, ...noon });
  expect(leaveUnsentEvent(again)).toBe(true);
  expect(leaveUnsentEvent(note(makeEvent('Walk', '2026-03-10')))).toBe(false);

  const send = vi.fn(async (_store: unknown, _unsent: UnsentEvent) => {});
  setUnsentEventSending(send);
  const sent = () => send.mock.calls.map(([, { id }]) => id);
  await sendLeftEvents(makeStore());
  expect(sent()).toEqual(['1-call', '1-lunch']);
  send.mockImplementation(async (_, unsent) => settleUnsentEvent(unsent, true));
  // The browser takes a moment to release the lock under which the change was made.
  await vi.waitFor(async () => {
    await sendLeftEvents(makeStore());
    expect(sent().slice(2)).toEqual(['1-call', '1-lunch', again.id]);
  });
});
