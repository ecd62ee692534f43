import { expect, onTestFinished, test } from 'vitest';
import { Browser, openBrowsers } from '#kit/browsers.ts';
import { PlanPage } from '#kit/plan-page.ts';
import { leadOf, namesOneOf, wordsOf } from '#kit/plan-words.ts';
import { callOperation, operationNames, planWithAll } from '#kit/random-operations.ts';
import { randomFrom, SimulatedTime } from '#kit/simulated-time.ts';
import { standIn } from '#kit/stand-in.ts';
import { password, Visitor } from '#kit/visitor.ts';
import { tieFields } from '#plan/changes/lost-ties.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isPassedOn } from '#plan/tasks/task-series.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { Fault } from '../../backend/local/faults.ts';
import { readSyncMeta } from './sync-meta.ts';

// A person uses three devices with two tabs each, all at the same time, and everything goes wrong that can. In the end,
// all copies of the plan must be equal, and must contain each edit, unless another edit has replaced it.
//
// A seed makes a run repeatable, including the order of all answers. If one fails, run it again with ORVANE_SYNC_SEED,
// and add it to the seeds that are always tried. After a change to syncing, try ORVANE_SYNC_SEED=1 ORVANE_SYNC_RUNS=50.
// ORVANE_SYNC_STEPS makes a run longer.

const { ORVANE_SYNC_SEED: firstSeed, ORVANE_SYNC_RUNS: runs = 1 } = process.env;
const steps = Number(process.env.ORVANE_SYNC_STEPS ?? 60);
const seeds = firstSeed
  ? Array.from({ length: Number(runs) }, (_, run) => Number(firstSeed) + run)
  : [1, 2, 3, 81164, 1001003, 1002102, 11000029, 20000637, 30000945];
const start = Date.parse('2026-03-03T08:00:00Z');

/** The value that an edit has written to a path of the plan. */
interface Word {
  edit: string;
  /** Undefined if the edit has removed the value. */
  value: string | undefined;
  /** Whether the record that contains it was removed before or at the same time. The value may then be missing. */
  isOver?: true;
}

/**
 * The expected content of the plan in the end. Each edit adds a mark to the plan, which spreads together with the edit.
 * So an edit only replaces values whose marks were in the plan at that time.
 */
class Expected {
  readonly #last = new Map<string, Word[]>();
  readonly #wholes = new Set<string>();
  /** Removed paths, with the edits that removed them. */
  readonly #removed = new Map<string, string[]>();
  /** The Inbox and the hidden lists. Every device creates its own, and one of each is kept. */
  readonly #ownLists = new Set<string>();
  #edits = 0;
  /** The content of each tab's plan when it was last checked. */
  readonly #known = new WeakMap<PlanStore, { text: string; words: Map<string, string> }>();

  /** Records what an edit changes in a plan. */
  watch(store: PlanStore, name: string, change: () => void): void {
    const before = this.#wordsIn(store);
    const buried = Object.keys(store.data.tombs ?? {});
    change();
    // Deleted records are only moved to the trash when the step is complete.
    store.undoSurvives(store.data);
    const after = this.#wordsIn(store);
    const edit = `${name} ${++this.#edits}`;
    for (const { id, isDefault } of store.data.lists) if (isDefault) this.#ownLists.add(`.lists/${id}`);
    store.markReviewed(edit);
    const isUnseen = (other: string) => store.data.reviewedAt[other] === undefined;
    const goneElsewhere = [...this.#removed].flatMap(([path, edits]) => (edits.some(isUnseen) ? [path] : []));
    const written = wordsOf(store.data);
    const say = (path: string, value: string | undefined) => {
      const unseen = this.#last.get(path)?.filter((word) => isUnseen(word.edit)) ?? [];
      const isOver = isInside(path, goneElsewhere);
      // Fields that the next start adds by itself are derived from others, and don't count as written.
      const isSaid = value === undefined || written.has(path);
      this.#last.set(path, isSaid ? [...unseen, { edit, value, ...(isOver && { isOver }) }] : unseen);
    };

    const paths = [...new Set([...before.keys(), ...after.keys()])].filter(
      (path) => !/^.reviewedAt/.test(path),
    );
    const changed = paths.filter((path) => before.get(path) !== after.get(path));
    const wholes = paths.filter((path) => isWhole(before.get(path)) || isWhole(after.get(path)));
    const removed = wholes.filter(
      (path) => isWhole(before.get(path)) && markOf(before.get(path)) !== markOf(after.get(path)),
    );
    for (const path of removed) this.#removed.set(path, [...(this.#removed.get(path) ?? []), edit]);
    for (const [path, words] of this.#last) {
      if (!isInside(path, removed)) continue;
      for (const word of words) word.isOver = true;
    }
    for (const whole of wholes) {
      this.#wholes.add(whole);
      // An edit to a part of a record means that the record should exist.
      const isTouched = changed.some((path) => path === whole || isInside(path, [whole]));
      if (isTouched && !isInside(whole, removed)) say(whole, markOf(after.get(whole)));
    }
    for (const path of changed) {
      const isGone = !after.has(path) && isInside(path, removed);
      if (path.endsWith('#') || this.#wholes.has(path) || isGone) continue;
      // If two values were in conflict, one has won, together with the values that depend on it. An edit that continues
      // from there confirms them.
      const isDecided = (this.#last.get(path)?.length ?? 0) > 1;
      const led = isDecided ? [...this.#last.keys()].filter((each) => leadOf(each) === path) : [];
      for (const each of [path, ...led]) say(each, after.get(each));
    }
    // An edit can also remove records that only exist on another device.
    for (const id of Object.keys(store.data.tombs ?? {}).filter((each) => !buried.includes(each))) {
      for (const key of Object.keys(store.data)) {
        if (!after.has(`.${key}/${id}`)) say(`.${key}/${id}`, undefined);
      }
    }
  }

  #wordsIn(store: PlanStore): Map<string, string> {
    const text = JSON.stringify(store.data);
    const known = this.#known.get(store);
    if (known?.text === text) return known.words;
    const words = settledWords(store.data);
    this.#known.set(store, { text, words });
    return words;
  }

  /** Describes what is missing in a plan. */
  missingIn(plan: PlanDocument): string[] {
    const words = settledWords(plan);
    const told = [...this.#wholes].filter((path) => !isWhole(words.get(path)));
    const removed = [...this.#removed.keys(), ...told];
    const outlived = [...this.#removed].flatMap(([path, edits]) => (isWhole(words.get(path)) ? edits : []));
    const leadsNowhere = (last: Word[]) => last.some(({ value }) => namesOneOf(value, removed));
    const outerFirst = [...this.#last].sort(([one], [other]) => one.length - other.length);
    return outerFirst.flatMap(([path, last]) => {
      const found = markOf(words.get(path));
      if (isInside(path, told) || (!found && this.#ownLists.has(path))) return [];
      // Of two records in the same place, one has been dropped with everything in it.
      if (new Set(last.map(({ value }) => value)).size > 1) told.push(path);
      const isSaid = last.some(({ value }) => value === found) || isText(path, last);
      if (
        isSaid ||
        isGivenByList(path, found, last) ||
        isOfSeries(path, words) ||
        isTiedAgain(path, last, outlived) ||
        leadsNowhere(last) ||
        last.every(({ isOver }) => isOver)
      )
        return [];
      // A value that only refers to something deleted disappears with it. In turn, a record that was removed may still
      // exist if it was changed by such a deletion.
      if ([...this.#last].some(([part, said]) => isInside(part, [path]) && leadsNowhere(said))) return [];
      const leading = this.#last.get(leadOf(path) ?? '') ?? [];
      if (leading.length > 1 || leadsNowhere(leading)) return [];
      told.push(path);
      const said = last.map(
        ({ edit, value }) => `${value} (${edit}${plan.reviewedAt[edit] ? '' : ', lost'})`,
      );
      return [`${path} is ${found}, not ${said.join(' or ')}`];
    });
  }
}

/** Whether a value stands for a record or an object that contains other values. */
const isWhole = (word: string | undefined): boolean => /^[@=]/.test(word ?? '');
/** A value without the time at which the record was changed. */
const markOf = (word: string | undefined): string | undefined => (word?.[0] === '@' ? '@' : word);

/** Whether a task without a goal has got one from its list, because somebody has added the list to a goal. */
const isGivenByList = (path: string, found: string | undefined, last: readonly Word[]): boolean =>
  /^\.tasks\/[^.]+\.goalId$/.test(path) &&
  Boolean(found) &&
  last.some(({ value = 'null' }) => value === 'null');

/** Whether the next occurrence of a repeating task takes a field over from what was changed in the one before. */
function isOfSeries(path: string, words: ReadonlyMap<string, unknown>): boolean {
  const [, task = '', field = ''] = /^(\.tasks\/[^./]+)\.(\w+)/.exec(path) ?? [];
  const follows = isPassedOn(field) || ['dayStart', 'eventOwnTime', 'remindAt'].includes(field);
  return words.has(`${task}.spawnedFrom`) && follows;
}

/** Whether a record has a tie back that a deletion took: what was deleted stays if another device has changed it. */
const isTiedAgain = (path: string, last: readonly Word[], outlived: readonly string[]): boolean =>
  tieFields.includes(path.replace(/^.*\./, '')) && last.some(({ edit }) => outlived.includes(edit));

/** Whether a path contains text that was changed in several places. Such texts are merged. */
const isText = (path: string, last: readonly Word[]): boolean =>
  last.length > 1 && /\.(html|body|note|description|why)$/.test(path);

const isInside = (path: string, records: readonly string[]): boolean =>
  records.some((record) => path.startsWith(record) && /^[./#]/.test(path.slice(record.length)));

/** The content of a plan after it was loaded again, which corrects some fields. */
const settledWords = (plan: PlanDocument) => wordsOf(upgradePlan(JSON.parse(JSON.stringify(plan))));

/**
 * A copy of a plan for comparing, in the form that it has after the next start. Empty collections count as missing, and
 * shown reminders are ignored, because they are only saved with the next edit.
 */
const toCompare = (plan: PlanDocument): PlanDocument => {
  const isSaid = (key: string, value: unknown) =>
    key !== 'notified' && !((Array.isArray(value) || key === 'tombs') && !Object.keys(Object(value)).length);
  const started = upgradePlan(structuredClone(plan));
  return JSON.parse(JSON.stringify(started, (key, value) => (isSaid(key, value) ? value : undefined)));
};

/**
 * The person with their devices. A seat is one of the six tabs. If a tab is closed, another one is opened in its place.
 */
class Life {
  readonly email: string;
  readonly pages: PlanPage[] = [];
  readonly expected = new Expected();
  readonly time: SimulatedTime;
  readonly random: () => number;

  constructor(seed: number) {
    this.email = `ann-${seed}-${Math.random()}@example.com`;
    this.time = new SimulatedTime(seed, start);
    this.random = randomFrom(~seed);
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.random() * items.length)] as Item;
  }

  pageAt(seat: number): PlanPage {
    return this.pages[seat] as PlanPage;
  }

  async begin(): Promise<void> {
    const hour = 3_600_000;
    for (const clockError of [0, hour, -hour]) {
      const browser = new Browser(clockError);
      const first = await PlanPage.open(browser);
      this.pages.push(first, await PlanPage.open(browser));
      await first.signIn(this.email, password);
      if (clockError === 0) first.do((store) => store.replaceAll(planWithAll()));
      await first.do((_, sync) => sync.run());
    }
    await this.comeToRest();
  }

  /** Syncs all tabs until there is nothing left to sync. */
  async comeToRest(): Promise<void> {
    const revisionOf = (page: PlanPage) => page.do((_, sync) => sync.plan.tabs.stored());
    for (let tries = 0; tries < 100; tries++) {
      for (const page of this.pages) await page.do((_, sync) => sync.run());
      await this.time.sleep(400);
      const revisions = await Promise.all(this.pages.map(revisionOf));
      const isSame = new Set(revisions.map((state) => state?.origin?.rev)).size === 1;
      if (this.pages.every(isAtRest) && isSame) return;
    }
  }
}

/**
 * Whether a tab shows the account's plan. It doesn't if it is signed out, or still shows a page from before a sign-out.
 */
const isInUse = (page: PlanPage): boolean =>
  page.do((_, sync) => sync.hasSession && sync.plan.planId === readSyncMeta().planId);

/** Whether all changes of a tab are on the device and in the account, and the tab has those of others. */
const isAtRest = (page: PlanPage): boolean =>
  page.do(
    (store, sync) =>
      !store.hasUnsaved && !sync.hasUnsynced && sync.plan.tabs.hasAll() && sync.status.state === 'synced',
  );

type Act = (life: Life, seat: number) => unknown;

const edit =
  (name: string, change: (store: PlanStore, life: Life) => unknown): Act =>
  (life, seat) => {
    const page = life.pageAt(seat);
    if (isInUse(page)) page.do((store) => life.expected.watch(store, name, () => change(store, life)));
  };

/** Makes a random edit to a plan. */
const editAnything: Act = (life, seat) => {
  const name = life.pick(operationNames);
  const numbers = Array.from({ length: 12 }, () => Math.floor(life.random() * 5040));
  edit(name, (store) => callOperation(store, name, numbers))(life, seat);
};

const editTask = edit('editTask', (store, life) => {
  const text = `Text ${life.random()}`;
  const changes = [
    { title: text },
    { note: text },
    { estimateMin: life.random() },
    { deadline: '2026-01-01' },
  ];
  store.updateTask(life.pick(store.data.tasks)?.id, life.pick(changes));
});

/** Opens a tab. If the plan can't be read, the person tries again. */
async function openPage(life: Life, browser: Browser): Promise<PlanPage> {
  for (let tries = 0; ; tries++) {
    try {
      return await PlanPage.open(browser);
    } catch (error) {
      if (tries === 10) throw error;
      await life.time.sleep(1000);
    }
  }
}

/** Waits until the latest edits are written. Nothing could save them from a crash before. */
async function written(life: Life, { databases }: Browser): Promise<void> {
  while (databases.isWriting('orvane.recent')) await life.time.sleep(1);
}

async function reopen(life: Life, seat: number): Promise<void> {
  const { tab } = life.pageAt(seat);
  if (life.random() < 0.5) {
    await written(life, tab.browser);
  } else {
    tab.leave();
    await life.time.sleep(life.random() * 20);
  }
  tab.close({ crash: true });
  life.pages[seat] = await openPage(life, tab.browser);
}

/** Kills a browser with all its tabs, and starts it again. */
async function killBrowser(life: Life, seat: number): Promise<void> {
  const { browser } = life.pageAt(seat).tab;
  await written(life, browser);
  const seats = life.pages.flatMap(({ tab }, each) => (tab.browser === browser ? [each] : []));
  browser.kill();
  for (const each of seats) life.pages[each] = await openPage(life, browser);
  const page = life.pageAt(seat);
  // The browser may also have lost the latest sign-in.
  if (!isInUse(page)) await page.signIn(life.email, password);
}

async function signOutAndIn(life: Life, seat: number): Promise<void> {
  const page = life.pageAt(seat);
  const here = life.pages.filter(({ tab }) => tab.browser === page.tab.browser);
  // The person would be warned before losing something.
  if (!here.every(isAtRest)) return;
  page.signOut();
  await life.time.sleep(life.random() * 400);
  await life.pick(here).signIn(life.email, password);
}

const failToWrite: Act = (life, seat) => {
  life.pageAt(seat).tab.browser.databases.failing = Math.ceil(life.random() * 5);
};

/** Sometimes longer than a page waits for a database to open. */
const stall: Act = (life, seat) => life.pageAt(seat).tab.browser.stall(life.random() * 12_000);

/** The possible actions and their frequency. */
const acts: [number, Act][] = [
  [15, editAnything],
  [10, editTask],
  [3, edit('addTask', (store, life) => store.addTask(`Task ${life.random()}`))],
  [2, edit('undo', (store) => store.canUndo && store.undo())],
  [3, (life, seat) => void life.pageAt(seat).do((_, sync) => sync.run())],
  [2, reopen],
  [1, killBrowser],
  [1, failToWrite],
  [1, stall],
  [1, (life, seat) => life.pageAt(seat).tab.setHidden(life.random() < 0.5)],
  [1, signOutAndIn],
];
const weightedActs = acts.flatMap(([weight, act]) => Array.from({ length: weight }, () => act));

const faults: Fault[] = [
  { fault: 'lost-answer', at: 'orvane_store', method: 'PATCH', times: 1 },
  { fault: 'no-answer', at: 'orvane_store', times: 1 },
  { fault: 503, at: 'orvane_store', times: 1 },
  { fault: 'not-json', at: 'orvane_store', times: 1 },
];

async function live(life: Life): Promise<void> {
  await life.begin();
  for (let step = 0; step < steps; step++) {
    await life.pick(weightedActs)(life, Math.floor(life.random() * life.pages.length));
    if (life.random() < 0.1) standIn.faults.add(life.pick(faults));
    if (life.random() < 0.5) await life.time.sleep(life.random() * 400);
  }
  standIn.faults.clear();
  for (const { tab } of life.pages) tab.browser.databases.failing = 0;
  await life.comeToRest();
}

test.each(seeds)(
  'three devices with two tabs each end up with all changes (seed %i)',
  async (seed) => {
    const life = new Life(seed);
    openBrowsers(life.time);
    await Visitor.arrive(standIn, life.email);
    onTestFinished(() => {
      for (const { tab } of life.pages) tab.close();
    });
    await life.time.run(() => live(life));

    const standings = life.pages.map((page) =>
      page.do((_, sync) => [sync.status.state, sync.facts.lastError]),
    );
    expect(standings).toEqual(life.pages.map(() => ['synced', null]));
    const plans = life.pages.map(({ store }) => store.data);
    for (const plan of plans) {
      expect(life.expected.missingIn(plan)).toEqual([]);
      expect(toCompare(plan)).toEqual(toCompare(plans[0] ?? plan));
    }
  },
  120_000,
);
