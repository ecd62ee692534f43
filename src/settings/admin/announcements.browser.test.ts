/*
 * Drives the rendered announcement page by its visible labels, with a fake backend behind it.
 * Saving, listing, counting and cancelling go through the fake rest, while the sending function is
 * reached through a stubbed fetch, so a test can tell a saved announcement from a sent one. The
 * desk is module state that outlives a test, which is why it is reset before each one. Answers
 * arrive asynchronously, so the tests wait for a text or a button before they go on.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { button, buttonsNamed, field, press, write as type } from '#kit/screen.ts';
import { closeAllOverPage } from '#shell/shell-state.ts';
import { everybody } from './announcement.ts';
import { chooseAudience, writeNew } from './announcement-desk.ts';
import { renderAnnouncements } from './announcements.ts';

const text = () => document.body.textContent ?? '';

/** The desk of an administrator, and what answers it. */
function openDesk(answers: Record<string, (body: never) => unknown> = {}) {
  // Answers given by a test replace these defaults by name; a call without an answer resolves to
  // undefined.
  const known: typeof answers = {
    admin_announce_count: () => ({ match: 1200, total: 4800, phone: 3, email: 1100, optout: 100 }),
    admin_announce_list: () => [],
    ...answers,
  };
  // Being async, it turns an answer that throws into a rejected promise, as a failing request
  // would be.
  const rest = vi.fn(async (_method: string, path: string, body?: unknown) =>
    known[path.replace('rpc/', '')]?.(body as never),
  );
  const sync = { rest, accessToken: async () => 'token' };
  document.body.append(followedDiv('', () => [renderAnnouncements({ sync })]));
  return rest;
}

const send = vi.fn();
/**
 * A copy, because the tests write into the shared buildConfig object itself.
 */
const before = { ...buildConfig };
beforeEach(() => {
  // The stored draft must go first: writeNew reads it back, and would bring the last test's text
  // into this one.
  localStorage.removeItem('orvane.announcement.draft');
  writeNew();
  // Comes after writeNew, which may put back an audience that was set aside. It also forgets the
  // last count.
  chooseAudience(everybody);
  Object.assign(buildConfig, { backendUrl: 'https://backend.example', backendKey: 'sb_publishable_x' });
  // A Response body can be read only once, so each test gets a fresh one. A second read would
  // fail, and callAnnounce would take the reply as empty.
  send.mockReset().mockResolvedValue(Response.json({ ok: true, counts: { app: 1200, email: 1100 } }));
  vi.stubGlobal('fetch', send);
  onTestFinished(() => {
    vi.unstubAllGlobals();
    Object.assign(buildConfig, before);
    closeAllOverPage();
    document.body.replaceChildren();
  });
});

test('it goes out only after its writer has said that they checked it', async () => {
  // The answer has no status of "sent", so the desk goes on to call the sending function with this
  // id.
  const save = vi.fn(() => ({ id: 'a' }));
  openDesk({ admin_announce_save: save });
  await vi.waitFor(() => expect(text()).toContain('of 4,800 accounts will get this'));
  expect(text()).toContain(
    'in app 1,200 · phone notification 3 · email 1,100 (100 turned product emails off)',
  );
  press('Send for 1,200 accounts…');
  expect(text()).toContain('Give it a title.');
  type('Title', 'New ');
  type('Message', 'Here it is.');
  button('Send for 1,200 accounts…').focus();
  press('Send for 1,200 accounts…');
  expect(text()).toContain(
    '"New" goes out now as an in-app notice, a phone notification (3) and an email (1100). All.',
  );
  const go = button('Send for 1,200 accounts');
  expect(go).toHaveProperty('disabled', true);
  field('I sent it to myself and checked it').click();
  go.click();
  await vi.waitFor(() => expect(text()).toContain('Sent: 1200 in app, 1100 emails.'));
  // The title is saved as typed, with its trailing space: trimming serves only the check for an
  // empty one. The empty link becomes null.
  expect(save).toHaveBeenCalledWith({
    p: expect.objectContaining({ title: 'New ', link: null, send_at: null }),
  });
  expect(send.mock.lastCall?.[0]).toBe('https://backend.example/functions/v1/announce');
  expect(JSON.parse(send.mock.lastCall?.[1].body)).toEqual({ action: 'now', id: 'a' });
  // Nothing was typed during the send, so the stored draft is removed and an empty one opened.
  expect(field('Title').value).toBe('');
});

test('a trial that has reached nobody is not told as sent', async () => {
  openDesk();
  type('Title', 'New');
  type('Message', 'Here it is.');
  press('Email');
  // With the email channel the bell doesn't count, and 0 emails adds no place either. The list of
  // places stays empty, so the remark follows "Nothing was sent to you."
  send.mockResolvedValue(Response.json({ counts: { email: 0, notes: ['No address.'] } }));
  press('Send to me first');
  await vi.waitFor(() => expect(text()).toContain('Nothing was sent to you. No address.'));
});

test('a count goes with the filters that it was made for', async () => {
  // Holds the resolver of the latest count, so that the test decides when each request is
  // answered.
  let answer = (_count: object) => {};
  const asked: unknown[] = [];
  openDesk({
    admin_announce_count: ({ aud }: { aud: object }) => {
      asked.push(aud);
      return new Promise((done) => {
        answer = done;
      });
    },
  });
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  // The second request overwrites answer, so the first resolver is kept to be called late.
  const answerFirst = answer;
  press('Inactive, 90+ days');
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  // This count was made for everybody. Arriving after the filter changed, it must not appear as
  // the number of inactive accounts.
  answerFirst({ match: 5000, total: 5000 });
  await Promise.resolve();
  expect([text().includes('Counting…'), text().includes('5,000')]).toEqual([true, false]);
  type('Title', 'New');
  type('Message', 'Here it is.');
  press('Send for … accounts…');
  expect(text()).toContain('No accounts match these filters.');
  expect(buttonsNamed('Back')).toEqual([]);
  answer({ match: 7, total: 5000, phone: 0, email: 7, optout: 0 });
  await vi.waitFor(() => expect(buttonsNamed('Send for 7 accounts…')).toHaveLength(1));
});

test('what could not be sent is not lost', async () => {
  openDesk({
    // The save fails before goOnAfter is reached, so neither the draft on the desk nor its stored
    // copy is cleared.
    admin_announce_save: () => {
      throw new Error('The database is being moved.');
    },
  });
  await vi.waitFor(() => expect(buttonsNamed('Send for 1,200 accounts…')).toHaveLength(1));
  type('Title', 'New');
  type('Message', 'Here it is.');
  send.mockResolvedValue(new Response('', { status: 404 }));
  press('Send to me first');
  await vi.waitFor(() =>
    expect(text()).toContain('The announce function is not deployed on this project yet.'),
  );
  // The failed trial has released isBusy by now; otherwise this second send would be ignored.
  press('Send for 1,200 accounts…');
  field('I sent it to myself and checked it').click();
  press('Send for 1,200 accounts');
  await vi.waitFor(() => expect(text()).toContain('The database is being moved.'));
  expect([field('Title').value, field('Message').value]).toEqual(['New', 'Here it is.']);
});

/**
 * Editing it also selects its audience, active accounts. The default count answers 1,200 whatever
 * the filters are, so the button labels keep that number.
 */
const waiting = {
  ...{ id: 'w', title: 'Soon', body: 'Wait for it.', link: null, channels: 'app', status: 'scheduled' },
  ...{
    audience: { activity: 'active', test: 'any' },
    send_at: '2099-03-04T10:00:00Z',
    sent_at: null,
    counts: null,
  },
};

test('what is typed while another goes out is the next announcement', async () => {
  let answer = (_saved: object) => {};
  openDesk({
    admin_announce_save: () =>
      new Promise((done) => {
        // sendToAll calls rest without awaiting anything first, so the resolver is in place once
        // the send has begun.
        answer = done;
      }),
  });
  await vi.waitFor(() => expect(buttonsNamed('Send for 1,200 accounts…')).toHaveLength(1));
  type('Title', 'First');
  type('Message', 'Here it is.');
  press('Send for 1,200 accounts…');
  field('I sent it to myself and checked it').click();
  press('Send for 1,200 accounts');
  // The desk compares the draft with the copy taken at the send: "Second" differs from "First", so
  // the text stays as a new draft instead of being cleared.
  type('Title', 'Second');
  answer({ id: 'a' });
  await vi.waitFor(() => expect(text()).toContain('Sent: 1200 in app, 1100 emails.'));
  expect(field('Title').value).toBe('Second');
});

test('a new one waits as it was begun while another is changed', async () => {
  const save = vi.fn(() => waiting);
  openDesk({ admin_announce_list: () => [waiting], admin_announce_save: save });
  await vi.waitFor(() => expect(buttonsNamed('Edit')).toHaveLength(1));
  // The audience isn't stored with the text. It is set aside in memory on Edit and put back on
  // "Stop editing", while "Half" comes back from device storage.
  press('Off');
  type('Title', 'Half');
  press('Edit');
  expect(field('Title').value).toBe('Soon');
  press('Stop editing');
  expect([field('Title').value, button('Off').ariaPressed]).toEqual(['Half', 'true']);

  // One that is taken back while it is changed can still be sent, as a new one.
  press('Edit');
  // Cancelling the announcement on the desk drops only its id. Text, time and audience stay, so
  // the button still says Schedule.
  press('Cancel');
  await vi.waitFor(() => expect(buttonsNamed('Schedule for 1,200 accounts…')).toHaveLength(1));
  await vi.waitFor(() => expect(text()).toContain('Cancelled.'));
  press('Schedule for 1,200 accounts…');
  field('I sent it to myself and checked it').click();
  press('Schedule for 1,200 accounts');
  // The hour is left out because it depends on the time zone; 10:00 UTC falls on March 4 from
  // UTC-10 to UTC+13.
  await vi.waitFor(() => expect(text()).toContain('Scheduled for Wed, Mar 4, '));
  // A null id asks for a new announcement, where "w" would have named the cancelled one.
  expect(save).toHaveBeenCalledWith({ p: expect.objectContaining({ id: null, title: 'Soon' }) });
});

test('one that waits can be changed or taken back', async () => {
  const save = vi.fn(() => waiting);
  const cancel = vi.fn();
  openDesk({
    admin_announce_list: () => [waiting],
    admin_announce_save: save,
    admin_announce_cancel: cancel,
  });
  await vi.waitFor(() => expect(buttonsNamed('Edit')).toHaveLength(1));
  press('Edit');
  await vi.waitFor(() => expect(buttonsNamed('Schedule for 1,200 accounts…')).toHaveLength(1));
  type('Title', 'Very soon');
  press('Schedule for 1,200 accounts…');
  field('I sent it to myself and checked it').click();
  press('Schedule for 1,200 accounts');
  await vi.waitFor(() => expect(text()).toContain('Scheduled for Wed, Mar 4, '));
  // The time went through the local date and time fields and came back as the same instant;
  // toISOString adds the milliseconds.
  expect(save).toHaveBeenCalledWith({
    p: expect.objectContaining({ id: 'w', title: 'Very soon', send_at: '2099-03-04T10:00:00.000Z' }),
  });
  // A scheduled announcement is only saved. The sending function is called just for those that go
  // out now.
  expect(send).not.toHaveBeenCalled();
  // Saving makes the list load again, and the fake still answers with the waiting one.
  await vi.waitFor(() => expect(buttonsNamed('Cancel')).toHaveLength(1));
  press('Cancel');
  await vi.waitFor(() => expect(text()).toContain('Cancelled.'));
  expect(cancel).toHaveBeenCalledWith({ p_id: 'w' });
});
