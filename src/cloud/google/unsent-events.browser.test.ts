import { expect, test, vi } from 'vitest';
import { makeEvent } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { noteUnsentEvent, sendLeftEvents, setUnsentEventSending, type UnsentEvent } from './unsent-events.ts';

test('a move that a closed page has left isn’t sent if the event was moved again since', async () => {
  const call = makeEvent('Call', '2026-03-10', { start: '10:00', end: '11:00' });
  const lunch = makeEvent('Lunch', '2026-03-10', { start: '12:00', end: '13:00' });
  const noon = { date: '2026-03-13', start: '12:00', end: '13:00' };
  const leave = (id: string, change: Partial<UnsentEvent>) => {
    const left = { id, event: call, firstDay: call.date, scope: 'this', answers: [], ...change };
    localStorage.setItem(`orvane.events.unsent.${id}`, JSON.stringify(left));
  };
  leave('1-moved', { time: noon });
  leave('2-renamed', { changes: { title: 'Talk' } });
  leave('3-another', { event: lunch, time: noon });

  const { date, start = null, end = null } = call;
  noteUnsentEvent({ event: { ...call, ...noon }, firstDay: date, scope: 'this', time: { date, start, end } });
  const send = vi.fn();
  setUnsentEventSending(send);
  await sendLeftEvents(makeStore());
  expect(send.mock.calls.map(([, { id }]) => id)).toEqual(['2-renamed', '3-another']);
});
