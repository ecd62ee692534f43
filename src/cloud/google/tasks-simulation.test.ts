import { expect, test, vi } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { GoogleList } from '#kit/google-tasks.ts';
import { makeList } from '#kit/plans.ts';
import { randomFrom } from '#kit/simulated-time.ts';
import { makeStore } from '#kit/stores.ts';
import { GoogleTasksError } from '#plan/calendar/google-access.ts';
import { tasksMadeFor, tasksOfGoogleTask } from '#plan/calendar/google-task-ids.ts';
import {
  type GoogleTask,
  gtaskDueOfDay,
  gtaskFieldsOfTask,
  snapshotOfGoogleFields,
} from '#plan/calendar/google-tasks-fields.ts';
import type { GtaskSnapshot } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type GoogleAccess, GoogleTasksSync } from './tasks-sync.ts';

// A list is changed in the plan and at Google, even while it is being synced. Requests and answers get lost, Google
// refuses some requests, and the page is closed at any point. In the end, both sides must be equal: each task exists
// once, no deleted task has come back, and each has the last written text.
//
// A seed makes a run repeatable: ORVANE_SYNC_SEED=1 ORVANE_SYNC_RUNS=500 tries many.

const { ORVANE_SYNC_SEED: firstSeed, ORVANE_SYNC_RUNS: runs = 20 } = process.env;
const from = firstSeed ? Number(firstSeed) : Math.floor(Math.random() * 1e9);
const seeds = Array.from({ length: Number(runs) }, (_, run) => from + run);
const edits = 300;

const kinds = ['make', 'rename', 'rename', 'describe', 'plan', 'tick', 'delete'] as const;
const access = { isConfigured: () => true, isConnected: () => true } as GoogleAccess;

class ListSync extends GoogleTasksSync {}

/** The text fields that are checked. The number in the title identifies the task. */
const spoken = ['title', 'notes'] as const;
const linesOf = (text = ''): string[] => text.split('\n');
const numberOf = ({ title }: { title?: string }): string => title?.match(/#\d+/)?.[0] ?? '?';

class Life {
  readonly random: () => number;
  readonly google = new GoogleList();
  store: PlanStore = makeStore({ lists: [makeList('Home', { gtaskListId: 'G' }), makeList('Shop')] });
  #sync = this.#open();
  #close = (): void => {};
  /** The texts that are allowed in the end, by task and field. An edit replaces the text that it was based on. */
  readonly #words = new Map<string, Set<string>>();
  readonly #deleted = new Set<string>();
  /** Those that were deleted while they were linked, and that no other task could bring back. */
  readonly #goneForGood = new Set<string>();
  /**
   * Tasks that were created at Google although the answer was lost. Nobody changes them there until the list has been
   * read again, because they couldn't be matched otherwise.
   */
  readonly #unanswered = new Set<string>();
  #count = 0;
  isCalm = false;
  /** Whether some open tasks are set aside instead of deleted. */
  setsAside = false;

  constructor(seed: number) {
    this.random = randomFrom(seed);
    this.google.onRequest = (moment, what) => this.#happen(moment, what);
  }

  #open(): ListSync {
    return new ListSync(this.store, access, this.google);
  }

  #pick<Item>(items: readonly Item[]): Item | undefined {
    return items[Math.floor(this.random() * items.length)];
  }

  #tick(): void {
    vi.setSystemTime(Date.now() + 1 + Math.floor(this.random() * 20_000));
  }

  async #happen(moment: 'in' | 'out', what: string): Promise<void> {
    if (this.isCalm) return;
    const made = moment === 'out' && what === 'make' ? [...this.google.tasks.keys()].at(-1) : undefined;
    if (made) this.#unanswered.add(made);
    this.#tick();
    if (this.random() < 0.2) this.edit();
    const fate = this.random();
    if (fate < 0.06) throw new TypeError('Failed to fetch');
    if (fate < 0.1) {
      this.#close();
      await new Promise(() => {});
    }
    if (fate < 0.13 && moment === 'in') throw new GoogleTasksError('Quota exceeded.', 403);
    if (made) this.#unanswered.delete(made);
    if (moment === 'out' && what === 'read') this.#unanswered.clear();
  }

  /**
   * Syncs everything, or only a list that was just linked. Sometimes the page is closed in the meantime and opened
   * again with what it had saved.
   */
  async sync(linked?: string): Promise<void> {
    this.#tick();
    const sync = () => (linked ? this.#sync.syncBoard('list', linked, false) : this.#sync.syncTasks(false));
    const isClosed = await Promise.race([
      new Promise<boolean>((close) => {
        this.#close = () => close(true);
      }),
      sync().then(() => false),
    ]);
    if (!isClosed) return;
    this.store = makeStore(JSON.parse(JSON.stringify(this.store.data)));
    this.#sync = this.#open();
  }

  #say(number: string, before: Partial<GtaskSnapshot>, after: Partial<GtaskSnapshot>): void {
    for (const field of spoken) {
      const said = after[field];
      if (said === undefined || said === before[field]) continue;
      const key = `${number} ${field}`;
      const words = this.#words.get(key) ?? new Set();
      for (const text of linesOf(before[field])) words.delete(text);
      this.#words.set(key, words.add(said));
    }
  }

  /** The id of the list that is linked to Google. */
  get #board(): string {
    return this.store.linkedGtaskBoards()[0]?.id ?? 'l-home';
  }

  /**
   * Unlinks the list, renames tasks on both sides, and links the list again, or another one in its place. Returns the
   * id of the list that is linked now.
   */
  relink(): string {
    this.store.setGtaskList('list', this.#board, null);
    while (this.random() < 0.7) this.edit(this.#pick(['rename', 'rename', 'make']));
    this.#tick();
    this.store.setGtaskList('list', this.#pick(['l-home', 'l-shop']) ?? '', 'G');
    return this.#board;
  }

  edit(edit = this.#pick(kinds) ?? 'make'): void {
    this.#tick();
    const n = ++this.#count;
    const day = this.#pick(['2026-03-04', '2026-03-05', null]) ?? null;
    const number = `#${n}`;
    if (this.random() < 0.5) {
      const task = this.#pick(this.store.data.tasks.filter(({ status }) => status !== 'released'));
      if (edit === 'make' || !task) {
        this.store.addTask(`Here ${number}`, { listId: this.#board });
        this.#say(number, {}, { title: `Here ${number}`, notes: '' });
        return;
      }
      const { id } = task;
      const before = gtaskFieldsOfTask(this.store.data.tasks.find((each) => each.id === id) ?? task);
      if (edit === 'rename') this.store.updateTask(id, { title: `Renamed here ${n} ${numberOf(task)}` });
      else if (edit === 'describe') this.store.updateTask(id, { note: `Note here ${n}` });
      else if (edit === 'plan') this.store.scheduleTask(id, day);
      else if (edit === 'tick') {
        this.store.toggleTaskDone(id);
        // The task was changed here when it was deleted at Google, so it has stayed, and the person continues with it.
        if (!task.gtaskId && !task.gtaskBase && this.#deleted.delete(numberOf(task))) {
          for (const field of spoken)
            this.#words.set(`${numberOf(task)} ${field}`, new Set(linesOf(before[field])));
        }
      } else {
        const number = numberOf(before);
        const isOnly = [this.store.data.tasks, this.google.live].every(
          (side) => side.filter((each) => numberOf(each) === number).length < 2,
        );
        if (isOnly && task.gtaskId && this.store.gtaskListOf(task)) this.#goneForGood.add(number);
        const isSetAside = this.setsAside && task.status === 'open' && this.random() < 0.5;
        if (isSetAside) this.store.releaseTask(id, 'No longer needed');
        else this.store.deleteTask(id);
        this.#deleted.add(number);
        return;
      }
      this.#say(
        numberOf(before),
        before,
        gtaskFieldsOfTask(this.store.data.tasks.find((each) => each.id === id) ?? task),
      );
      return;
    }
    const task = this.#pick(this.google.live);
    if (edit === 'make' || !task) {
      this.google.write(undefined, { title: `There ${number}`, status: 'needsAction' });
      this.#say(number, {}, { title: `There ${number}`, notes: '' });
    } else if (edit === 'delete') {
      this.google.delete(task.id);
      this.#deleted.add(numberOf(task));
    } else if (!this.#unanswered.has(task.id)) {
      const words = {
        rename: { title: `Renamed there ${n} ${numberOf(task)}` },
        describe: { notes: `Note there ${n}` },
        plan: { due: gtaskDueOfDay(day) },
        tick: { status: task.status === 'completed' ? 'needsAction' : 'completed' },
      };
      const before = snapshotOfGoogleFields(task);
      this.#say(numberOf(task), before, snapshotOfGoogleFields(this.google.write(task.id, words[edit])));
    }
  }

  /**
   * The titles of all open tasks at Google, which must be the same on the linked list, except for what was deleted
   * there before its first sync.
   */
  #openTitles(): string[] {
    const { tasks, gtaskGone = [] } = this.store.data;
    // The person is asked whether to delete copies, which don't come here.
    const copies = new Set(gtaskGone.flatMap(({ id, why }) => (why === 'copy' ? id : [])));
    for (const { gtaskId } of tasks) copies.delete(gtaskId ?? '');
    const here = tasks.filter(({ status, listId }) => status === 'open' && listId === this.#board);
    const there = this.google.live.filter(({ id, status }) => status !== 'completed' && !copies.has(id));
    expect(here.filter((task) => this.#goneForGood.has(numberOf(task)))).toEqual([]);
    const { gtaskLinkedAt = '' } = recordById(this.store.data.lists, this.#board) ?? {};
    // What was done on an earlier list stays there, also if somebody opens it again at Google after the first sync.
    const isDoneElsewhere = (id: string) =>
      tasksOfGoogleTask(this.store.data, id).some(
        ({ status, listId }) => status === 'done' && listId !== this.#board,
      );
    const isHere = ({ id }: GoogleTask) =>
      here.some(({ gtaskId }) => gtaskId === id) ||
      (tasksMadeFor(this.store.data, id).deletedAt <= gtaskLinkedAt && !isDoneElsewhere(id));
    const titles = (tasks: { title?: string }[]) => tasks.map(({ title }) => title ?? '').sort();
    expect(titles(here)).toEqual(titles(there.filter(isHere)));
    return titles(there);
  }

  async checkAfterRelinking(): Promise<void> {
    const titles = this.#openTitles();
    expect(this.#sync.saidAbout('list', this.#board)).toBe('Up to date.');
    const kept = new Set([...this.store.data.tasks, ...this.google.live].map(numberOf));
    const made = [...this.#words.keys()].map((key) => key.split(' ')[0] ?? '');
    expect(made.filter((number) => !this.#deleted.has(number) && !kept.has(number))).toEqual([]);

    const board = this.#board;
    for (const listId of [null, 'G']) this.store.setGtaskList('list', board, listId);
    await this.sync();
    expect(this.#openTitles()).toEqual(titles);
  }

  check(): void {
    const here = this.store.data.tasks
      .filter(({ status, gtaskId }) => status === 'open' || (status === 'done' && gtaskId))
      .map((task) => gtaskFieldsOfTask(task));
    // What was done in Google before it was set aside here stays there.
    const setAside = this.store.data.tasks.filter(({ status }) => status === 'released');
    const isKept = ({ id, status }: GoogleTask) =>
      status === 'completed' && setAside.some(({ gtaskId }) => gtaskId === id);
    const there = this.google.live
      .filter((task) => !isKept(task))
      .map((task) => snapshotOfGoogleFields(task));
    const sorted = (tasks: GtaskSnapshot[]) => tasks.sort((a, b) => (numberOf(a) < numberOf(b) ? -1 : 1));
    expect(sorted(here)).toEqual(sorted(there));
    const made = new Set([...this.#words.keys()].map((key) => key.split(' ')[0] ?? ''));
    expect(here.map(numberOf)).toEqual([...made].filter((number) => !this.#deleted.has(number)).sort());
    for (const task of here) {
      const wordsOf = (field: (typeof spoken)[number]) => this.#words.get(`${numberOf(task)} ${field}`);
      expect(wordsOf('title')).toContain(task.title);
      // Notes that were written on both sides are there one below the other. If an answer was lost, one can be older.
      expect(linesOf(task.notes).filter((line) => wordsOf('notes')?.has(line))).not.toEqual([]);
    }
  }
}

test.each(seeds)('a list and its Google list stay in sync, whatever happens (seed %i)', async (seed) => {
  setClock('2026-03-04T10:00:00.000Z');
  // Without lock support in the browser, because a simulated closed page wouldn't release its locks.
  vi.stubGlobal('navigator', {});
  const life = new Life(seed);
  life.setsAside = true;
  life.isCalm = true;
  await life.sync();
  life.isCalm = false;
  for (let n = 0; n < edits; n++) {
    life.edit();
    if (life.random() < 0.3) await life.sync();
  }
  life.isCalm = true;
  for (let round = 0; round < 3; round++) await life.sync();
  life.check();
});

test.each(seeds)(
  'nothing is lost or left behind when other lists are linked in between (seed %i)',
  async (seed) => {
    setClock('2026-03-04T10:00:00.000Z');
    vi.stubGlobal('navigator', {});
    const life = new Life(seed);
    for (let n = 0; n < 8; n++) {
      for (let m = 0; m < 10; m++) {
        life.edit();
        if (life.random() < 0.3) await life.sync();
      }
      const linked = life.relink();
      if (life.random() < 0.5) await life.sync(linked);
    }
    life.isCalm = true;
    for (let round = 0; round < 3; round++) await life.sync();
    await life.checkAfterRelinking();
  },
);
