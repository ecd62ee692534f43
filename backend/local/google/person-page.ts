/*
 * Builds the HTML page for one account from its stored content. The route either asks for an
 * address, or opens the account, reads its content and hands it to describe, which draws an
 * article for each calendar and each task list. Each change is a form whose data attributes name
 * the account, method and path. The script from person-page.js, put at the end of the page, sends
 * the form and reloads on success, so the server draws the page anew.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from '../database.ts';
import type { Routes } from '../exchange.ts';
import { escapeText, page } from '../page.ts';
import { openAccount, readContent } from './accounts.ts';
import type { GoogleContent, KeptCalendar, KeptEvent, KeptTask, KeptTaskList } from './content.ts';
import { momentOfTime, showTime } from './event-times.ts';
import { isSeries, occurrencesOf } from './series.ts';

const script = readFileSync(join(import.meta.dirname, 'person-page.js'), 'utf8');
const day = 86_400_000;

/** The page on which an account can be looked at and changed by hand, as in Google's own pages. */
export const personPage = '/stand-in/google';

export function personPageRoutes(database: Database): Routes {
  return {
    [`GET ${personPage}`]: ({ query }) =>
      database.asHost(async (sql) => {
        const address = (query.get('account') ?? '').trim().toLowerCase();
        if (!address.includes('@')) return page('An account at Google', chooseAccount);
        await openAccount(sql, address);
        return page(`${address} at Google`, describe(await readContent(sql, address)));
      }),
  };
}

/**
 * No script catches this form, so the browser submits it itself: a GET to the same path with the
 * address in the account parameter.
 */
const chooseAccount = `<form>
  <input type="email" name="account" aria-label="Google account" placeholder="Email" required autofocus>
  <button>Look</button>
</form>`;

function describe({ address, calendars, lists }: GoogleContent): string {
  // The address and path are escaped for their attributes, but inside goes in as it is, because it
  // holds markup.
  const form = (method: string, path: string, inside: string) =>
    `<form style="display: inline" data-account="${escapeText(address)}" data-method="${method}" data-path="${escapeText(path)}">${inside}</form>`;
  const article = (title: string, lines: string[], add: string) =>
    `<article><h2>${escapeText(title)}</h2>${[...lines, add].map((line) => `<p>${line}</p>`).join('\n')}</article>`;

  const describeCalendar = (calendar: KeptCalendar) => {
    const path = `calendar/calendars/${encodeURIComponent(calendar.id)}/events`;
    // A calendar that can only be read gets neither Delete buttons nor a form for new events.
    const isOpen = calendar.accessRole !== 'reader';
    const lines = comingEvents(calendar).map((event) => {
      const when = timesOf(event, calendar.timeZone);
      const text = `${escapeText(event.summary ?? '(no title)')} <span class="quiet">${when}</span>`;
      return `${text} ${isOpen ? form('DELETE', `${path}/${event.id}`, '<button>Delete</button>') : ''}`;
    });
    const add = `<input name="summary" aria-label="New event" placeholder="New event" required>
<input type="datetime-local" name="start" aria-label="When" required> <button>Add</button>`;
    return article(calendar.summary, lines, isOpen ? form('POST', path, add) : '');
  };

  const describeList = ({ id, title, tasks }: KeptTaskList) => {
    const path = `tasks/lists/${id}/tasks`;
    const lines = tasks
      .filter(({ deleted }) => !deleted)
      .map((task) => {
        const at = `${path}/${task.id}`;
        const text = `${escapeText(task.title)} <span class="quiet">${task.due?.slice(0, 10) ?? ''}</span>`;
        return `${form('PATCH', at, tickOf(task))} ${text} ${form('DELETE', at, '<button>Delete</button>')}`;
      });
    const add =
      '<input name="title" aria-label="New task" placeholder="New task" required> <button>Add</button>';
    return article(title, lines, form('POST', path, add));
  };
  const parts = [...calendars.map(describeCalendar), ...lists.map(describeList)];
  return `${parts.join('\n')}<script>${script}</script>`;
}

/**
 * The hidden field holds the status to change to, not the present one: a completed task sends
 * needsAction.
 */
function tickOf({ status }: KeptTask): string {
  const [other, label] = status === 'completed' ? ['needsAction', 'Open again'] : ['completed', 'Done'];
  return `<input type="hidden" name="status" value="${other}"><button>${label}</button>`;
}

/** The events of a calendar from a week ago to four weeks ahead. */
function comingEvents(calendar: KeptCalendar): KeptEvent[] {
  const now = Date.now();
  const startOf = ({ start = {} }: KeptEvent) => momentOfTime(start, calendar.timeZone);
  // A series is first spread into its events, so that each is filtered and sorted by its own time.
  // Those already end at 28 days; the later filter sets the same limit for single events.
  return Object.values(calendar.events)
    .flatMap((event) => (isSeries(event) ? occurrencesOf(calendar, event, now + 28 * day) : [event]))
    .filter((event) => event.status !== 'cancelled' && startOf(event) > now - 7 * day)
    .filter((event) => startOf(event) < now + 28 * day)
    .sort((one, other) => startOf(one) - startOf(other));
}

/**
 * A time of 2026-03-04T19:00:00 shows as 2026-03-04 19:00, while an all-day event shows its dates
 * as stored.
 */
function timesOf({ start = {}, end = {} }: KeptEvent, zone: string): string {
  const [from, until] = [start, end].map(
    (time) => time.date ?? showTime(time, zone).dateTime?.slice(0, 16).replace('T', ' '),
  );
  return `${from} – ${until}`;
}
