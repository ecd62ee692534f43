import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { GoogleTask } from '#plan/calendar/google-tasks-fields.ts';
import type { Access } from '../../backend/local/google/access.ts';
import { personHeader } from '../../backend/local/google/accounts.ts';
import type { KeptCalendar, KeptEvent, KeptTask, KeptTaskList } from '../../backend/local/google/content.ts';
import { personPage } from '../../backend/local/google/person-page.ts';

/** A calendar or task list without its content. */
type CalendarEntry = Omit<KeptCalendar, 'events' | 'occurrences'>;
type ListEntry = Omit<KeptTaskList, 'tasks'>;

/** Somebody's account at Google, looked at and changed on Google's side. Orvane only finds out when it asks. */
export class GoogleAccount {
  readonly address: string;
  private readonly url: string;

  constructor(url: string, address: string) {
    this.url = `${url.replace(/\/$/, '')}${personPage}`;
    this.address = address;
  }

  /** Gives Orvane access without any windows. The link is what a plan stores as its `googleLink`. */
  allowOrvane(): Promise<Access & { link: string }> {
    return this.ask('POST', '/allow-orvane');
  }

  /** Makes every access token invalid; links still give new ones. */
  async expireAccess(): Promise<void> {
    await this.ask('POST', '/expire-access');
  }

  /** Takes back all access, including links. */
  async forgetOrvane(): Promise<void> {
    await this.ask('POST', '/forget-orvane');
  }

  /** Removes everything except one calendar and one task list, which are then empty. */
  async clear(): Promise<void> {
    await this.ask('POST', '/clear');
  }

  async calendars(): Promise<CalendarEntry[]> {
    return (await this.ask<{ items: CalendarEntry[] }>('GET', '/calendar/users/me/calendarList')).items;
  }

  /** Single events, and series followed by their changed and cancelled events. */
  async events(calendarId = 'primary'): Promise<KeptEvent[]> {
    const path = `${eventsOf(calendarId)}?maxResults=2500&showDeleted=true`;
    return (await this.ask<{ items: KeptEvent[] }>('GET', path)).items;
  }

  event(id: string, calendarId = 'primary'): Promise<KeptEvent> {
    return this.ask('GET', `${eventsOf(calendarId)}/${id}`);
  }

  addEvent(event: GoogleEvent, calendarId = 'primary'): Promise<KeptEvent> {
    return this.ask('POST', eventsOf(calendarId), event);
  }

  changeEvent(id: string, changes: GoogleEvent, calendarId = 'primary'): Promise<KeptEvent> {
    return this.ask('PATCH', `${eventsOf(calendarId)}/${id}`, changes);
  }

  async deleteEvent(id: string, calendarId = 'primary'): Promise<void> {
    await this.ask('DELETE', `${eventsOf(calendarId)}/${id}`);
  }

  moveEvent(id: string, calendarId: string, targetId: string): Promise<KeptEvent> {
    return this.ask('POST', `${eventsOf(calendarId)}/${id}/move?destination=${encodeURIComponent(targetId)}`);
  }

  async lists(): Promise<ListEntry[]> {
    return (await this.ask<{ items: ListEntry[] }>('GET', '/tasks/users/@me/lists?maxResults=100')).items;
  }

  /** All tasks of a list from top to bottom, including deleted ones. */
  async tasks(listId = '@default'): Promise<KeptTask[]> {
    const found: KeptTask[] = [];
    let page: string | undefined = '';
    while (page !== undefined) {
      const query = `maxResults=100&showDeleted=true&showHidden=true&pageToken=${page}`;
      const answer: { items: KeptTask[]; nextPageToken?: string } = await this.ask(
        'GET',
        `/tasks/lists/${listId}/tasks?${query}`,
      );
      found.push(...answer.items);
      page = answer.nextPageToken;
    }
    return found;
  }

  addTask(task: Partial<GoogleTask>, listId = '@default'): Promise<KeptTask> {
    return this.ask('POST', `/tasks/lists/${listId}/tasks`, task);
  }

  private async ask<Result>(method: string, path: string, body?: object): Promise<Result> {
    const response = await fetch(this.url + path, {
      method,
      headers: { [personHeader]: this.address, 'content-type': 'application/json' },
      ...(body && { body: JSON.stringify(body) }),
    });
    const text = await response.text();
    if (!response.ok) throw new Error(`${method} ${path}: ${response.status} ${text}`);
    return (text ? JSON.parse(text) : undefined) as Result;
  }
}

/** The Google account with an address, on a stand-in or on a site that is served together with one. */
export function googleAccount(standIn: { url: string }, address: string): GoogleAccount {
  return new GoogleAccount(standIn.url, address);
}

function eventsOf(calendarId: string): string {
  return `/calendar/calendars/${encodeURIComponent(calendarId)}/events`;
}
