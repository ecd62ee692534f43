/*
 * Moves events in the calendar by mouse and keyboard, and compares the week on the page with what
 * the account at Google holds. The steps run in one page and depend on each other, as each begins
 * where the last one left the events. In between, requests are held, cut off or refused, to see
 * whether a change is sent later or taken back.
 */
import { expect, inject, test } from 'vitest';
import { addDays, longDateLabel, todayKey, weekStart } from '#foundation/dates.ts';
import { signedIn } from './kit/account.ts';
import { googleAccount } from './kit/account-at-google.ts';
import { column, dragToTime, placeOf, shownOn } from './kit/grid.ts';
import { makePlan } from './kit/plans.ts';
import { pressOn, visit } from './kit/visit.ts';

/**
 * The days are counted from the Monday of the current week, so the events are in the week on show
 * whenever the test runs.
 */
const monday = weekStart(todayKey());
const tuesday = addDays(monday, 1);
const wednesday = addDays(monday, 2);
const thursday = addDays(monday, 3);
const friday = addDays(monday, 4);

/**
 * Swedish dates are written as year-month-day with a 24-hour clock, so the result can be compared
 * with a day key followed by a time.
 */
const zurich = new Intl.DateTimeFormat('sv', {
  dateStyle: 'short',
  timeStyle: 'short',
  timeZone: 'Europe/Zurich',
});

test('changes to events reach Google, and a change that Google refuses is reverted', async () => {
  const ann = googleAccount({ url: new URL(inject('address')).origin }, 'ann.calendar@example.com');
  await ann.clear();
  const at = (day: string, clock: string) => ({ dateTime: `${day}T${clock}:00`, timeZone: 'Europe/Zurich' });
  // Five hours across midnight, so the party appears in two columns: from 8 PM on Tuesday, and
  // until 1 AM on Wednesday.
  const party = await ann.addEvent({
    summary: 'Party',
    start: at(tuesday, '20:00'),
    end: at(wednesday, '01:00'),
  });
  await ann.addEvent({
    summary: 'Stand-up',
    start: at(monday, '09:00'),
    end: at(monday, '10:00'),
    recurrence: ['RRULE:FREQ=DAILY;COUNT=5'],
  });
  const { link: googleLink } = await ann.allowOrvane();
  const plan = makePlan({ settings: { betaNoticeSeen: true, calendarInviteSeen: true, googleLink } });
  const page = await visit('/#calendar', {
    stored: { ...(await signedIn('google-calendar@orvane.test')), 'orvane.data.v1': JSON.stringify(plan) },
    timezoneId: 'Europe/Zurich',
    reducedMotion: 'reduce',
    viewport: { width: 1440, height: 1200 },
  });
  const week = () =>
    Promise.all(
      [monday, tuesday, wednesday, thursday, friday].map((day) => shownOn(page, longDateLabel(day))),
    );
  const morning = 'Stand-up9 AM–10 AM';
  const rest = ['Partyuntil 1 AM', morning];
  await expect.poll(week).toEqual([[morning], [morning, 'Party8 PM–1 AM'], rest, [morning], [morning]]);

  // An event is held at one hour and dropped at another, and moves by the difference. Held at 20.5
  // and dropped at 18.5, the party that began at 20:00 begins at 18:00, and still lasts five
  // hours.
  const carry = async (from: string, hour: number, to: string, toHour: number) => {
    await page.mouse.move(...(await placeOf(page, longDateLabel(from), hour)));
    await dragToTime(page, longDateLabel(to), toHour);
  };
  await carry(tuesday, 20.5, thursday, 18.5);
  await expect.poll(week).toEqual([[morning], [morning], [morning], [morning, 'Party6 PM–11 PM'], [morning]]);
  const timesThere = async () => {
    const { start, end } = await ann.event(party.id);
    return [start, end].map((time) => zurich.format(new Date(time?.dateTime ?? '')));
  };
  await expect.poll(timesThere).toEqual([`${thursday} 18:00`, `${thursday} 23:00`]);

  // The page is reloaded before a move was sent.
  const events = /googleCalendar.*events/;
  let isHeld = true;
  // A held request is neither answered nor passed on, so Google doesn't hear of the move while the
  // page waits.
  await page.route(events, (route) =>
    isHeld && route.request().method() === 'PATCH' ? undefined : route.fallback(),
  );
  // The wait is set up before the drag, so that a quick request isn't missed. Once it has been
  // seen, the page has tried to send the move, and the reload interrupts it.
  const isSent = page.waitForRequest((request) => request.method() === 'PATCH' && events.test(request.url()));
  await carry(thursday, 18.5, tuesday, 12.5);
  await isSent;
  isHeld = false;
  await page.reload();
  // The held request went with the old page, so the move can only arrive if the page sends it
  // again after the reload.
  await expect.poll(timesThere).toEqual([`${tuesday} 12:00`, `${tuesday} 17:00`]);
  const lunch = 'Party12 PM–5 PM';
  await expect.poll(week).toEqual([[morning], [morning, lunch], [morning], [morning], [morning]]);
  await carry(tuesday, 12.5, thursday, 18.5);
  await expect.poll(timesThere).toEqual([`${thursday} 18:00`, `${thursday} 23:00`]);

  // Without a network, the page says so, and the event goes back.
  const evening = [[morning], [morning], [morning], [morning, 'Party6 PM–11 PM'], [morning]];
  await page.context().setOffline(true);
  await carry(thursday, 18.5, friday, 18.5);
  await pressOn(page, 'Dismiss');
  await expect.poll(week).toEqual(evening);
  await page.context().setOffline(false);

  await carry(wednesday, 9.5, wednesday, 14.5);
  // The series is split at Wednesday: Monday and Tuesday stay at 9 AM, and the three later days
  // move to 2 PM.
  await page.getByLabel('This and following events').check();
  await pressOn(page, 'OK');
  const afternoon = 'Stand-up2 PM–3 PM';
  await expect
    .poll(week)
    .toEqual([[morning], [morning], [afternoon], [afternoon, 'Party6 PM–11 PM'], [afternoon]]);

  // The events get other ids at Google, and the focus stays where the next key is meant to go.
  await column(page, longDateLabel(thursday)).getByRole('button', { name: 'Stand-up' }).focus();
  // The first key moves the event by half an hour. The next two answer the question about the
  // series without waiting, so they only work if the focus is in the right place. Thursday and
  // Friday move, and Wednesday stays.
  await page.keyboard.press('Alt+ArrowDown');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  const later = 'Stand-up2:30 PM–3:30 PM';
  const moved = [[morning], [morning], [afternoon], [later, 'Party6 PM–11 PM'], [later]];
  await expect.poll(week).toEqual(moved);
  const focused = () =>
    page.evaluate(() => {
      // The focused event is recognized by the day of its column and its text, since its id may
      // have changed.
      const { activeElement } = document;
      return [activeElement?.closest<HTMLElement>('[data-date]')?.dataset.date, activeElement?.textContent];
    });
  await expect.poll(focused).toEqual([thursday, later]);

  const quota = { error: { code: 403, message: 'Quota exceeded.', errors: [{ reason: 'quotaExceeded' }] } };
  // The route added last is asked first. Reading still falls through to the earlier one, while all
  // changes are refused, so the event has to return to Thursday.
  await page.route(events, (route) =>
    route.request().method() === 'GET' ? route.fallback() : route.fulfill({ status: 403, json: quota }),
  );
  await carry(thursday, 18.5, friday, 18.5);
  await page.getByText('Try again in a few minutes').waitFor();
  await expect.poll(week).toEqual(moved);
});
