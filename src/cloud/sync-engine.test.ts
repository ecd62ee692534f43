import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { onEveryChange } from '#foundation/signals.ts';
import { Browser, openBrowsers, Tab } from '#kit/browsers.ts';
import { PlanPage } from '#kit/plan-page.ts';
import { standIn } from '#kit/stand-in.ts';
import { codeOf, password, Visitor } from '#kit/visitor.ts';
import { channelState } from '#plan/sync/sync-facts.ts';
import { DeviceRepository } from '#store/device-repository.ts';
import { changeTexts, eachText, openTexts } from '#store/plan-database.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { startStandIn } from '../../backend/local/start.ts';
import { sessionKey, tookFreshOauthStart } from './account/session.ts';
import { BackendClient } from './backend-client.ts';
import { SupabaseError } from './backend-error.ts';
import { saveImage, startImageStore } from './image-store.ts';
import { syncMetaKey } from './sync-meta.ts';

beforeEach(() => openBrowsers(20));
afterEach(() => {
  vi.restoreAllMocks();
});

let people = 0;
/** A person with an account, who can also access it without the application. */
const somebody = () => Visitor.arrive(standIn, `person-${++people}@example.com`);

const rowOf = async (person: Visitor) => (await person.ask('GET', '/rest/v1/orvane_store')).body[0];
const titlesIn = (plan: { tasks: { title: string }[] }) => plan.tasks.map(({ title }) => title);
const titles = ({ store }: PlanPage) => titlesIn(store.data);
const run = (page: PlanPage) => page.do((_, sync) => sync.run());
const add = (page: PlanPage, title: string) => page.do((store) => store.addTask(title));
/** Lets time pass as slowly as it does, so that no page syncs by itself before the test has ended. */
const syncOnlyWhenTold = () => openBrowsers();
const stateOf = (page: PlanPage) => page.do((_, sync) => sync.status.state);
const detailOf = (page: PlanPage) => page.do((_, sync) => sync.status.detail);

const changeTextsIn = (page: PlanPage, name: string, change: (texts: IDBObjectStore) => void) =>
  page.do(async () => {
    const database = await openTexts(name);
    if (database) await changeTexts(database, change);
    database?.close();
  });

/** All texts in a database of a page's browser. */
async function textsIn(page: PlanPage, name: string): Promise<string> {
  const found: string[] = [];
  await changeTextsIn(page, name, (texts) => eachText(texts, ({ value }) => found.push(value)));
  return found.join();
}

const changeSession = (page: PlanPage, changes: object) =>
  page.do(() => {
    const session = JSON.parse(localStorage.getItem(sessionKey) ?? '');
    localStorage.setItem(sessionKey, JSON.stringify({ ...session, ...changes }));
  });

/** A device on which a person is signed in, after all their tasks have arrived. */
async function deviceOf(person: Visitor, browser = new Browser()): Promise<PlanPage> {
  const page = await PlanPage.open(browser);
  await page.signIn(person.email, password);
  return page;
}

test('an edit reaches the account after some seconds, and then the next device', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const pushed = vi.fn();
  laptop.sync.onPushed(pushed);
  add(laptop, 'Milk');
  expect(laptop.do((_, sync) => sync.facts)).toMatchObject({ connected: true, pendingCount: 1 });
  await vi.waitFor(async () => expect(titlesIn((await rowOf(ann)).doc)).toContain('Milk'));
  await vi.waitFor(() => expect(detailOf(laptop)).toMatch(/^Everything saved · \d/));
  expect(laptop.do((_, sync) => sync.hasUnsynced)).toBe(false);
  expect(pushed).toHaveBeenCalled();
  expect(titles(await deviceOf(ann))).toContain('Milk');
});

test('a new device waits for the plan of the account, unless the account is new or out of reach', async () => {
  syncOnlyWhenTold();
  const ann = await somebody();
  const isFetching = (page: PlanPage) => page.do((_, sync) => sync.isFetchingPlan);
  const seen: boolean[] = [];
  const onCaughtUp = vi.fn();
  /** Signs in on a new device. Notes whether it waits before each request of the given kind. */
  const arrive = async (request: 'pull' | 'push') => {
    const page = await PlanPage.open(new Browser());
    page.do((_, sync) => Object.assign(sync, { onCaughtUp }));
    const original = BackendClient.prototype[request];
    const asked = vi.spyOn(BackendClient.prototype, request).mockImplementation(function (
      this: BackendClient,
      ...given: unknown[]
    ) {
      seen.push(isFetching(page));
      return Reflect.apply(original, this, given);
    });
    await page.signIn(ann.email, password);
    asked.mockRestore();
    return page;
  };
  const laptop = await arrive('push');
  add(laptop, 'Milk');
  await run(laptop);
  const phone = await arrive('pull');
  expect([seen, isFetching(phone), titles(phone).includes('Milk')]).toEqual([[false, true], false, true]);
  expect(onCaughtUp).toHaveBeenCalledTimes(2);
  vi.spyOn(BackendClient.prototype, 'peekRev').mockRejectedValue(new Error('No answer'));
  const tablet = await arrive('pull');
  expect([isFetching(tablet), tablet.do((_, sync) => sync.isPlanLate)]).toEqual([false, true]);
  expect(onCaughtUp).toHaveBeenCalledTimes(2);
});

test('a tab follows when another one signs out and in as another person, and sends nothing to either account', async () => {
  const [ann, bob] = [await somebody(), await somebody()];
  add(await deviceOf(bob), 'Bob’s');
  const browser = new Browser();
  const first = await deviceOf(ann, browser);
  const second = await PlanPage.open(browser);
  await second.started;
  add(first, 'Ann’s');
  await run(first);
  await vi.waitFor(() => expect(titles(second)).toContain('Ann’s'));

  // An edit is still being saved when the other tab signs out.
  add(second, 'Late');
  const heard: unknown[] = [];
  second.tab.addEventListener('storage', (event) => heard.push((event as StorageEvent).key));
  first.signOut();
  await vi.waitFor(() => expect(stateOf(second)).toBe('signed-out'));
  await vi.waitFor(() => expect(heard).toContain(sessionKey));
  // The sign-out makes a field save its text. This must not bring the account back.
  expect(heard.indexOf(syncMetaKey)).toBeLessThan(heard.indexOf(sessionKey));
  expect(titles(second)).not.toContain('Ann’s');
  expect(second.do((store) => store.canUndo)).toBe(false);
  expect(detailOf(second)).toBe('Sign in and your plan follows you to your phone.');
  await vi.waitFor(async () => expect(titlesIn((await rowOf(bob)).doc)).toContain('Bob’s'));

  await first.signIn(bob.email, password);
  await vi.waitFor(() => expect(titles(second)).toContain('Bob’s'));
  add(second, 'Bob’s too');
  await run(second);
  expect(titlesIn((await rowOf(bob)).doc)).toEqual(expect.arrayContaining(['Bob’s', 'Bob’s too']));
  expect(titlesIn((await rowOf(bob)).doc)).not.toContain('Ann’s');
  expect(titlesIn((await rowOf(ann)).doc)).toContain('Ann’s');
  expect(titlesIn((await rowOf(ann)).doc)).not.toContain('Bob’s too');
});

test('every tab begins anew for another person, but not for the one whose session had only ended', async () => {
  const [ann, bob] = [await somebody(), await somebody()];
  const browser = new Browser();
  const pages = [await deviceOf(ann, browser), await PlanPage.open(browser)] as const;
  await pages[1].started;
  const begun = pages.map((page) =>
    page.do((_, sync) => {
      sync.beginAnew = vi.fn();
      return sync.beginAnew;
    }),
  );
  const [first] = pages;
  const signInAfterTheEnd = async ({ email }: Visitor) => {
    changeSession(first, { expiresAt: 0, refreshToken: 'ended elsewhere' });
    await run(first);
    for (const page of pages) await vi.waitFor(() => expect(stateOf(page)).toBe('signed-out'));
    await first.signIn(email, password);
  };
  await signInAfterTheEnd(ann);
  await vi.waitFor(() => expect(stateOf(pages[1])).toBe('synced'));
  for (const beginAnew of begun) expect(beginAnew).not.toHaveBeenCalled();
  await signInAfterTheEnd(bob);
  for (const beginAnew of begun) await vi.waitFor(() => expect(beginAnew).toHaveBeenCalledOnce());
});

test('a page that was left before a sign-out shows nothing of the plan when somebody goes back to it', async () => {
  const browser = new Browser();
  const left = await deviceOf(await somebody(), browser);
  const other = await PlanPage.open(browser);
  await other.started;
  add(left, 'Secret');
  await run(left);
  // The browser has kept the page unchanged, and sent it no events.
  browser.tabs.delete(left.tab);
  other.signOut();
  await other.do((store) => store.flush());
  browser.tabs.add(left.tab);
  left.do(() => left.tab.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true })));
  left.tab.setHidden(false);
  expect(titles(left)).not.toContain('Secret');
  expect(stateOf(left)).toBe('signed-out');
});

test('after a sign-out the next person can read nothing, neither on the device nor with the old session', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const drafts = [
    'orvane.capture.draft',
    'orvane.quickadd.draft',
    'orvane.shares.v1',
    'orvane.shares.unsent.1',
  ];
  const write = () => laptop.do(() => drafts.map((key) => localStorage.setItem(key, '{"title":"Secret"}')));
  const { stored } = laptop.tab.browser;
  write();
  add(laptop, 'Secret');
  await run(laptop);
  add(laptop, 'Another Secret');
  laptop.tab.leave();
  laptop.do(() => localStorage.setItem('orvane.data.v1.unreadable.1', '{"title":"Secret"'));
  const names = ['orvane.recent', 'orvane.plan'];
  // What this tab has changed is there only until it is saved; what others have left stays.
  for (const name of names)
    await changeTextsIn(laptop, name, (texts) => texts.put('{"title":"Secret"', 'unreadable.1'));
  const databases = () => Promise.all(names.map((name) => textsIn(laptop, name)));
  for (const text of await databases()) expect(text).toContain('Secret');
  const refresh_token = laptop.do((_, sync) => sync.sessionNow?.refreshToken);
  const ended = vi.spyOn(BackendClient.prototype, 'endSession');
  laptop.signOut();
  expect([...stored.values()].join()).not.toContain('Secret');
  await vi.waitFor(() => expect(ended).toHaveResolved());
  await vi.waitFor(async () => expect((await databases()).join()).not.toContain('Secret'));
  const renewal = await ann.ask('POST', '/auth/v1/token?grant_type=refresh_token', { refresh_token });
  expect(renewal.status).toBe(400);

  write();
  await laptop.signIn((await somebody()).email, password);
  expect([...stored.values()].join()).not.toContain('Secret');
});

test('tabs that are closed right after a sign-out, and while they are saving, keep nothing for the next visit', async () => {
  const ann = await somebody();
  const browser = new Browser();
  const first = await deviceOf(ann, browser);
  const second = await PlanPage.open(browser);
  await second.started;
  const saving = vi.spyOn(DeviceRepository.prototype, 'save').mockReturnValue(new Promise(() => {}));
  add(first, 'Secret');
  add(second, 'Another Secret');
  await vi.waitFor(() => expect(saving).toHaveBeenCalled());
  first.signOut();
  first.tab.close();
  // This tab has not heard of it yet.
  second.tab.close();
  expect([...browser.stored.values()].filter((text) => text.includes('Secret'))).toEqual([]);
});

test('an answer that arrives after the sign-out brings nothing back', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  add(phone, 'Milk');
  await run(phone);
  standIn.faults.add({ fault: 'slow', at: 'doc', delay: 150, times: 1 });
  const cycle = run(laptop);
  await new Promise((done) => setTimeout(done, 80));
  laptop.signOut();
  await cycle;
  expect(titles(laptop)).not.toContain('Milk');
  expect(stateOf(laptop)).toBe('signed-out');
  expect(laptop.do((_, sync) => sync.plan.meta)).toMatchObject({ userId: null, dirty: false });
});

test('a save that is running while another tab signs out doesn’t bring the plan back', async () => {
  const ann = await somebody();
  const browser = new Browser();
  const first = await deviceOf(ann, browser);
  const second = await PlanPage.open(browser);
  await second.started;

  const { save } = DeviceRepository.prototype;
  const begun = new Promise<() => void>((begin) => {
    const spy = vi.spyOn(DeviceRepository.prototype, 'save');
    spy.mockImplementationOnce(async function (this: DeviceRepository, ...given) {
      const outcome = await save.apply(this, given);
      await new Promise<void>(begin);
      return outcome;
    });
  });
  add(second, 'Milk');
  const finish = await begun;
  first.signOut();
  await vi.waitFor(() => expect(stateOf(second)).toBe('signed-out'));
  finish();
  await new Promise((done) => setTimeout(done, 50));
  for (const page of [first, second, await PlanPage.open(browser)])
    expect(titles(page)).not.toContain('Milk');
});

test('after an attempt that did not reach the account, nothing is asked until the browser is online again', async () => {
  syncOnlyWhenTold();
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  // Otherwise, the sync after signing in could be the one without an answer.
  await run(laptop);
  add(laptop, 'Milk');
  standIn.faults.add({ fault: 'no-answer', at: 'orvane_store', times: 1 });
  await run(laptop);
  await new Promise((done) => setTimeout(done, 3_000));
  expect(stateOf(laptop)).toBe('offline');
  laptop.do(() => dispatchEvent(new Event('online')));
  await vi.waitFor(() => expect(stateOf(laptop)).toBe('synced'));
  expect(titlesIn((await rowOf(ann)).doc)).toContain('Milk');
});

test('a write whose answer was lost is recognised, and a conflict stores a copy without showing an error', async () => {
  syncOnlyWhenTold();
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  add(laptop, 'Milk');
  standIn.faults.add({ fault: 'lost-answer', method: 'PATCH', times: 1 });
  await run(laptop);
  expect(stateOf(laptop)).toBe('offline');
  expect(detailOf(laptop)).toMatch(/^Saved on this device. Last reached your account at /);
  await run(laptop);
  expect(laptop.do((_, sync) => sync.status)).toMatchObject({ state: 'synced', keptCopyKey: undefined });

  add(phone, 'Bread');
  const shown = new Set<string>();
  onEveryChange(() => shown.add(channelState('orvane', phone.sync.facts, new Date())));
  await run(phone);
  onEveryChange(() => {});
  expect([...shown]).toEqual(['working', 'idle']);
  const key = phone.do((_, sync) => sync.status.keptCopyKey) ?? '';
  expect(titlesIn(JSON.parse(phone.tab.browser.stored.get(key) ?? ''))).not.toContain('Milk');
  expect(titles(phone)).toEqual(expect.arrayContaining(['Milk', 'Bread']));
  expect(titlesIn((await rowOf(ann)).doc)).toEqual(expect.arrayContaining(['Milk', 'Bread']));
});

test('changes that two devices made separately are both kept, even for fields without time stamps', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  const choicesOf = (page: PlanPage) =>
    page.do(({ data }) => ({
      theme: data.settings.theme,
      workStart: data.settings.workStart,
      filters: data.filters.map(({ name }) => name).sort(),
      trash: data.trash?.map(({ title }) => title).sort(),
    }));
  for (const name of ['Work', 'Home']) laptop.do((store) => store.addTask(name));
  laptop.do((store) => store.saveFilter('Old', 'old'));
  await run(laptop);
  await run(phone);
  laptop.do((store) => {
    store.updateSettings({ workStart: '07:00' });
    store.saveFilter('Laptop', 'laptop');
    store.deleteTask(store.data.tasks.find(({ title }) => title === 'Work')?.id ?? '');
  });
  await run(laptop);
  phone.do((store) => {
    store.updateSettings({ theme: 'night' });
    store.deleteFilter(store.data.filters[0]?.id ?? '');
    store.deleteTask(store.data.tasks.find(({ title }) => title === 'Home')?.id ?? '');
  });
  await run(phone);
  await run(laptop);
  for (const page of [phone, laptop]) {
    expect(choicesOf(page)).toEqual({
      theme: 'night',
      workStart: '07:00',
      filters: ['Laptop'],
      trash: ['Home', 'Work'],
    });
  }
});

const waysBack: [string, (store: PlanStore) => unknown][] = [
  ['the deletion is undone', (store) => store.undo()],
  ['it is restored', (store) => store.restoreFromTrash(store.trash[0]?.id ?? '')],
];

test.each(waysBack)(
  'a series that one device deleted, and another one had ticked offline, goes on only when %s',
  async (_, bringBack) => {
    const ann = await somebody();
    const laptop = await deviceOf(ann);
    const phone = await deviceOf(ann);
    const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;
    const drops = laptop.do((store) => store.addTask('Drops', { repeat, scheduledFor: todayKey() }).id);
    await run(laptop);
    await run(phone);
    phone.do((store) => store.toggleTaskDone(drops));
    await new Promise((done) => setTimeout(done, 5));
    laptop.do((store) => store.deleteTask(drops));
    for (const device of [laptop, phone, laptop]) await run(device);
    expect([laptop, phone].flatMap(titles)).not.toContain('Drops');
    laptop.do((store) => void bringBack(store));
    for (const device of [laptop, phone]) {
      await run(device);
      const series = device.do(({ data }) => data.tasks.filter(({ title }) => title === 'Drops'));
      expect(series.map(({ status }) => status).sort()).toEqual(['done', 'open']);
    }
  },
);

test.each(waysBack)(
  'what was written offline on a task that another device deleted then is there again when %s',
  async (_, bringBack) => {
    const ann = await somebody();
    const laptop = await deviceOf(ann);
    const phone = await deviceOf(ann);
    const milk = laptop.do((store) => store.addTask('Milk', { note: 'Two bottles' }).id);
    await run(laptop);
    await run(phone);
    phone.do((store) => store.updateTask(milk, { note: 'Two bottles, and cream' }));
    await new Promise((done) => setTimeout(done, 5));
    laptop.do((store) => store.deleteTask(milk));
    await run(laptop);
    await run(phone);
    await run(laptop);
    expect([laptop, phone].flatMap(titles)).not.toContain('Milk');
    laptop.do((store) => void bringBack(store));
    expect(laptop.do(({ data }) => data.tasks.find(({ id }) => id === milk)?.note)).toBe(
      'Two bottles, and cream',
    );
  },
);

/** Stores pictures in a person's account. Returns a function that reads which of them are still there. */
async function storePictures(person: Visitor, ids: readonly string[]) {
  const path = (id: string, read = '') => `/storage/v1/object/${read}photos/${person.id}/${id}`;
  for (const id of ids) await person.ask('POST', path(id), new Uint8Array([1]));
  return async () => {
    const answers = ids.map(async (id) => (await person.ask('GET', path(id, 'authenticated/'))).status);
    const found = await Promise.all(answers);
    return ids.filter((_, at) => found[at] === 200);
  };
}

const keepPictures = (page: PlanPage) =>
  page.do((store, sync) =>
    startImageStore({ userId: () => sync.userId, token: () => sync.accessToken() }, store),
  );

const withPicture = (imageId: string) => ({
  attachments: [{ id: 'at-1', imageId, name: 'Pump.jpg', type: 'image/jpeg', size: 1, addedAt: '' }],
});

test('a device that was offline only deletes pictures that no other device shows', async () => {
  syncOnlyWhenTold();
  const ann = await somebody();
  const stored = await storePictures(ann, ['im-pond', 'im-unused']);
  const phone = await deviceOf(ann);
  const old = await deviceOf(ann);
  const pond = phone.do((store) => store.addTask('Pond', withPicture('im-pond')).id);
  await run(phone);
  await run(old);
  keepPictures(old);
  old.do((store) => {
    store.deleteTask(pond);
    store.emptyTrash();
    localStorage.setItem('orvane.photos.released.v1', '{"im-pond":0,"im-unused":0}');
  });
  await new Promise((done) => setTimeout(done, 5));
  phone.do((store) => store.updateTask(pond, { note: 'The pump is broken' }));
  await run(phone);
  old.do(() => dispatchEvent(new Event('online')));
  await vi.waitFor(async () => expect(await stored()).not.toContain('im-unused'));
  expect([titles(old).includes('Pond'), await stored()]).toEqual([true, ['im-pond']]);
});

test('a picture whose upload has failed counts as a waiting change until the next sync has sent it', async () => {
  syncOnlyWhenTold();
  const ann = await somebody();
  const phone = await deviceOf(ann);
  await run(phone);
  keepPictures(phone);
  const waiting = () => phone.do((_, sync) => sync.facts.pendingCount);
  const shown = () =>
    phone.do((_, sync) => channelState('orvane', sync.facts, new Date(Date.now() + 11_000)));
  standIn.faults.add({ fault: 'no-answer', at: 'object/photos', times: 1 });
  await phone.do(() => saveImage(new Blob(['a picture'], { type: 'image/gif' })));
  await vi.waitFor(() => expect(phone.tab.stored.get('orvane.photos.pending.v1')).toContain('im-'));
  expect([waiting(), shown()]).toEqual([1, 'pending']);
  await run(phone);
  await vi.waitFor(() => expect([waiting(), shown()]).toEqual([0, 'idle']));
  expect(phone.tab.stored.get('orvane.photos.sent.v1')).toContain('im-');
});

test('a day that was deleted from a repeating event stays deleted when another device has renamed the event', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  const date = todayKey();
  const recurrence = ['RRULE:FREQ=DAILY;COUNT=3'];
  const { id } = laptop.do((store) => store.addLocalSeries({ title: 'Choir', date, recurrence }));
  await run(laptop);
  await run(phone);
  phone.do((store) => store.skipLocalCopy(store.data.events[1]?.id ?? ''));
  await new Promise((done) => setTimeout(done, 5));
  laptop.do((store) => store.updateLocalSeries(id, { title: 'Band' }));
  await run(laptop);
  await run(phone);
  await run(laptop);
  for (const device of [laptop, phone]) {
    expect(device.do((store) => store.data.events.map((event) => `${event.title} ${event.date}`))).toEqual([
      `Band ${date}`,
      `Band ${addDays(date, 2)}`,
    ]);
  }
});

test.each(['before', 'after'])(
  'what was written in a single event %s another device has moved its series isn’t lost',
  async (when) => {
    const ann = await somebody();
    const laptop = await deviceOf(ann);
    const phone = await deviceOf(ann);
    const date = todayKey();
    const recurrence = ['RRULE:FREQ=DAILY;COUNT=3'];
    const { id } = laptop.do((store) => store.addLocalSeries({ title: 'Lesson', date, recurrence }));
    await run(laptop);
    await run(phone);
    const write = () =>
      phone.do((store) =>
        store.updateLocalCopy(store.events[1]?.id ?? '', { description: 'Bring the score' }),
      );
    if (when === 'before') write();
    await new Promise((done) => setTimeout(done, 5));
    laptop.do((store) => store.updateLocalSeries(id, { recurrence: ['RRULE:FREQ=DAILY;COUNT=1'] }));
    await new Promise((done) => setTimeout(done, 5));
    if (when === 'after') write();
    await run(laptop);
    await run(phone);
    await run(laptop);
    // The later change counts. What it has overruled is in the trash.
    if (when === 'before') laptop.do((store) => store.restoreFromTrash(store.trash[0]?.id ?? ''));
    laptop.do((store) => store.fillLocalSeries());
    await run(laptop);
    await run(phone);
    const read = (store: PlanStore) => store.events.map((event) => [event.date, event.description]).sort();
    for (const device of [laptop, phone]) {
      expect(device.do(read)).toEqual([
        [date, null],
        [addDays(date, 1), 'Bring the score'],
      ]);
    }
  },
);

test('a device that has lost its plan takes that of the account, and doesn’t clear it', async () => {
  const ann = await somebody();
  const browser = new Browser();
  const laptop = await deviceOf(ann, browser);
  add(laptop, 'Milk');
  laptop.do((store) => store.updateSettings({ workStart: '07:00' }));
  await run(laptop);
  laptop.tab.close();
  await new Tab(browser).run(() => new DeviceRepository().clear());
  const fresh = await PlanPage.open(browser);
  add(fresh, 'Bread');
  fresh.do((store) => store.updateSettings({ displayName: 'Ann' }));
  await fresh.started;
  await run(fresh);
  const { doc } = await rowOf(ann);
  expect(titlesIn(doc)).toEqual(expect.arrayContaining(['Milk', 'Bread']));
  expect(doc.settings).toMatchObject({ workStart: '07:00', displayName: 'Ann' });
});

/**
 * Kills a browser before it has written the latest changes of its `localStorage` to the disk. `stored` is the content
 * on the disk.
 */
function kill({ tab }: PlanPage, stored: ReadonlyMap<string, string>): Browser {
  tab.browser.kill(stored);
  return tab.browser;
}

test('an edit that was saved right before the browser was killed reaches the account', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  add(laptop, 'Milk');
  await run(laptop);
  const stored = new Map(laptop.tab.browser.stored);
  add(laptop, 'Bread');
  await laptop.do((store) => store.flush());
  const browser = kill(laptop, stored);
  add(phone, 'Tea');
  await run(phone);
  const next = await PlanPage.open(browser);
  await next.started;
  await run(next);
  expect(titlesIn((await rowOf(ann)).doc)).toEqual(expect.arrayContaining(['Milk', 'Bread', 'Tea']));
});

test('after the browser was killed, the account’s version is still known, so that edits on both sides are kept', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  const stored = new Map(laptop.tab.browser.stored);
  for (const title of ['Milk', 'Bread']) {
    add(phone, title);
    await run(phone);
    await run(laptop);
  }
  laptop.do((store) => store.updateSettings({ workStart: '07:00' }));
  await laptop.do((store) => store.flush());
  const browser = kill(laptop, stored);
  phone.do((store) => store.updateSettings({ theme: 'night' }));
  await run(phone);
  const next = await PlanPage.open(browser);
  await next.started;
  await run(next);
  expect((await rowOf(ann)).doc.settings).toMatchObject({ workStart: '07:00', theme: 'night' });
});

test('after the browser was killed, it recognises its last write even with another device id, and keeps later edits', async () => {
  syncOnlyWhenTold();
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const { workStart } = laptop.store.data.settings;
  laptop.do((store) => store.updateSettings({ workStart: '07:00' }));
  standIn.faults.add({ fault: 'lost-answer', method: 'PATCH', times: 1 });
  await run(laptop);
  laptop.do((store) => store.updateSettings({ workStart }));
  await laptop.do((store) => store.flush());
  const stored = new Map(laptop.tab.browser.stored);
  const name = laptop.do((_, sync) => sync.deviceId);
  stored.set(syncMetaKey, stored.get(syncMetaKey)?.replace(name, 'dev-other') ?? '');
  const next = await PlanPage.open(kill(laptop, stored));
  await next.started;
  await run(next);
  expect((await rowOf(ann)).doc.settings).toMatchObject({ workStart });
});

test('while the database doesn’t answer, syncing waits for the account’s version, so that edits on both sides are kept', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  const { databases } = laptop.tab.browser;
  databases.failing = 10;
  laptop.do((store) => store.updateSettings({ workStart: '07:00' }));
  await laptop.do((store) => store.flush());
  databases.failing = 0;
  phone.do((store) => store.updateSettings({ theme: 'night' }));
  await run(phone);
  const silence = vi.spyOn(databases, 'open').mockReturnValue({} as IDBOpenDBRequest);
  await run(laptop);
  silence.mockRestore();
  await run(laptop);
  expect((await rowOf(ann)).doc.settings).toMatchObject({ workStart: '07:00', theme: 'night' });
});

test('a plan that was saved while the database couldn’t be read still knows which version it is based on', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  const { databases } = laptop.tab.browser;
  databases.failing = 10;
  const silence = vi.spyOn(databases, 'open').mockReturnValue({} as IDBOpenDBRequest);
  laptop.do((store) => store.updateSettings({ workStart: '07:00' }));
  await laptop.do((store) => store.flush());
  databases.failing = 0;
  silence.mockRestore();
  phone.do((store) => store.updateSettings({ theme: 'night' }));
  await run(phone);
  await run(laptop);
  expect((await rowOf(ann)).doc.settings).toMatchObject({ workStart: '07:00', theme: 'night' });
});

test('somebody who signed in right before the browser was killed finds their edits, and the previous person doesn’t', async () => {
  const [ann, bob] = [await somebody(), await somebody()];
  const laptop = await deviceOf(ann);
  add(laptop, 'Ann’s');
  await run(laptop);
  const stored = new Map(laptop.tab.browser.stored);
  laptop.signOut();
  await laptop.signIn(bob.email, password);
  add(laptop, 'Bob’s');
  await laptop.do((store) => store.flush());
  const next = await PlanPage.open(kill(laptop, stored));
  await next.started;
  expect(stateOf(next)).toBe('signed-out');
  await next.signIn(bob.email, password);
  expect(titlesIn((await rowOf(bob)).doc)).toContain('Bob’s');
  next.signOut();
  await next.signIn(ann.email, password);
  expect(titles(next)).toContain('Ann’s');
  expect(titles(next)).not.toContain('Bob’s');
});

test('deleted records stay deleted when another device has continued from a write that got no answer', async () => {
  syncOnlyWhenTold();
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  add(laptop, 'Milk');
  laptop.do((store) => store.saveFilter('Soon', 'soon'));
  standIn.faults.add({ fault: 'lost-answer', method: 'PATCH', times: 1 });
  await run(laptop);
  await run(phone);
  add(phone, 'Bread');
  await run(phone);
  laptop.do((store) => store.deleteFilter(store.data.filters[0]?.id ?? ''));
  await run(laptop);
  await run(phone);
  for (const page of [laptop, phone]) {
    expect(titles(page)).toEqual(expect.arrayContaining(['Milk', 'Bread']));
    expect(page.store.data.filters).toEqual([]);
  }
});

test('a device that couldn’t store the account’s version doesn’t assume an older one', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  phone.do((store) => store.saveFilter('Soon', 'soon'));
  await run(phone);
  laptop.tab.browser.databases.failing = 5;
  await run(laptop);
  expect(detailOf(laptop)).toMatch(/^Sync stopped/);
  await vi.waitFor(async () => {
    await run(laptop);
    expect(stateOf(laptop)).toBe('synced');
  });
  laptop.do((store) => store.deleteFilter(store.data.filters[0]?.id ?? ''));
  add(phone, 'Milk');
  await run(phone);
  await run(laptop);
  await run(phone);
  for (const page of [laptop, phone]) {
    expect(titles(page)).toContain('Milk');
    expect(page.store.data.filters).toEqual([]);
  }
});

test('edits that the device has no room for reach the account, and are merged with those of others', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  const peeks = vi.spyOn(BackendClient.prototype, 'peekRev');
  const full = vi.spyOn(DeviceRepository.prototype, 'save').mockRejectedValue(new Error('No room'));
  add(laptop, 'Milk');
  await run(laptop);
  expect([stateOf(laptop), laptop.store.saveError]).toEqual(['synced', 'No room']);
  expect(peeks.mock.calls.length).toBeLessThan(5);
  expect(titlesIn((await rowOf(ann)).doc)).toContain('Milk');

  add(laptop, 'Bread');
  full.mockRestore();
  add(phone, 'Tea');
  await run(phone);
  await run(laptop);
  for (const list of [titles(laptop), titlesIn((await rowOf(ann)).doc)]) {
    expect(list).toEqual(expect.arrayContaining(['Milk', 'Bread', 'Tea']));
  }
});

test('a merge on a device without room keeps what was edited there before it and meanwhile', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  add(phone, 'Tea');
  await run(phone);
  let isMerging = false;
  vi.spyOn(DeviceRepository.prototype, 'save').mockImplementation(async ({ originText }) => {
    if (originText && !isMerging) add(laptop, 'Bread');
    isMerging ||= originText !== undefined;
    throw new DOMException('The disk is full', 'QuotaExceededError');
  });
  add(laptop, 'Milk');
  await run(laptop);
  expect(isMerging).toBe(true);
  for (const list of [titles(laptop), titlesIn((await rowOf(ann)).doc)]) {
    expect(list).toEqual(expect.arrayContaining(['Milk', 'Bread', 'Tea']));
  }
});

test('if the database doesn’t answer, this isn’t taken for a plan that was never synced', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const phone = await deviceOf(ann);
  phone.do((store) => store.updateSettings({ theme: 'night' }));
  await run(phone);
  laptop.do((store) => store.updateSettings({ workStart: '07:00' }));
  await laptop.do((store) => store.flush());
  const opening = vi.spyOn(laptop.tab.browser.databases, 'open').mockReturnValue({} as IDBOpenDBRequest);
  await run(laptop);
  opening.mockRestore();
  await run(laptop);
  expect((await rowOf(ann)).doc.settings).toMatchObject({ workStart: '07:00', theme: 'night' });
});

test('a plan that was saved by a newer build stops syncing and changes nothing', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const { rev, doc } = await rowOf(ann);
  await ann.ask('PATCH', '/rest/v1/orvane_store?rev=gt.-1', {
    rev: rev + 1,
    doc: { ...doc, version: 27, tasks: [] },
  });
  add(laptop, 'Milk');
  await run(laptop);
  expect(detailOf(laptop)).toContain('Sync stopped: A newer version of Orvane');
  expect(titles(laptop)).toContain('Milk');
  expect((await rowOf(ann)).rev).toBe(rev + 1);
});

test('when the backend ends a session, the plan stays on the device and is synced after the next sign-in', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const soon = () => laptop.do(() => Math.floor(Date.now() / 1000)) + 30;

  changeSession(laptop, { expiresAt: soon() });
  const refreshToken = () => laptop.do((_, sync) => sync.sessionNow?.refreshToken);
  const before = refreshToken();
  await Promise.all([1, 2].map(() => laptop.do((_, sync) => sync.accessToken())));
  expect(refreshToken()).not.toBe(before);
  expect(laptop.do((_, sync) => sync.hasSession)).toBe(true);

  add(laptop, 'Milk');
  changeSession(laptop, { expiresAt: soon(), refreshToken: 'used' });
  standIn.faults.add({ fault: 'no-answer', at: 'refresh_token', times: 1 });
  await run(laptop);
  expect(stateOf(laptop)).toBe('offline');
  await run(laptop);
  expect(detailOf(laptop)).toBe('Signed out. Sign in again to sync — everything on this device is kept.');
  expect(titles(laptop)).toContain('Milk');
  // The form for signing in must also be there if the network only comes back later.
  standIn.faults.add({ fault: 'no-answer', at: 'settings', times: 1 });
  expect(await laptop.do((_, sync) => sync.emailEnabled())).toBe(true);
  await laptop.signIn(ann.email, password);
  expect(titlesIn((await rowOf(ann)).doc)).toContain('Milk');
});

test('a device whose clock is a year ahead says so until it is set, and removes nothing as too old', async () => {
  syncOnlyWhenTold();
  const ann = await somebody();
  const phone = await deviceOf(ann);
  const drop = (page: PlanPage, title: string) =>
    page.do((store) => store.deleteTask(store.data.tasks.find((task) => task.title === title)?.id ?? ''));
  for (const title of ['Milk', 'Bread']) add(phone, title);
  phone.do((store) => store.logTime({ title: 'Garden', day: todayKey(), minutes: 30 }));
  drop(phone, 'Milk');
  await run(phone);

  const browser = new Browser(365 * 86_400_000);
  const laptop = await deviceOf(ann, browser);
  const says = () => laptop.do((_, sync) => sync.facts.clockOff);
  expect(says()).toBe('a year ahead');
  laptop.do((store) => store.sweepActivity());
  drop(laptop, 'Bread');
  await run(laptop);
  Object.assign(browser, { clockError: 0 });
  await run(laptop);
  expect(says()).toBeUndefined();

  await run(phone);
  const { trash = [], activity = [] } = phone.store.data;
  expect(trash.map(({ title }) => title).sort()).toEqual(['Bread', 'Milk']);
  expect(activity.map(({ title }) => title)).toContain('Garden');
});

test('every visit says that the session has ended, and that some changes are only here, until somebody signs in', async () => {
  const ann = await somebody();
  const browser = new Browser();
  const laptop = await deviceOf(ann, browser);
  add(laptop, 'Milk');
  changeSession(laptop, { expiresAt: 0, refreshToken: 'ended' });
  await run(laptop);
  const saysOf = (page: PlanPage) => [detailOf(page), page.do((_, sync) => sync.hasUnsynced)];
  const says = [expect.stringContaining('igned out'), true];
  expect(saysOf(laptop)).toEqual(says);
  laptop.tab.close();
  for (const _ of ['the next day', 'a week later']) {
    const page = await PlanPage.open(browser);
    expect([...saysOf(page), titles(page).includes('Milk')]).toEqual([...says, true]);
    page.tab.close();
  }
  const own = await PlanPage.open(browser);
  await own.signIn(ann.email, password);
  expect(titlesIn((await rowOf(ann)).doc)).toContain('Milk');
  own.signOut();
  expect(detailOf(await PlanPage.open(browser))).not.toContain('igned out');
});

test('nobody is signed out because a renewal was lost, something else answered it, or a clock was wrong', async () => {
  syncOnlyWhenTold();
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const renewal = 'refresh_token';
  const strange = [
    { fault: 'lost-answer' },
    { fault: 403 },
    { fault: 409, body: { msg: 'Too many renewals of this session' } },
    { fault: 200, body: {} },
  ] as const;
  for (const fault of strange) {
    changeSession(laptop, { expiresAt: 1 });
    standIn.faults.add({ ...fault, at: renewal, times: 1 });
    await run(laptop);
    expect([fault, stateOf(laptop)]).not.toEqual([fault, 'synced']);
    await run(laptop);
    expect([fault, stateOf(laptop)]).toEqual([fault, 'synced']);
  }

  // Another tab has renewed it, but this one hasn't heard of that yet.
  changeSession(laptop, { expiresAt: 1 });
  const { refreshToken } = laptop.do((_, sync) => sync.sessionNow) ?? expect.fail();
  changeSession(laptop, { refreshToken: 'used' });
  vi.spyOn(BackendClient.prototype, 'refresh').mockImplementationOnce(async () => {
    changeSession(laptop, { refreshToken });
    throw new SupabaseError('Invalid Refresh Token: Already Used', 400);
  });
  await run(laptop);
  expect(stateOf(laptop)).toBe('synced');

  // The clock was set back, so that the token seems to be valid although it has expired.
  const outdated = { accessToken: 'expired' };
  changeSession(laptop, outdated);
  await run(laptop);
  expect(stateOf(laptop)).toBe('synced');
  changeSession(laptop, outdated);
  expect(await laptop.do((_, sync) => sync.rest('GET', 'shares?select=id'))).toEqual([]);
});

test('an account with a second step syncs after its code was entered, and the second step can be turned off', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const tablet = await deviceOf(ann);
  let factor = await laptop.do((_, sync) => sync.startTwoStep());
  // Codes are created outside the simulated tabs, because their clock runs too fast for the backend.
  const withCode = async <T>(page: PlanPage, work: (sync: PlanPage['sync'], code: string) => T) => {
    const code = await codeOf(factor.secret);
    return page.do((_, sync) => work(sync, code));
  };
  const confirm = () =>
    withCode(laptop, (sync, code) => sync.confirmTwoStep(factor.id, code.replace(/^.../, '$& ')));
  await confirm();
  // Somebody who didn't get the answer adds the app again, and continues with its new codes.
  factor = await laptop.do((_, sync) => sync.startTwoStep());
  await confirm();
  add(laptop, 'Milk');
  await run(laptop);
  expect(stateOf(laptop)).toBe('synced');

  await run(tablet);
  expect(tablet.do((_, sync) => sync.needsSecondStep)).toBe(true);
  changeSession(laptop, { expiresAt: 1, refreshToken: 'used' });
  await run(laptop);
  await laptop.signIn(ann.email, password);
  expect(laptop.do((_, sync) => sync.needsSecondStep)).toBe(true);

  const phone = await deviceOf(ann);
  expect(phone.do((_, sync) => sync.needsSecondStep)).toBe(true);
  expect(titles(phone)).not.toContain('Milk');
  await expect(phone.do((_, sync) => sync.verifySecondStep('000000'))).rejects.toThrow('Invalid TOTP');
  await withCode(phone, (sync, code) => sync.verifySecondStep(code));
  expect(phone.do((_, sync) => sync.needsSecondStep)).toBe(false);
  expect(titles(phone)).toContain('Milk');

  await withCode(phone, (sync, code) => sync.stopTwoStep(code));
  expect(await phone.do((_, sync) => sync.twoStepOn())).toBe(false);
  await phone.do((_, sync) => sync.stopTwoStep('nothing to stop'));
});

test('the device on which the password is changed keeps its permissions, and others find out that they are signed out', async () => {
  const ann = await somebody();
  const phone = await deviceOf(ann);
  const register = (page: PlanPage) =>
    page.do((_, sync) => sync.rest('POST', 'rpc/register_press_device', {}));
  await phone.do((_, sync) => sync.changePassword('meadow88'));
  expect(await register(phone)).toHaveLength(64);

  await ann.ask('POST', '/auth/v1/recover', { email: ann.email });
  const code = await ann.readCode();
  const tablet = await PlanPage.open(new Browser());
  await tablet.do((_, sync) => sync.resetPassword(ann.email, code, 'meadow99'));
  expect(await register(tablet)).toHaveLength(64);
  await expect(register(phone)).rejects.toThrow('This session has ended');
  expect([tablet, phone].map((page) => page.do((_, sync) => sync.hasSession))).toEqual([true, false]);
});

test('codes aren’t required if the answer to the first code was lost', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const lost = await laptop.do((_, sync) => sync.startTwoStep());
  const code = await codeOf(lost.secret);
  standIn.faults.add({ fault: 'lost-answer', at: `${lost.id}/verify`, times: 1 });
  await expect(laptop.do((_, sync) => sync.confirmTwoStep(lost.id, code))).rejects.toThrow();

  // The person was told that it had failed, and has deleted the entry in the app.
  const phone = await deviceOf(ann);
  add(phone, 'Milk');
  await run(phone);
  expect([phone.do((_, sync) => sync.needsSecondStep), stateOf(phone)]).toEqual([false, 'synced']);
  expect(await phone.do((_, sync) => sync.twoStepOn())).toBe(false);

  const factor = await phone.do((_, sync) => sync.startTwoStep());
  const first = await codeOf(factor.secret);
  await phone.do((_, sync) => sync.confirmTwoStep(factor.id, first));
  expect(await phone.do((_, sync) => sync.twoStepOn())).toBe(true);
  const tablet = await deviceOf(ann);
  expect(tablet.do((_, sync) => sync.needsSecondStep)).toBe(true);
});

test('the second step is on when the backend has said so, and a sign-in without a code doesn’t remove it before', async () => {
  const ann = await somebody();
  const laptop = await deviceOf(ann);
  const { id, secret } = await laptop.do((_, sync) => sync.startTwoStep());
  const code = await codeOf(secret);
  standIn.faults.add({ fault: 'no-answer', at: 'settle_two_step', times: 1 });
  await expect(laptop.do((_, sync) => sync.confirmTwoStep(id, code))).rejects.toThrow('isn’t on yet');

  const phone = await deviceOf(ann);
  expect(await phone.do((_, sync) => sync.twoStepOn())).toBe(false);
  expect(await laptop.do((_, sync) => sync.twoStepOn())).toBe(true);
  expect((await deviceOf(ann)).do((_, sync) => sync.needsSecondStep)).toBe(true);
});

test('an app that the person has decided against never comes in force, even without an answer', async () => {
  const decideAgainst = async (fault: 'no-answer' | 'lost-answer', at = 'settle_two_step') => {
    const ann = await somebody();
    const laptop = await deviceOf(ann);
    const { id, secret } = await laptop.do((_, sync) => sync.startTwoStep());
    const code = await codeOf(secret);
    standIn.faults.add({ fault, at, times: 1 });
    await expect(laptop.do((_, sync) => sync.confirmTwoStep(id, code))).rejects.toThrow();
    if (at !== 'verify') standIn.faults.add({ fault: 'no-answer', at: id, method: 'DELETE', times: 1 });
    await laptop.do((_, sync) => sync.cancelTwoStep(id));
    return { ann, laptop };
  };
  for (const fault of ['no-answer', 'lost-answer'] as const) {
    const { ann, laptop } = await decideAgainst(fault);
    laptop.tab.close();
    const later = await PlanPage.open(laptop.tab.browser);
    await later.started;
    expect([fault, await later.do((_, sync) => sync.twoStepOn())]).toEqual([fault, false]);
    expect((await deviceOf(ann)).do((_, sync) => sync.needsSecondStep)).toBe(false);
  }
  const { ann, laptop } = await decideAgainst('lost-answer');
  laptop.do((_, sync) => sync.signOut());
  const factors = async () => (await ann.ask('GET', '/auth/v1/user')).body.factors;
  await vi.waitFor(async () => expect(await factors()).toEqual([]));

  // The backend asks for a code before it changes a password, as soon as it has accepted the first one.
  const other = await decideAgainst('lost-answer', 'verify');
  await other.laptop.do((_, sync) => sync.changePassword('meadow88'));
});

test('tokens in the address are only accepted if this tab has sent the person to Google, and never replace another account', async () => {
  const [ann, bob] = [await somebody(), await somebody()];
  const openWith = async (wasSent: boolean, browser = new Browser(), { token, refreshToken } = ann) => {
    const hash = `#access_token=${token}&refresh_token=${refreshToken}&expires_in=3600`;
    vi.stubGlobal('location', { hash, pathname: '/', search: '?a', hostname: 'localhost' });
    vi.stubGlobal('history', { replaceState: vi.fn() });
    const page = await PlanPage.open(browser, (sync) => wasSent && sync.beginGoogle());
    await page.started;
    expect(history.replaceState).toHaveBeenCalledWith(null, '', '/?a');
    vi.stubGlobal('location', undefined);
    return page.do((_, { email, refusedGoogle }) => [email, refusedGoogle]);
  };
  expect(await openWith(false)).toEqual([undefined, undefined]);
  expect(await openWith(true)).toEqual([ann.email, undefined]);
  const { browser } = (await deviceOf(bob)).tab;
  expect(await openWith(true, browser)).toEqual([bob.email, ann.email]);
  const ended = (person: Visitor) =>
    vi.waitFor(async () => expect((await person.ask('GET', '/auth/v1/user')).status).toBe(401));
  await ended(ann);
  const renewal = { refresh_token: ann.refreshToken };
  expect((await ann.ask('POST', '/auth/v1/token?grant_type=refresh_token', renewal)).status).toBe(400);

  // Google's sign-in has created an account for an address that had none, which nobody wanted.
  const stray = new Visitor(standIn, 'wrong-address@example.com');
  await stray.comeFromGoogle();
  expect(await openWith(true, browser, stray)).toEqual([bob.email, stray.email]);
  await ended(stray);
  expect((await ann.signIn()).status).toBe(200);
});

test('somebody who leaves for Google before the application has started is still expected back', async () => {
  const page = await PlanPage.open(new Browser(), (sync) => sync.beginGoogle());
  await page.started;
  expect(page.do(tookFreshOauthStart)).toBe(true);
});

test('a backend that is killed while writing has lost nothing when it is running again', async () => {
  // It logs errors for the interrupted requests.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const folder = await mkdtemp(join(tmpdir(), 'orvane-killed-'));
  let mortal = await startStandIn({ folder });
  const { url } = mortal;
  buildConfig.backendUrl = url;
  try {
    const ann = await Visitor.arrive(mortal, 'ann@example.com');
    const laptop = await deviceOf(ann);
    const phone = await deviceOf(ann);
    add(laptop, 'Milk');
    add(phone, 'Bread');
    const cycles = [run(laptop), run(phone)];
    await new Promise((done) => setTimeout(done, 15));
    await mortal.close();
    await Promise.all(cycles);
    mortal = await startStandIn({ folder, port: Number(new URL(url).port) });
    for (const page of [laptop, phone, laptop]) await run(page);
    const everywhere = [titles(laptop), titles(phone), titlesIn((await rowOf(ann)).doc)];
    for (const found of everywhere) expect(found).toEqual(expect.arrayContaining(['Milk', 'Bread']));
  } finally {
    buildConfig.backendUrl = standIn.url;
    await mortal.close();
    await rm(folder, { recursive: true, force: true });
  }
});
