import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { PlanSaver } from '#kit/plan-saver.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { testRepository } from '#kit/repository-cases.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { DeviceRepository } from './device-repository.ts';
import { changeTexts, openPlanDatabase } from './plan-database.ts';

const planKey = 'orvane.data.v1';
const markerKey = 'orvane.data.v1.inLocalStorage';

const planWith = (title: string): PlanDocument => makePlan({ tasks: [makeTask(title)] });
const foundPlan = (data: PlanDocument) => expect.objectContaining({ kind: 'data', data });
const found = (title: string) => foundPlan(planWith(title));

async function withDatabase<T>(work: (database: IDBDatabase) => Promise<T>): Promise<T> {
  const database = await openPlanDatabase();
  if (!database) throw new Error('The browser has no database');
  return await work(database).finally(() => database.close());
}

const plantInDatabase = (text: string) =>
  withDatabase((database) => changeTexts(database, (texts) => texts.put(text, 'data')));

function storedTexts(): Promise<string[]> {
  return withDatabase(
    (database) =>
      new Promise((resolve) => {
        const reading = database.transaction('kv').objectStore('kv').getAll();
        reading.onsuccess = () => resolve(reading.result);
      }),
  );
}

const storedTitles = async (): Promise<string[]> =>
  (await storedTexts()).flatMap((text) => JSON.parse(text).tasks?.[0].title ?? []);

const visit = () => PlanSaver.open(new DeviceRepository());

beforeEach(async () => {
  localStorage.clear();
  await withDatabase((database) => changeTexts(database, (texts) => texts.clear()));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  localStorage.clear();
});

const refuseWorkers = () => vi.stubGlobal('Worker', undefined);

describe('in the database, by a worker', () => {
  testRepository(() => new DeviceRepository(), plantInDatabase);
});

describe('in the database, where workers are refused', () => {
  beforeEach(refuseWorkers);
  testRepository(() => new DeviceRepository(), plantInDatabase);
});

describe('in local storage, where there is no database', () => {
  beforeEach(() => vi.stubGlobal('indexedDB', undefined));
  testRepository(
    () => new DeviceRepository(),
    async (text) => localStorage.setItem(planKey, text),
  );
});

const full = () => {
  throw new DOMException('The disk is full', 'QuotaExceededError');
};

/** Ways in which a write fails. */
const failures: Record<string, () => void> = {
  'at once': () => vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(full),
  'half-way': () => {
    const { put } = IDBObjectStore.prototype;
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...args) {
      const request = put.apply(this, args);
      this.transaction.abort();
      return request;
    });
  },
  'because the database is closed': () => {
    const { transaction } = IDBDatabase.prototype;
    vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(function (this: IDBDatabase, ...args) {
      this.close();
      return transaction.apply(this, args);
    });
  },
};

test('a tab that can read nothing does not overwrite what another tab has saved', async () => {
  refuseWorkers();
  const page = await visit();
  await page.save(planWith('Old'));
  const mark = 'tab-x.1';
  localStorage.setItem('orvane.data.gen.v1', JSON.stringify({ n: 1, at: '', tab: 'tab-x', mark }));
  vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(full);
  await expect(page.save(planWith('New'))).rejects.toThrow('another tab has saved');
  expect(localStorage.getItem(planKey)).toBeNull();
});

test('a worker writes the plan, and the page itself writes nothing', async () => {
  const page = await visit();
  failures['at once']?.();
  await page.save(planWith('New'));
  vi.restoreAllMocks();
  expect(localStorage.getItem(planKey)).toBeNull();
  expect(await new DeviceRepository().load()).toEqual(found('New'));
});

describe.each(Object.keys(failures))('a database write that fails %s', (kind) => {
  // Without workers the page writes to the database itself, where a test can make that fail.
  beforeEach(refuseWorkers);

  test('leaves the plan in local storage, and the next one goes to the database again', async () => {
    const page = await visit();
    await page.save(planWith('Old'));
    failures[kind]?.();
    await page.save(planWith('New'));
    vi.restoreAllMocks();
    expect(localStorage.getItem(planKey)).toContain('New');
    expect(await page.save(planWith('Newer'))).toBe('saved');

    expect(localStorage.getItem(planKey)).toBeNull();
    expect(await new DeviceRepository().load()).toEqual(found('Newer'));
    expect(await storedTitles()).toEqual(['Newer']);
  });

  test('is reported when local storage is full as well, and the earlier plan stays', async () => {
    const page = await visit();
    await page.save(planWith('Old'));
    failures[kind]?.();
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(full);
    await expect(page.save(planWith('New'))).rejects.toThrow('The disk is full');
    vi.restoreAllMocks();
    expect(await new DeviceRepository().load()).toEqual(found('Old'));
    expect(await page.save(planWith('Newer'))).toBe('saved');
  });
});

test.each([
  ['opened', () => vi.spyOn(IDBFactory.prototype, 'open').mockImplementation(full)],
  ['read', () => vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(full)],
])('a plan in a database that can’t be %s is not taken for a first visit', async (_, breakDatabase) => {
  refuseWorkers();
  await (await visit()).save(planWith('Mine'));
  breakDatabase();
  expect(await new DeviceRepository().load()).toEqual({
    kind: 'unreadable',
    reason: 'storage could not be read',
  });

  // If the person starts afresh all the same, the old plan is set aside once it can be read again.
  await (await visit()).repository.quarantine(undefined);
  expect(await new DeviceRepository().load()).toEqual({ kind: 'empty' });
  await (await visit()).save(planWith('Fresh'));
  vi.restoreAllMocks();
  expect(await new DeviceRepository().load()).toEqual(found('Fresh'));
  expect(await storedTitles()).toContain('Mine');
});

test.each([
  ['', () => {}],
  [', also where a killed browser has forgotten that it has one', () => localStorage.clear()],
])(
  'a database that never answers is neither waited for for ever nor taken for an empty one%s',
  async (_, forget) => {
    await (await visit()).save(planWith('Mine'));
    forget();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    vi.spyOn(IDBFactory.prototype, 'open').mockReturnValue({} as IDBOpenDBRequest);
    const loading = new DeviceRepository().load();
    await vi.advanceTimersByTimeAsync(10_000);
    vi.useRealTimers();
    expect(await loading).toMatchObject({ kind: 'unreadable' });
  },
);

test('a save that hangs in the database is given up, and the plan kept elsewhere', async () => {
  refuseWorkers();
  const page = await visit();
  await page.save(planWith('Old'));
  await withDatabase(async (database) => {
    // While this transaction keeps making requests, no other can begin.
    const texts = database.transaction('kv', 'readwrite').objectStore('kv');
    const goOn = () => {
      texts.get('data').onsuccess = goOn;
    };
    goOn();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const saved = vi.fn();
    void page.save(planWith('New')).then(saved);
    await vi.waitFor(async () => {
      await vi.advanceTimersByTimeAsync(30_000);
      expect(saved).toHaveBeenCalledWith('saved');
    });
    vi.useRealTimers();
    expect(localStorage.getItem(planKey)).toContain('New');
    texts.transaction.abort();
  });
  expect(await new DeviceRepository().load()).toEqual(found('New'));
});

test('copies kept by account sync make way when local storage is full, and nothing else does', async () => {
  vi.stubGlobal('indexedDB', undefined);
  const page = await visit();
  localStorage.setItem('other', 'x'.repeat(1_000_000));
  localStorage.setItem(`${planKey}.kept.2026-01-01`, 'x'.repeat(4_000_000));
  const large = planWith('x'.repeat(2_000_000));
  await page.save(large);
  expect(await new DeviceRepository().load()).toEqual(foundPlan(large));
  expect(localStorage.getItem('other')).toHaveLength(1_000_000);

  await expect(page.save(planWith('x'.repeat(6_000_000)))).rejects.toThrow();
  expect(await new DeviceRepository().load()).toEqual(foundPlan(large));
});

test('an older install’s copy moves into the database, a marked copy even replaces what is there', async () => {
  localStorage.setItem(planKey, JSON.stringify(planWith('Older install')));
  expect(await new DeviceRepository().load()).toEqual(found('Older install'));
  expect(localStorage.getItem(planKey)).toBeNull();

  localStorage.setItem(planKey, JSON.stringify(planWith('Not the newest')));
  expect(await new DeviceRepository().load()).toEqual(found('Older install'));
  localStorage.setItem(markerKey, '2026-01-01T00:00:00.000Z');
  expect(await new DeviceRepository().load()).toEqual(found('Not the newest'));
});
