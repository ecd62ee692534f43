import { expect, onTestFinished, test, vi } from 'vitest';
import { Browser, openBrowsers } from '#kit/browsers.ts';
import { PlanPage } from '#kit/plan-page.ts';
import { DeviceRepository } from '#store/device-repository.ts';
import { RecentDatabase } from '#store/recent-changes.ts';

/** Calls a function as soon as the next save is on the device, before its tab is notified. */
function afterNextSave(work: () => void): void {
  const { save } = DeviceRepository.prototype;
  const spy = vi.spyOn(DeviceRepository.prototype, 'save');
  onTestFinished(() => spy.mockRestore());
  spy.mockImplementationOnce(async function (this: DeviceRepository, ...given) {
    const outcome = await save.apply(this, given);
    work();
    return outcome;
  });
}

/** Waits until the database has the latest changes of all tabs. */
async function recentIsWritten({ databases }: Browser): Promise<void> {
  await Promise.resolve();
  await vi.waitFor(() => expect(databases.isWriting('orvane.recent')).toBe(false));
}

const titles = (page: PlanPage) => page.do(({ data }) => data.tasks.map(({ title }) => title));

test('a tab that is closed while saving, and one that doesn’t know about that save, lose nothing of each other', async () => {
  openBrowsers(20);
  const browser = new Browser();
  const [first, second] = [await PlanPage.open(browser), await PlanPage.open(browser)];
  // The text is stored, but the other tab isn't notified.
  afterNextSave(() => first.tab.close({ crash: true }));
  first.do((store) => store.addTask('Milk'));
  await vi.waitFor(() => expect(first.tab.closed).toBe(true));
  second.do((store) => store.addTask('Bread'));
  await vi.waitFor(() => expect(second.store.hasUnsaved).toBe(false));
  for (const page of [second, await PlanPage.open(browser)]) {
    expect(titles(page)).toEqual(expect.arrayContaining(['Milk', 'Bread']));
  }
});

test.each(['closed tab', 'killed browser'])('the next tab gets all that a %s couldn’t save', async (gone) => {
  openBrowsers(20);
  const browser = new Browser();
  const { tab, store } = await PlanPage.open(browser);
  tab.run(() => {
    store.stopSaving();
    store.addTask('Milk');
  });
  tab.leave();
  await recentIsWritten(browser);
  const before = new Map(browser.stored);
  tab.run(() => store.updateSettings({ displayName: 'Ann' }));
  if (gone === 'closed tab') {
    tab.close();
  } else {
    await recentIsWritten(browser);
    browser.kill(before);
  }
  const next = await PlanPage.open(browser);
  expect(titles(next)).toContain('Milk');
  expect(next.store.data.settings.displayName).toBe('Ann');
});

test('what a closing tab keeps takes no room in local storage that others need', async () => {
  openBrowsers(20);
  const browser = new Browser();
  const { tab, store } = await PlanPage.open(browser);
  const size = () => [...browser.stored.values()].join().length;
  const before = size();
  tab.run(() => {
    store.stopSaving();
    store.updateTask('t-start-first', { title: 'Milk' });
  });
  tab.leave();
  tab.run(() => store.updateTask('t-start-first', { title: 'Bread', note: 'x'.repeat(2_000_000) }));
  await recentIsWritten(browser);
  tab.close();
  expect(size() - before).toBeLessThan(1_000_000);
  // What was kept there before is older than what the database has.
  expect(titles(await PlanPage.open(browser))).toContain('Bread');
});

test('a tab that was only hidden removes what it kept for its end as soon as it is saved', async () => {
  openBrowsers(20);
  const browser = new Browser();
  const page = await PlanPage.open(browser);
  page.do((store) => store.addTask('Milk'));
  page.tab.leave();
  const kept = () => [...browser.stored.values()].join();
  expect(kept()).toContain('Milk');
  await vi.waitFor(() => expect(kept()).not.toContain('Milk'));
  expect(page.store.hasUnsaved).toBe(false);
});

test('what was taken back after a tab was hidden stays so, also if the tab is still saving when it is gone', async () => {
  openBrowsers(20);
  const browser = new Browser();
  const { tab, store } = await PlanPage.open(browser);
  const saving = vi.spyOn(DeviceRepository.prototype, 'save').mockReturnValue(new Promise(() => {}));
  tab.run(() => store.addTask('Milk'));
  await vi.waitFor(() => expect(saving).toHaveBeenCalled());
  tab.run(() => store.updateSettings({ displayName: 'Ann' }));
  tab.leave();
  tab.run(() => store.updateSettings({ displayName: '' }));
  await recentIsWritten(browser);
  tab.close({ crash: true });
  saving.mockRestore();
  const next = await PlanPage.open(browser);
  expect(titles(next)).toContain('Milk');
  expect(next.store.data.settings.displayName).toBe('');
});

test('where the plan is saved in local storage, a closing tab leaves it the room', async () => {
  openBrowsers(20);
  const browser = new Browser();
  vi.spyOn(browser.databases, 'open').mockImplementation(() => {
    throw new Error('There is no database.');
  });
  const page = await PlanPage.open(browser);
  page.do((store) => store.addTask('Milk'));
  page.tab.close();
  expect([...browser.stored.keys()].filter((key) => key.startsWith('orvane.recent'))).toEqual([]);
  expect(titles(await PlanPage.open(browser))).toContain('Milk');
});

test('a tab that still hears of a save while it is being closed leaves what was done since to the next one', async () => {
  openBrowsers(20);
  const browser = new Browser();
  const page = await PlanPage.open(browser);
  afterNextSave(() => {
    page.do((store) => store.addTask('Bread'));
    page.tab.leave();
    setImmediate(() => page.tab.close({ crash: true }));
  });
  page.do((store) => store.addTask('Milk'));
  await vi.waitFor(() => expect(page.tab.closed).toBe(true));
  expect(titles(await PlanPage.open(browser))).toEqual(expect.arrayContaining(['Milk', 'Bread']));
});

test('what a closed tab couldn’t save appears in the other tabs', async () => {
  openBrowsers(20);
  const browser = new Browser();
  const [first, second] = [await PlanPage.open(browser), await PlanPage.open(browser)];
  first.do((store) => store.addTask('Milk'));
  first.tab.close();
  await vi.waitFor(() => expect(titles(second)).toContain('Milk'));
  await vi.waitFor(() => expect(second.store.hasUnsaved).toBe(false));
  expect(titles(second).filter((title) => title === 'Milk')).toHaveLength(1);
  expect(await second.do(() => new RecentDatabase().readAll())).toEqual(new Map());
  expect([...browser.stored.values()].join()).not.toContain('Milk');
});

test('changes that another tab has already taken in while they were being saved aren’t applied twice', async () => {
  openBrowsers();
  const browser = new Browser();
  const first = await PlanPage.open(browser);
  const write = (note: string) =>
    first.do((store) => store.updateTask(store.data.tasks[0]?.id ?? '', { note }));
  // The tab only notices the other save when it saves itself.
  first.tab.setHidden(true);
  write('Mil');
  await Promise.resolve();
  const second = await PlanPage.open(browser);
  write('Milk');
  await first.do((store) => store.flush());
  await second.do((store) => store.catchUp?.());
  for (const { store } of [first, second]) expect(store.data.tasks[0]?.note).toBe('Milk');
});

test.each(['fails', 'fails and can’t be read'])(
  'while the database %s, a killed browser neither loses saved changes nor brings back older ones',
  async (fault) => {
    openBrowsers(20);
    const browser = new Browser();
    const add = async (page: PlanPage, title: string) => {
      page.do((store) => store.addTask(title));
      await page.do((store) => store.flush());
      // By then, the record of the latest changes is deleted, unless it is still needed.
      await new Promise((done) => setTimeout(done, 100));
    };
    const page = await PlanPage.open(browser);
    const before = new Map(browser.stored);
    const since: Map<string, string>[] = [];
    const set = vi.spyOn(browser.stored, 'set').mockImplementation((key, value) => {
      Map.prototype.set.call(browser.stored, key, value);
      since.push(new Map(browser.stored));
      return browser.stored;
    });
    browser.databases.failing = 3;
    const open = vi.spyOn(browser.databases, 'open');
    if (fault !== 'fails') open.mockReturnValue({} as IDBOpenDBRequest);
    await add(page, 'Milk');
    open.mockRestore();
    set.mockRestore();
    expect([...(since.at(-1)?.values() ?? [])].join()).toContain('Milk');
    browser.kill(before);
    const second = await PlanPage.open(browser);
    expect(titles(second)).toContain('Milk');

    await add(second, 'Bread');
    for (const written of since) {
      browser.kill(written);
      expect(titles(await PlanPage.open(browser))).toEqual(expect.arrayContaining(['Milk', 'Bread']));
    }
  },
);

test('a tab that is opened while the database fails keeps what a killed browser needs', async () => {
  openBrowsers(20);
  const browser = new Browser();
  const page = await PlanPage.open(browser);
  const before = new Map(browser.stored);
  browser.databases.failing = 10;
  page.do((store) => store.addTask('Milk'));
  await page.do((store) => store.flush());
  page.tab.close({ crash: true });
  expect(titles(await PlanPage.open(browser))).toContain('Milk');
  browser.databases.failing = 0;
  browser.kill(before);
  expect(titles(await PlanPage.open(browser))).toContain('Milk');
});

test('changes that a closed tab had saved aren’t applied again over later ones', async () => {
  // The others notice at once that the tab was closed, and check a second later what it has left.
  openBrowsers(2);
  const browser = new Browser();
  const [first, second, third] = [
    await PlanPage.open(browser),
    await PlanPage.open(browser),
    await PlanPage.open(browser),
  ];
  afterNextSave(() => first.tab.close());
  const name = () => third.do(({ data }) => data.settings.displayName);
  first.do((store) => store.updateSettings({ displayName: 'Ann' }));
  await vi.waitFor(() => expect(first.tab.closed).toBe(true));
  await second.do((store) => store.flush());
  second.do((store) => store.updateSettings({ displayName: 'Ben' }));
  await second.do((store) => store.flush());
  await vi.waitFor(() => expect(name()).toBe('Ben'));
  second.tab.close({ crash: true });
  await vi.waitFor(
    async () => expect(await third.do(() => new RecentDatabase().readAll())).toEqual(new Map()),
    5_000,
  );
  expect(name()).toBe('Ben');
});

test('a hidden tab takes in the changes of others when it becomes visible, or before it does something itself', async () => {
  openBrowsers(20);
  const browser = new Browser();
  const [first, hidden, acting] = [
    await PlanPage.open(browser),
    await PlanPage.open(browser),
    await PlanPage.open(browser),
  ];
  for (const { tab } of [hidden, acting]) tab.setHidden(true);
  for (const title of ['Milk', 'Bread']) {
    first.do((store) => store.addTask(title));
    await vi.waitFor(() => expect(first.store.hasUnsaved).toBe(false));
  }
  await new Promise((done) => setTimeout(done, 50));
  expect([titles(hidden), titles(acting)]).not.toContainEqual(expect.arrayContaining(['Milk']));
  hidden.tab.setHidden(false);
  await acting.do((store) => store.catchUp?.());
  await vi.waitFor(() => expect(titles(hidden)).toEqual(titles(first)));
  expect(titles(acting)).toEqual(titles(first));
});

test('a tab beside one with a newer version doesn’t overwrite its plan, and leaves it the text that was typed here', async () => {
  openBrowsers(20);
  const browser = new Browser();
  const [old, newer] = [await PlanPage.open(browser), await PlanPage.open(browser)];
  const stored = () =>
    newer.do(async () => {
      const found = await new DeviceRepository().load();
      return found.kind === 'data' ? found.data : undefined;
    });
  newer.do((store) => store.replaceAll({ ...store.data, version: 27 }));
  await newer.do((store) => store.flush());
  expect((await stored())?.version).toBe(27);
  await vi.waitFor(() => expect(old.store.isOutdated).toBe(true));

  old.do((store) => store.addTask('Milk'));
  await old.do((store) => store.flush());
  expect([old.store.saveError, (await stored())?.version]).toEqual([undefined, 27]);
  expect(titles(newer)).not.toContain('Milk');
  await expect(PlanPage.open(browser)).rejects.toThrow('A newer version of Orvane saved this plan.');
  const written = await newer.do(() => new RecentDatabase().readAll());
  expect(JSON.stringify([...written.values()])).toContain('Milk');
});
