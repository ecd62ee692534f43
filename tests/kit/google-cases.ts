import { expect, test } from 'vitest';

/** The addresses of Google's services, and the token that gives access to them. */
export interface GoogleReach {
  calendar: string;
  tasks: string;
  token: string;
}

interface Reply {
  status: number;
  // biome-ignore lint/suspicious/noExplicitAny: tests read answers of every shape.
  body: any;
}

/**
 * What Orvane relies on at Google. The cases leave an account as they found it, so that they can also run on a real
 * one.
 */
export function googleServiceCases(reach: () => GoogleReach): void {
  const ask = async (method: string, address: string, body?: object): Promise<Reply> => {
    const response = await fetch(address, {
      method,
      headers: { authorization: `Bearer ${reach().token}`, 'content-type': 'application/json' },
      ...(body && { body: JSON.stringify(body) }),
    });
    const text = await response.text();
    return { status: response.status, body: text ? JSON.parse(text) : undefined };
  };
  const events = (rest = '') => `${reach().calendar}/calendars/primary/events${rest}`;
  const ownIds = new Set<string>();
  const isOwn = ({ id, recurringEventId }: Reply['body']): boolean => ownIds.has(recurringEventId ?? id);
  /** The events between two days that these cases have made. */
  const listed = async (from: string, to: string, more = ''): Promise<Reply['body'][]> => {
    const query = `timeMin=${from}T00:00:00Z&timeMax=${to}T00:00:00Z&singleEvents=true&orderBy=startTime${more}`;
    return (await ask('GET', events(`?${query}`))).body.items.filter(isOwn);
  };
  const made = async (body: object): Promise<Reply['body']> => {
    const answer = await ask('POST', events(), body);
    expect(answer.status, JSON.stringify(answer.body)).toBe(200);
    ownIds.add(answer.body.id);
    return answer.body;
  };
  const day = (date: string) => ({ date });
  const at = (dateTime: string, timeZone = 'Europe/Zurich') => ({ dateTime, timeZone });
  const moment = ({ dateTime }: { dateTime: string }) => new Date(dateTime).toISOString();

  test('calendars are listed with the access that there is to them', async () => {
    const { body } = await ask(
      'GET',
      `${reach().calendar}/users/me/calendarList?maxResults=250&minAccessRole=reader`,
    );
    const own = body.items.find((each: { primary?: boolean }) => each.primary);
    expect(own).toMatchObject({ id: expect.any(String), summary: expect.any(String), accessRole: 'owner' });
    expect(own.defaultReminders).toBeInstanceOf(Array);
  });

  test('a change merges objects, replaces lists, and leaves the rest as it was', async () => {
    const { id, updated } = await made({
      summary: 'Tasting',
      location: 'Cellar',
      start: at('2031-03-04T22:00:00'),
      end: at('2031-03-05T01:00:00'),
      attendees: [{ email: 'one@example.com' }, { email: 'two@example.com' }],
      extendedProperties: { private: { kept: 'yes', changed: 'before' } },
    });
    const { body } = await ask('PATCH', events(`/${id}`), {
      location: '',
      attendees: [{ email: 'two@example.com' }],
      extendedProperties: { private: { changed: 'after' } },
    });
    expect(body).toMatchObject({
      summary: 'Tasting',
      extendedProperties: { private: { kept: 'yes', changed: 'after' } },
    });
    expect(body.location ?? '').toBe('');
    expect(body.attendees.map((guest: { email: string }) => guest.email)).toEqual(['two@example.com']);
    expect([moment(body.start), moment(body.end)]).toEqual([
      '2031-03-04T21:00:00.000Z',
      '2031-03-05T00:00:00.000Z',
    ]);
    expect(body.updated > updated).toBe(true);

    expect((await ask('DELETE', events(`/${id}`))).status).toBe(204);
    expect((await ask('DELETE', events(`/${id}`))).status).toBe(410);
    expect(await listed('2031-03-04', '2031-03-06')).toEqual([]);
    expect((await ask('GET', events('/nothing0here'))).status).toBe(404);
  });

  test('an all-day event ends on the day after its last one, and gets hours only when its days are removed', async () => {
    const { id } = await made({ summary: 'Fair', start: day('2031-04-07'), end: day('2031-04-10') });
    expect((await listed('2031-04-09', '2031-04-10')).map((event) => event.end)).toEqual([day('2031-04-10')]);
    expect(await listed('2031-04-11', '2031-04-12')).toEqual([]);

    const hours = { start: at('2031-04-07T09:00:00'), end: at('2031-04-07T10:00:00') };
    expect((await ask('PATCH', events(`/${id}`), hours)).status).toBe(400);
    const told = { start: { ...hours.start, date: null }, end: { ...hours.end, date: null } };
    const { body } = await ask('PATCH', events(`/${id}`), told);
    expect(moment(body.start)).toBe('2031-04-07T07:00:00.000Z');
    expect(body.start).not.toHaveProperty('date');
    await ask('DELETE', events(`/${id}`));
  });

  test('a series keeps its hour when clocks change, ends at a UTC moment, and has events that can be changed individually', async () => {
    const series = await made({
      summary: 'Choir',
      start: at('2031-03-19T19:00:00'),
      end: at('2031-03-19T20:30:00'),
      // The last evening begins at 17:00 UTC, in summer time.
      recurrence: ['RRULE:FREQ=WEEKLY;UNTIL=20310416T170000Z', 'EXDATE;TZID=Europe/Zurich:20310409T190000'],
    });
    const all = await listed('2031-03-01', '2031-06-01');
    expect(all.map((event) => moment(event.start))).toEqual([
      '2031-03-19T18:00:00.000Z',
      '2031-03-26T18:00:00.000Z',
      '2031-04-02T17:00:00.000Z',
      '2031-04-16T17:00:00.000Z',
    ]);
    const [first, second, third] = all;
    expect(first).toMatchObject({ recurringEventId: series.id, id: `${series.id}_20310319T180000Z` });
    expect(first).not.toHaveProperty('recurrence');

    await ask('PATCH', events(`/${second.id}`), {
      summary: 'Concert',
      start: at('2031-03-27T20:00:00'),
      end: at('2031-03-27T22:00:00'),
    });
    expect((await ask('DELETE', events(`/${third.id}`))).status).toBe(204);
    await ask('PATCH', events(`/${series.id}`), { location: 'Church' });
    const left = await listed('2031-03-01', '2031-06-01');
    expect(left.map((event) => [event.summary, event.location, moment(event.start).slice(8, 10)])).toEqual([
      ['Choir', 'Church', '19'],
      ['Concert', 'Church', '27'],
      ['Choir', 'Church', '16'],
    ]);
    expect(moment(left[1].originalStartTime)).toBe(moment(second.start));
    const { body } = await ask('GET', events(`/${third.id}`));
    expect(body.status).toBe('cancelled');
    await ask('DELETE', events(`/${series.id}`));
    expect(await listed('2031-03-01', '2031-06-01')).toEqual([]);
  });

  test('an all-day series ends with its last day, except for days that are listed separately', async () => {
    const { id } = await made({
      summary: 'Water the plants',
      start: day('2031-05-01'),
      end: day('2031-05-02'),
      recurrence: ['RRULE:FREQ=DAILY;UNTIL=20310503', 'RDATE;VALUE=DATE:20310506'],
    });
    const found = await listed('2031-05-01', '2031-05-09');
    expect(found.map((event) => event.start.date)).toEqual([
      '2031-05-01',
      '2031-05-02',
      '2031-05-03',
      '2031-05-06',
    ]);
    await ask('DELETE', events(`/${id}`));
  });

  test('long lists come in pages, and events can be searched by words', async () => {
    const days = ['2031-06-01', '2031-06-02', '2031-06-03'];
    const ids: string[] = [];
    for (const date of days) {
      ids.push(
        (
          await made({
            summary: `Zugspitze ${date}`,
            start: at(`${date}T09:00:00`),
            end: at(`${date}T10:00:00`),
          })
        ).id,
      );
    }
    const query =
      '?singleEvents=true&orderBy=startTime&timeMin=2031-06-01T00:00:00Z&timeMax=2031-06-09T00:00:00Z&q=zugspitze';
    const first = await ask('GET', events(`${query}&maxResults=2`));
    const token = encodeURIComponent(first.body.nextPageToken);
    const second = await ask('GET', events(`${query}&maxResults=2&pageToken=${token}`));
    const pages = [first, second].map(({ body }) => body.items.map((event: { id: string }) => event.id));
    expect(pages).toEqual([ids.slice(0, 2), ids.slice(2)]);
    expect(second.body.nextPageToken).toBeUndefined();
    expect(await listed('2031-06-01', '2031-06-09', '&q=zugspitze')).toHaveLength(3);
    expect(await listed('2031-06-01', '2031-06-09', '&q=matterhorn')).toEqual([]);
    for (const id of ids) await ask('DELETE', events(`/${id}`));
  });

  test('a video meeting is only made for senders that know about meetings', async () => {
    const conferenceData = {
      createRequest: { requestId: 'a', conferenceSolutionKey: { type: 'hangoutsMeet' } },
    };
    const times = { start: at('2031-07-01T09:00:00'), end: at('2031-07-01T10:00:00') };
    const { id, ...without } = await made({ ...times, conferenceData });
    expect(without).not.toHaveProperty('hangoutLink');
    const query = '?conferenceDataVersion=1&sendUpdates=none';
    const { body } = await ask('PATCH', events(`/${id}${query}`), { conferenceData });
    expect(body.hangoutLink).toMatch(/^https:/);
    expect(body.conferenceData.entryPoints[0]).toMatchObject({
      entryPointType: 'video',
      uri: body.hangoutLink,
    });
    const ended = await ask('PATCH', events(`/${id}${query}`), { conferenceData: null });
    expect(ended.body).not.toHaveProperty('hangoutLink');
    await ask('DELETE', events(`/${id}`));
  });

  test('tasks keep only the day on which they are due, and every change gives them a later time of change', async () => {
    const { tasks } = reach();
    const { body: list } = await ask('POST', `${tasks}/users/@me/lists`, { title: 'Orvane tries this out' });
    const path = `${tasks}/lists/${list.id}/tasks`;
    const read = async (query = ''): Promise<Reply['body'][]> => {
      const shown = 'showCompleted=true&showHidden=true&showDeleted=true';
      return (await ask('GET', `${path}?${shown}${query}`)).body.items ?? [];
    };
    const { body: task } = await ask('POST', path, {
      title: 'Paint',
      notes: 'Blue',
      due: '2031-03-04T15:30:00.000Z',
    });
    const { body: other } = await ask('POST', path, { title: 'Sand' });
    expect(task).toMatchObject({
      title: 'Paint',
      notes: 'Blue',
      due: '2031-03-04T00:00:00.000Z',
      status: 'needsAction',
    });

    const { body: done } = await ask('PATCH', `${path}/${task.id}`, { status: 'completed', due: null });
    expect(done).toMatchObject({ title: 'Paint', notes: 'Blue', status: 'completed' });
    expect(done).not.toHaveProperty('due');
    expect(done.updated > task.updated).toBe(true);
    expect((await read(`&updatedMin=${done.updated}`)).map((each) => each.id)).toEqual([task.id]);

    expect((await ask('DELETE', `${path}/${other.id}`)).status).toBe(204);
    expect((await read()).find((each) => each.id === other.id)).toMatchObject({ deleted: true });
    expect((await ask('PATCH', `${path}/none`, { title: 'x' })).status).toBeOneOf([400, 404]);
    expect((await ask('DELETE', `${tasks}/users/@me/lists/${list.id}`)).status).toBe(204);
    expect((await ask('GET', path)).status).toBe(404);
  });
}
