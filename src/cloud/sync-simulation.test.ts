import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { Browser, openBrowsers } from '#kit/browsers.ts';
import { PlanPage } from '#kit/plan-page.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { Fault } from '../../backend/local/faults.ts';
import { type RunningStandIn, startStandIn } from '../../backend/local/start.ts';
import { password, Visitor } from '../../backend/local/test-visitor.ts';
import { readSyncMeta } from './sync-meta.ts';

// A person uses three devices with two tabs each, all at once, and everything goes wrong that can. At the end every
// copy of the plan is the same, and holds everything that nobody took away.
//
// Answers come when they come, so a seed repeats what is done and not how it falls out. After a change to syncing try
// ORVANE_SYNC_RUNS=50; more ORVANE_SYNC_STEPS make one life longer.

const steps = Number(process.env.ORVANE_SYNC_STEPS ?? 300);
const runs = Number(process.env.ORVANE_SYNC_RUNS ?? 1);
const firstSeed = Number(process.env.ORVANE_SYNC_SEED ?? Date.now() % 1_000_000);

let standIn: RunningStandIn;
beforeAll(async () => {
  standIn = await startStandIn();
  Object.assign(buildConfig, { backendUrl: standIn.url, backendKey: standIn.key });
}, 60_000);
afterAll(() => standIn.close());
afterEach(() => standIn.faults.clear());

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));

const fields = ['title', 'note', 'estimateMin', 'deadline', 'status'] as const satisfies (keyof Task)[];

/** One thing that a plan says, and the stamp it got when it was said. */
interface Word {
  value: unknown;
  at: string | undefined;
}

/** What a plan says of its tasks, events and the days of its habits, by "<record> <field>". */
function wordsOf({ tasks, events = [], habitEntries = [], tombs = {} }: PlanDocument): Map<string, Word> {
  const words = new Map<string, Word>();
  for (const task of tasks) {
    for (const field of fields)
      words.set(`${task.id} ${field}`, { value: task[field], at: task.fieldAt?.[field] });
  }
  for (const { id, title, syncedAt } of events) words.set(`${id} title`, { value: title, at: syncedAt });
  for (const id of Object.keys(tombs))
    if (id.includes('|')) words.set(`${id} state`, { value: 'none', at: tombs[id] });
  for (const { habitId, date, state, markedAt } of habitEntries) {
    words.set(`${habitId}|${date} state`, { value: state, at: markedAt });
  }
  return words;
}

const recordsOf = ({ tasks, notes, events = [], habits }: PlanDocument) =>
  new Set([...tasks, ...notes, ...events, ...habits].map(({ id }) => id));

/** What the plan has to hold in the end, found out by looking at what each edit did to it. */
class Expected {
  readonly #made = new Set<string>();
  readonly #deleted = new Set<string>();
  readonly #lastWords = new Map<string, Word>();
  /** Said by somebody who did not know the last word: either may stand. */
  readonly #apart = new Set<string>();

  /** Whether a plan shows the last word on something. Whoever sees it and says another has the last word then. */
  isKnown(plan: PlanDocument, key: string): boolean {
    return wordsOf(plan).get(key)?.at === this.#lastWords.get(key)?.at;
  }

  watch({ data }: PlanStore, edit: () => void): void {
    const records = recordsOf(data);
    const words = wordsOf(data);
    edit();
    const left = recordsOf(data);
    for (const id of records) if (!left.has(id)) this.#deleted.add(id);
    for (const id of left) if (!records.has(id)) this.#made.add(id);
    for (const [key, word] of wordsOf(data)) {
      const old = words.get(key);
      if (word.value === old?.value) continue;
      if (old?.at !== this.#lastWords.get(key)?.at) this.#apart.add(key);
      this.#lastWords.set(key, word);
    }
  }

  /** What a plan lacks, in words. */
  missingIn(plan: PlanDocument): string[] {
    const records = recordsOf(plan);
    const words = wordsOf(plan);
    const lost = [...this.#made].filter((id) => !records.has(id) && !this.#deleted.has(id));
    const changed = [...this.#lastWords].flatMap(([key, { value }]) => {
      const [id = ''] = key.split(/[ |]/);
      const found = words.get(key)?.value;
      // A tick holds over whatever else was done to the task apart from it.
      const isKept = found === value || (key.endsWith(' status') && found === 'done');
      const counts = !this.#deleted.has(id) && !this.#apart.has(key);
      return counts && !isKept ? [`${key} is ${found}, not ${value}`] : [];
    });
    return [...lost.map((id) => `${id} is gone`), ...changed];
  }
}

/** The person with their devices. A seat is one of the six tabs; whoever closes it opens another in its place. */
class Life {
  readonly email: string;
  readonly pages: PlanPage[] = [];
  readonly expected = new Expected();
  /** Makes each text another. */
  written = 0;
  #random: number;

  constructor(seed: number) {
    this.email = `ann-${seed}@example.com`;
    this.#random = seed;
  }

  /** A number from 0 up to 1; the same ones for the same seed. */
  random(): number {
    this.#random = (this.#random + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.#random ^ (this.#random >>> 15), 1 | this.#random);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.random() * items.length)] as Item;
  }

  pageAt(seat: number): PlanPage {
    return this.pages[seat] as PlanPage;
  }

  async begin(): Promise<void> {
    await Visitor.arrive(standIn, this.email);
    const minute = 60_000;
    for (const clockError of [0, 4 * minute, -7 * minute]) {
      const browser = new Browser(clockError);
      const first = await PlanPage.open(browser);
      this.pages.push(first, await PlanPage.open(browser));
      await first.signIn(this.email, password);
    }
  }

  /** Syncs everywhere until nothing is left to sync. */
  async comeToRest(): Promise<void> {
    const revisionOf = (page: PlanPage) => page.do((_, sync) => sync.plan.meta.baseRev);
    for (let tries = 0; tries < 100; tries++) {
      for (const page of this.pages) await page.do((_, sync) => sync.run());
      await pause(20);
      if (this.pages.every(isAtRest) && new Set(this.pages.map(revisionOf)).size === 1) return;
    }
  }
}

/** Whether the person sees the account's plan: signed in, and no longer looking at one from before a sign-out. */
const isInUse = (page: PlanPage): boolean =>
  page.do((_, sync) => sync.hasSession && sync.plan.planId === readSyncMeta().planId);

/** Whether everything done in a tab is on the device and in the account, and the tab has what others saved. */
const isAtRest = (page: PlanPage): boolean =>
  page.do(
    (store, sync) =>
      !store.hasUnsaved && !sync.hasUnsynced && sync.plan.tabs.hasAll() && sync.status.state === 'synced',
  );

type Act = (life: Life, seat: number) => unknown;

const edit =
  (change: (store: PlanStore, life: Life) => unknown): Act =>
  (life, seat) => {
    const page = life.pageAt(seat);
    if (isInUse(page)) page.do((store) => life.expected.watch(store, () => change(store, life)));
  };

function editTask(store: PlanStore, life: Life): void {
  const task = life.pick(store.data.tasks);
  const field = life.pick(fields);
  if (!task || !life.expected.isKnown(store.data, `${task.id} ${field}`)) return;
  const n = ++life.written;
  const changes = {
    title: `Text ${n}`,
    note: `Text ${n}`,
    estimateMin: n,
    deadline: `2026-01-${10 + (n % 20)}`,
  };
  if (field === 'status') store.toggleTaskDone(task.id);
  else store.updateTask(task.id, { [field]: changes[field] });
}

function editEvent(store: PlanStore, life: Life): void {
  const event = life.pick(store.data.events ?? []);
  if (!event || !life.expected.isKnown(store.data, `${event.id} title`)) return;
  store.updateLocalEvent(event.id, { title: `Event ${++life.written}` });
}

function markHabit(store: PlanStore, life: Life): void {
  const habit = life.pick(store.data.habits);
  const day = life.pick(['2026-01-01', '2026-01-02']);
  if (!habit || !life.expected.isKnown(store.data, `${habit.id}|${day} state`)) return;
  store.toggleHabit(habit.id, day);
}

async function reopen(life: Life, seat: number): Promise<void> {
  const { tab, store } = life.pageAt(seat);
  // Nobody edits in one tab and closes it while another is just saving; what a crash leaves unsaved is lost.
  if (store.hasUnsaved) return;
  tab.close({ crash: life.random() < 0.5 });
  life.pages[seat] = await PlanPage.open(tab.browser);
}

async function signOutAndIn(life: Life, seat: number): Promise<void> {
  const page = life.pageAt(seat);
  const here = life.pages.filter(({ tab }) => tab.browser === page.tab.browser);
  // The person is warned before they leave something behind.
  if (!here.every(isAtRest)) return;
  page.signOut();
  await pause(life.random() * 20);
  await life.pick(here).signIn(life.email, password);
}

/** What happens, and how often. */
const acts: [number, Act][] = [
  [14, edit(editTask)],
  [6, edit((store, life) => store.addTask(`Task ${++life.written}`))],
  [2, edit((store, life) => store.addNote({ title: `Note ${++life.written}` }))],
  [2, edit((store, life) => store.deleteTask(life.pick(store.data.tasks)?.id))],
  [2, edit((store) => store.canUndo && store.undo())],
  [1, edit((store, life) => store.updateSettings({ displayName: `Ann ${++life.written}` }))],
  [1, edit((store, life) => store.addLocalEvent({ title: `Event ${++life.written}` }))],
  [2, edit(editEvent)],
  [1, edit((store, life) => store.addHabit(`Habit ${++life.written}`))],
  [3, edit(markHabit)],
  [3, (life, seat) => void life.pageAt(seat).do((_, sync) => sync.run())],
  [1, reopen],
  [1, signOutAndIn],
];
const weightedActs = acts.flatMap(([weight, act]) => Array.from({ length: weight }, () => act));

const faults: Fault[] = [
  { fault: 'lost-answer', at: 'orvane_store', method: 'PATCH', times: 1 },
  { fault: 'no-answer', at: 'orvane_store', times: 1 },
  { fault: 'slow', at: 'orvane_store', delay: 60, times: 2 },
  { fault: 503, at: 'orvane_store', times: 1 },
];

const seeds = Array.from({ length: runs }, (_, run) => firstSeed + run);

test.each(seeds)(
  'three devices with two tabs each end up with everything (seed %i)',
  async (seed) => {
    openBrowsers(20);
    const life = new Life(seed);
    await life.begin();
    for (let step = 0; step < steps; step++) {
      await life.pick(weightedActs)(life, Math.floor(life.random() * life.pages.length));
      if (life.random() < 0.1) standIn.faults.add(life.pick(faults));
      if (life.random() < 0.5) await pause(life.random() * 20);
    }
    standIn.faults.clear();
    await life.comeToRest();

    expect(life.pages.map((page) => page.do((_, sync) => sync.status.state))).toEqual(
      life.pages.map(() => 'synced'),
    );
    const plans = life.pages.map(({ store }): PlanDocument => JSON.parse(JSON.stringify(store.data)));
    for (const plan of plans) {
      expect(life.expected.missingIn(plan)).toEqual([]);
      expect(plan).toEqual(plans[0]);
    }
    for (const { tab } of life.pages) tab.close();
  },
  120_000,
);
