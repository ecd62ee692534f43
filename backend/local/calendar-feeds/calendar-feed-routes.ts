import { join } from 'node:path';
import { isValidTimeZone } from '#foundation/dates.ts';
import { Allowance } from '../allowance.ts';
import { Apart, TookTooLongError } from '../apart.ts';
import type { Database } from '../database.ts';
import { type Answer, type Call, json, Refusal, type Routes } from '../exchange.ts';
import { guardedFetch } from '../outside/guarded-fetch.ts';
import { sampleCalendar } from './sample-calendar.ts';

const limits = { limitBytes: 10 * 1024 * 1024, timeoutMs: 20_000 };
const noCalendar = 'There is no calendar at that address.';
const longestWorkMs = 5_000;
/**
 * How many milliseconds a minute may be spent on reading calendars for one sender. This is less than all threads could
 * take, so that one remains for others.
 */
const readingMsAMinute = 15_000;

const published = new Apart<typeof import('./published-calendar.ts')>(
  join(import.meta.dirname, 'published-calendar.ts'),
  longestWorkMs,
);
const own = new Apart<typeof import('./task-calendar.ts')>(
  join(import.meta.dirname, 'task-calendar.ts'),
  longestWorkMs,
);

/** Reads calendars from elsewhere for the application, and shows tasks to calendars elsewhere. */
export function calendarFeedRoutes(database: Database): Routes {
  const readingTime = new Allowance(readingMsAMinute, 60_000);
  /** The last answer that somebody's links wait for, by the owner of the plan. */
  const lastAnswers = new Map<string, Promise<Answer>>();
  return {
    'GET /api/ics': (call) => readFeed(call, readingTime),
    'GET /api/cal/:/:': async (_call, _project, file) => {
      const [feed] = await database.asServer((sql) =>
        sql<Feed>(
          `select user_id as owner, scope from public.calendar_feeds
           where digest = sha256(convert_to($1, 'UTF8'))`,
          [file.replace(/\.ics$/, '')],
        ),
      );
      if (!feed) return { status: 404 };
      // A large plan takes long, and calendar programs ask for all links of a person at once. Other people's links must
      // not have to wait for that.
      const before = lastAnswers.get(feed.owner);
      const answer = Promise.resolve(before)
        .catch(() => {})
        .then(() => ownCalendar(database, feed));
      lastAnswers.set(feed.owner, answer);
      try {
        return await answer;
      } finally {
        if (lastAnswers.get(feed.owner) === answer) lastAnswers.delete(feed.owner);
      }
    },
    'GET /outside/calendars/choir.ics': () => calendarAnswer(sampleCalendar()),
  };
}

/** A private link to tasks of a plan. */
interface Feed {
  owner: string;
  scope: string;
}

async function ownCalendar(database: Database, { owner, scope }: Feed): Promise<Answer> {
  const [plan] = await database.asServer((sql) =>
    sql<{ doc: string }>('select doc::text from public.orvane_store where user_id = $1', [owner]),
  );
  if (!plan) return { status: 404 };
  try {
    return calendarAnswer(await own.run('taskCalendar', plan.doc, scope));
  } catch (failure) {
    // With a part of the tasks, calendar programs would delete the others.
    if (failure instanceof TookTooLongError) throw new Refusal(503, { error: 'These are too many tasks.' });
    throw failure;
  }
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
  // All that it may take counts until it is done, so that many requests at once don't get more.
  readingTime.use(sender, longestWorkMs);
  const begun = performance.now();
  try {
    return json({ events: await published.run('readPublishedCalendar', text, { from, to, zone }) });
  } catch (failure) {
    if (failure instanceof Refusal) throw failure;
    throw new Refusal(502, { error: 'That calendar could not be read.' });
  } finally {
    readingTime.use(sender, performance.now() - begun - longestWorkMs);
  }
}
