import { expect, test, vi } from 'vitest';
import { turnOnSourceSync } from '#calendar/sources/source-sync.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { makeStore } from '#kit/stores.ts';
import { keepUpCalendarLinks } from './reload-subscriptions.ts';

const anHour = 60 * 60_000;

test('subscribed calendars are loaded at the start, regularly while the page is visible, when the time zone changes, and when they are turned on', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  const start = { date: todayKey() };
  const events = [{ id: 'fair', summary: 'Fair', start, end: { date: addDays(start.date, 1) } }];
  const asked = vi.fn(async () => Response.json({ events }));
  vi.stubGlobal('fetch', asked);
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  try {
    const store = makeStore();
    const { id } = store.addIcsSource('Choir', 'https://choir.example/a.ics');
    keepUpCalendarLinks({ store, sync: undefined });
    await vi.waitFor(() => expect(store.data.events).toHaveLength(1));
    document.dispatchEvent(new Event('visibilitychange'));
    expect(asked).toHaveBeenCalledTimes(1);
    vi.advanceTimersByTime(anHour / 2);
    await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(2));
    hidden.mockReturnValue(true);
    vi.advanceTimersByTime(anHour);
    expect(asked).toHaveBeenCalledTimes(2);
    hidden.mockReturnValue(false);
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(3));

    store.updateSettings({ timeZone: 'Asia/Tokyo' });
    store.updateSettings({ timeZone: 'Asia/Tokyo' });
    await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(4));

    store.setSourceSync(id, false);
    expect(store.data.events).toEqual([]);
    turnOnSourceSync(store, id);
    await vi.waitFor(() => expect(store.data.events).toHaveLength(1));
  } finally {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  }
});
