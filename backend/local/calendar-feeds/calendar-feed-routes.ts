import { isValidTimeZone } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { Allowance } from '../allowance.ts';
import type { Database } from '../database.ts';
import { type Answer, type Call, json, Refusal, type Routes } from '../exchange.ts';
import { guardedFetch } from '../outside/guarded-fetch.ts';
import { readPublishedCalendar } from './published-calendar.ts';
import { sampleCalendar } from './sample-calendar.ts';
import { taskCalendar } from './task-calendar.ts';

const limits = { limitBytes: 10 * 1024 * 1024, timeoutMs: 20_000 };
const noCalendar = 'There is no calendar at that address.';
/**
 * How many milliseconds a minute may be spent on reading calendars for one sender. The rules of a calendar determine
 * how long that takes, and everybody else has to wait meanwhile.
 */
const readingMsAMinute = 20_000;

/** Reads calendars from elsewhere for the application, and shows tasks to calendars elsewhere. */
export function calendarFeedRoutes(database: Database): Routes {
  const readingTime = new Allowance(readingMsAMinute, 60_000);
  return {
    'GET /api/ics': (call) => readFeed(call, readingTime),
    'GET /api/cal/:/:': async (_call, _project, file) => {
      const [found] = await database.asServer((sql) =>
        sql<{ scope: string; doc: PlanDocument }>(
          `select scope, doc from public.calendar_feeds join public.orvane_store using (user_id)
          where digest = sha256(convert_to($1, 'UTF8'))`,
          [file.replace(/\.ics$/, '')],
        ),
      );
      return found ? calendarAnswer(taskCalendar(found.doc, found.scope)) : { status: 404 };
    },
    'GET /outside/calendars/choir.ics': () => calendarAnswer(sampleCalendar()),
  };
}

function calendarAnswer(body: string): Answer {
  return { status: 200, body, headers: { 'content-type': 'text/calendar; charset=utf-8' } };
}

async function readFeed({ query, headers, sender }: Call, readingTime: Allowance): Promise<Answer> {
  const asked = (name: string) => query.get(name) ?? '';
  const [from, to, zone] = [asked('from'), asked('to'), asked('zone') || 'UTC'];
  if (![from, to].every((day) => /^\d{4}-\d\d-\d\d$/.test(day)) || !isValidTimeZone(zone)) {
    throw new Refusal(400, { error: 'Say from which day to which, and in what zone.' });
  }
  const address = asked('url').replace(/^webcals?:/i, 'https:');
  const { status, text } = await guardedFetch(address, { ...limits, ownHost: headers.host });
  if (status === 401 || status === 403) throw new Refusal(502, { error: 'That calendar is not public.' });
  if (status !== 200 || !text.includes('BEGIN:VCALENDAR')) throw new Refusal(502, { error: noCalendar });
  if (readingTime.isSpent(sender)) {
    throw new Refusal(429, { error: 'Too many calendars at once. Try again in a minute.' });
  }
  const begun = performance.now();
  try {
    return json({ events: readPublishedCalendar(text, { from, to, zone }) });
  } catch (failure) {
    if (failure instanceof Refusal) throw failure;
    throw new Refusal(502, { error: 'That calendar could not be read.' });
  } finally {
    readingTime.use(sender, performance.now() - begun);
  }
}
