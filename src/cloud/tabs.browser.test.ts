import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { DeviceRepository } from '#store/device-repository.ts';
import { changeStoredPlan, openPlanDatabase } from '#store/plan-database.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { RecentDatabase } from '#store/recent-changes.ts';
import { stateOf } from '#store/stored-plan.ts';
import { openPlan } from './open-plan.ts';

beforeEach(async () => {
  await new DeviceRepository().clear();
  localStorage.clear();
});

/** Opens the parts of the application that a tab has. Several of them in one page communicate like real tabs. */
async function openTab() {
  const opened = await openPlan(new DeviceRepository(), new RecentDatabase(), { synced() {} });
  if (opened.kind === 'unreadable') throw new Error(opened.reason);
  await opened.settle();
  const { store } = opened;
  const screen = followedDiv('', () => [new Text(titles(store).join())]);
  document.body.append(screen);
  onTestFinished(() => {
    screen.remove();
    store.stopSaving();
  });
  return { store, screen };
}

/** Changes the stored text of the plan without notifying anybody. */
async function damageStored(damage: (text: string) => string) {
  const database = await openPlanDatabase();
  if (!database) throw new Error('There is no database.');
  await changeStoredPlan(database, (stored) => {
    const text = damage(stored?.text ?? '');
    const state = stateOf(stored ?? { text });
    return { text, state: { ...state, length: text.length } };
  });
  database.close();
}

const titles = ({ data }: PlanStore) => data.tasks.map(({ title }) => title);

test('changes that are saved in one tab appear in the others, and edits in both are merged', async () => {
  const [first, second] = [await openTab(), await openTab()];
  first.store.addTask('Milk');
  await vi.waitFor(() => expect(second.screen.textContent).toContain('Milk'));
  expect(second.store.hasUnsaved).toBe(false);

  first.store.addTask('Bread');
  first.store.updateSettings({ workStart: '08:00' });
  second.store.addTask('Tea');
  second.store.updateSettings({ displayName: 'Ann' });
  for (const { store } of [first, second]) {
    await vi.waitFor(() => {
      expect(titles(store)).toEqual(expect.arrayContaining(['Milk', 'Bread', 'Tea']));
      expect(store.data.settings).toMatchObject({ workStart: '08:00', displayName: 'Ann' });
      expect(store.hasUnsaved).toBe(false);
    });
  }
  const third = await openTab();
  expect(third.store.data).toEqual(first.store.data);
});

const known = async () => {
  const found = await new DeviceRepository().load();
  return found.kind === 'data' && found.state.currentFor;
};

const setBuild = (builtAt: string) => void Object.assign(buildConfig, { builtAt });

test('a plan in which the next start would correct nothing is recognised as such', async () => {
  onTestFinished(() => setBuild(''));
  setBuild('today');
  const { store } = await openTab();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  store.addTask('Milk');
  await store.flush();
  await vi.advanceTimersByTimeAsync(6_000);
  vi.useRealTimers();
  await expect.poll(known).toBe('today');
  expect((await openTab()).store.data).toEqual(store.data);
  // Such a plan is still checked.
  await damageStored((text) => text.replace('"title":"Milk"', '"title":{"a":[7]}'));
  const mended = (await openTab()).store;
  expect(titles(mended)).toContain('{"a":[7]}');
  await expect.poll(known).toBeUndefined();
  // After any change, it may need corrections again.
  store.addTask('Bread');
  await store.flush();
  expect(await known()).toBeUndefined();
});

test('a plan that another build has stored needs its upgrade only once', async () => {
  const { store } = await openTab();
  store.addTask('Milk');
  await store.flush();
  // In another order, and without what a later build adds empty.
  await damageStored((text) => {
    const { templates, ...plan } = JSON.parse(text);
    return JSON.stringify(Object.fromEntries(Object.entries(plan).reverse()));
  });
  onTestFinished(() => setBuild(''));
  setBuild('today');
  await openTab();
  await expect.poll(known).toBe('today');
  const { mark } = (await new DeviceRepository().state()) ?? {};
  expect(titles((await openTab()).store)).toContain('Milk');
  expect(await new DeviceRepository().state()).toMatchObject({ mark, currentFor: 'today' });
});
