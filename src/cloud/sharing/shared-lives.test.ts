import { expect, test } from 'vitest';
import { SupabaseError } from '#cloud/backend-error.ts';
import type { SyncState } from '#cloud/sync-status.ts';
import { recordById } from '#foundation/records.ts';
import { Browser, openBrowsers, Tab } from '#kit/browsers.ts';
import { LightAccount } from '#kit/light-account.ts';
import { makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { randomFrom, SimulatedTime } from '#kit/simulated-time.ts';
import { makeStore } from '#kit/stores.ts';
import { listedTrash } from '#plan/changes/trash.ts';
import { htmlToPlainText, noteHtml } from '#plan/notes/markup.ts';
import type { MemberRole } from '#plan/sharing/rights.ts';
import type { Share, ShareMember } from '#plan/sharing/share-state.ts';
import type { SharedNoteData, SharedTaskData } from '#plan/sharing/shared-data.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { mergeMarkup, mergePlainTexts } from '#plan/sync/merge-texts.ts';
import { nextOccurrenceId, seriesOf } from '#plan/tasks/task-series.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { ShareEngine } from './share-engine.ts';
import type { ShareAccount } from './shares-on-device.ts';
import type { UnsentChange } from './unsent-changes.ts';

// Ann shares a list and a notebook, and has two or three devices open. Cora and Pia work there with her. They write as
// people do: a line takes a minute, and is saved every few letters, while the others sync at any moment. They add,
// tick, move, date, assign, rename, delete and restore the same tasks, online and offline, leave and come back, and
// close their pages in the middle of it. In the end, all see the same; every word that somebody wrote is there once,
// unless its writer was told otherwise; and nothing has gone back to what somebody had replaced.
//
// The account here is a small one in memory, so that many lives can be tried. `sharing-simulation.test.ts` tries a few
// with the real one, and with the real way in which plans are synced.
//
// A seed makes a life repeatable: use ORVANE_LIFE_SEED, and ORVANE_LIFE_RUNS for the number of lives from there.

const { ORVANE_LIFE_SEED: firstSeed, ORVANE_LIFE_RUNS: runs = 1 } = process.env;
const seeds = Array.from({ length: firstSeed ? Number(runs) : 20 }, (_, run) => Number(firstSeed ?? 1) + run);
const start = Date.parse('2026-03-03T08:00:00Z');

const travelMs = 150;
const laneNames = ['Do', 'Next', 'Later', 'Van', 'Attic', 'Shed'];

/** A person at a device, whose page they can close and open again. */
class Seat {
  readonly name: string;
  readonly account: LightAccount;
  readonly time: SimulatedTime;
  readonly #browser = new Browser();
  /** What the person got back because it could not be written. */
  readonly returned: UnsentChange[] = [];
  /** What the person was told here. */
  readonly told: string[] = [];
  /** Called with the tasks of which the owner is told here that somebody has deleted them. */
  onDeleted: (taskIds: readonly string[]) => void = () => {};
  tab = new Tab(this.#browser);
  store = makeStore();
  engine!: ShareEngine;
  isOnline = true;
  isWriting = false;
  #state: SyncState = 'synced';
  /** The plan that the account had when this device last synced. */
  #known: LightAccount['plan'];
  #isAhead = false;
  #last = Promise.resolve();

  constructor(name: string, time: SimulatedTime, account: LightAccount) {
    this.name = name;
    this.time = time;
    this.account = account;
    this.#known = account.plan;
  }

  /** Opens the page with what is stored on the device. Until it has loaded, the person can't do anything there. */
  async open(plan = this.isOwner ? this.account.plan.text : '{}'): Promise<void> {
    const tab = new Tab(this.#browser);
    const store = makeStore(JSON.parse(plan));
    const noteChange = () => {
      this.#isAhead = true;
    };
    store.subscribe(noteChange);
    const { name, account } = this;
    const state = () => (this.isOnline ? this.#state : 'offline');
    const sync: ShareAccount = {
      configured: true,
      storedUserId: name,
      storedEmail: `${name}@example.com`,
      get status() {
        return { state: state() } as { state: SyncState };
      },
      run: () => this.syncPlan(),
      accessToken: async () => undefined,
      rest: (...request) => this.#ask(tab, () => account.answer(name, ...request)),
    };
    const engine = await tab.run(() => ShareEngine.open(store, sync));
    engine.onRefused = (unsent) => this.returned.push(unsent);
    engine.say = (text) => this.told.push(text);
    engine.tellDeleted = (_, taskIds) => this.onDeleted(taskIds);
    Object.assign(this, { tab, store, engine });
    this.#last = Promise.resolve();
  }

  start(): void {
    this.do(() => {
      this.engine.start();
      this.store.subscribe(() => this.do(() => setTimeout(() => void this.syncPlan(), 2_000)));
      setInterval(() => void this.syncPlan(), 30_000);
    });
  }

  /** Closes the page, wherever it is in its work, and opens it again after a while. */
  async closeFor(ms: number, crash: boolean): Promise<void> {
    this.tab.close({ crash });
    await this.time.sleep(ms);
    this.#isAhead = true;
    await this.open(JSON.stringify(this.store.data));
    this.start();
  }

  get isOwner(): boolean {
    return this.name === 'ann';
  }

  do<Result>(work: () => Result): Result {
    return this.tab.run(work);
  }

  /**
   * Asks the account on a slow connection. There is no answer any more when the page has been closed, but what it has
   * sent in its last moment arrives.
   */
  async #ask<Answer>(tab: Tab, answer: () => Answer): Promise<Answer> {
    let outlives = tab.closed;
    const travel = async () => {
      await this.time.sleep(this.time.some(travelMs));
      if (tab.closed && !outlives) await new Promise(() => {});
      outlives = false;
      if (!this.isOnline) throw new SupabaseError('Failed to fetch', 0);
    };
    await travel();
    const given = answer();
    await travel();
    return given;
  }

  /** Syncs the owner's plan between her devices. */
  syncPlan(): Promise<void> {
    if (this.isOwner) this.#last = this.#last.then(() => this.do(() => this.#syncPlan()));
    return this.#last;
  }

  async #syncPlan(): Promise<void> {
    const { store, account, tab } = this;
    try {
      for (;;) {
        const plan = await this.#ask(tab, () => account.plan);
        if (plan.rev !== this.#known.rev) {
          const remote = JSON.parse(plan.text);
          const isAhead = this.#isAhead;
          const mine = JSON.parse(JSON.stringify(store.data));
          const merged = isAhead ? mergeFromBase(JSON.parse(this.#known.text), mine, remote) : remote;
          store.takeOver(upgradePlan(merged));
          this.#known = plan;
          this.#isAhead = isAhead;
        }
        if (!this.#isAhead) break;
        const next = { rev: this.#known.rev + 1, text: JSON.stringify(store.data) };
        this.#isAhead = false;
        const isTaken = await this.#ask(tab, () => {
          if (account.plan.rev !== this.#known.rev) return false;
          account.plan = next;
          // Devices recognise their own writes, even if the answer is lost.
          this.#known = next;
          return true;
        }).catch((error) => {
          this.#isAhead = true;
          throw error;
        });
        if (!isTaken) this.#isAhead = true;
      }
      this.#state = 'synced';
    } catch {
      this.#state = 'offline';
    }
  }

  /** What the person sees of everything that is shared, by id. */
  seen(shareId: string): Record<string, SharedTaskData | SharedNoteData> {
    return this.do(() => {
      const share = this.engine.share(shareId);
      const records =
        this.isOwner && share
          ? [...this.engine.localRecords(share)].map(([id, { data }]) => [id, data] as const)
          : this.engine.recordsOf(shareId).map(({ record_id: id, data }) => [id, data] as const);
      return Object.fromEntries(records.sort(([one], [other]) => (one < other ? -1 : 1)));
    });
  }
}

/** A value that somebody has chosen for a field, and the one that they saw there before. */
interface Choice {
  id: string;
  field: string;
  said: unknown;
  over: unknown;
  by: string;
  /** The day that the task had for them. */
  day: string | null;
  /** Whether they have taken a tick back. */
  isUndone?: boolean;
}

class Life {
  readonly time: SimulatedTime;
  readonly random: () => number;
  readonly seats: Seat[];
  readonly choices: Choice[] = [];
  /** What was written into each line, by the record in which it stands. */
  readonly lines: { id: string; words: string[]; gone: string[]; by: string }[] = [];
  readonly added: string[] = [];
  /** Every title that somebody has given. */
  readonly titles = new Set(['Boxes', 'Keys', 'Lamps', 'Songs', 'Food']);
  /** Tasks that somebody has deleted, even if they were restored. */
  readonly deleted = new Set<string>();
  /** Tasks of the owner that only others have deleted. */
  readonly deletedByOthers = new Set<string>();
  /** Tasks of which the owner was told that somebody has deleted them. */
  readonly heardOf = new Set<string>();
  /** People who have left a share for a while. */
  readonly left = new Set<string>();
  readonly hasDoneLane: boolean;
  #count = 0;

  constructor(seed: number) {
    this.time = new SimulatedTime(seed, start);
    this.random = randomFrom(~seed);
    openBrowsers(this.time);
    this.hasDoneLane = this.random() < 0.4;
    const lanes = laneNames.map((name, order) => ({ id: `ln-${name}`, name, order }));
    const done = { id: 'ln-done', name: 'Done', order: 9, done: true as const };
    const sections = [{ id: 's-1', name: 'Songs', order: 0 }];
    const notebook = { id: 'nb-1', name: 'Choir', order: 0, createdAt: '2024-01-01', sections };
    const plan = makePlan({
      lists: [
        makeList('Inbox', { isInbox: true }),
        makeList('Trip', { lanes: this.hasDoneLane ? [...lanes, done] : lanes }),
      ],
      tasks: ['Boxes', 'Keys', 'Lamps'].map((title) =>
        makeTask(title, {
          ...{ listId: 'l-trip', laneId: 'ln-Do' },
          ...(title === 'Keys' && {
            scheduledFor: '2026-03-03',
            repeat: { unit: 'day', n: 1, from: 'scheduled' },
          }),
        }),
      ),
      notepads: [notebook] as never,
      notes: ['Songs', 'Food'].map((title) => ({
        ...makeNote(title, { body: 'First\nSecond' }),
        ...{ notebookId: 'nb-1', sectionId: 's-1' },
      })),
    });
    const isoStart = new Date(start).toISOString();
    const shares = [
      ['list', 'l-trip'],
      ['notebook', 'nb-1'],
    ].map(([kind, id]) => ({
      ...{ id: `share-${kind}`, owner_id: 'ann', owner_email: 'ann@example.com', kind: 'board' },
      ...{ board_kind: kind, object_id: id, name: 'Shared', meta: {}, rev: 1, created_at: isoStart },
    })) as unknown as Share[];
    const members = shares.flatMap(({ id }) =>
      (
        [
          ['cora', 'coowner'],
          ['pia', 'participant'],
        ] as [string, MemberRole][]
      ).map(([name, role]) => ({
        ...{ id: `${id}-${name}`, share_id: id, user_id: name, email: `${name}@example.com`, role },
        ...{ perms: { edit: true }, status: 'active', emailed_at: null, created_at: isoStart },
      })),
    ) as unknown as ShareMember[];
    const account = new LightAccount(shares, members, () => this.time.now());
    account.plan = { rev: 1, text: JSON.stringify(upgradePlan(plan)) };
    const names = ['ann', 'ann', ...(this.random() < 0.5 ? ['ann'] : []), 'cora', 'pia'];
    this.seats = names.map((name) => new Seat(name, this.time, account));
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.random() * items.length)] as Item;
  }

  newName = (by: string): string => `${by}${++this.#count}`;
}

/** Writes a line in small pieces, as an editor that saves while somebody types. */
async function writeLine(life: Life, seat: Seat): Promise<void> {
  const { time, random } = life;
  if (seat.isWriting) return;
  seat.isWriting = true;
  const { tab } = seat;
  const isPage = random() < 0.5;
  const shareId = isPage ? 'share-notebook' : 'share-list';
  const ids = Object.keys(seat.seen(shareId));
  const id = life.pick(ids.slice(0, 2));
  if (!id) {
    seat.isWriting = false;
    return;
  }
  const mark = life.newName(seat.name);
  const words = Array.from({ length: 2 + Math.floor(random() * 5) }, (_, at) => `${mark}.${at}`);
  const gone: string[] = [];
  const read = () => {
    const data = seat.seen(shareId)[id] as SharedNoteData & SharedTaskData;
    return isPage ? noteHtml(data) : (data?.note ?? '');
  };
  const merge = isPage ? mergeMarkup : mergePlainTexts;
  const place = random();
  let shown = read();
  // Some write on in a line that is there, where others may do so, too.
  let line = (isPage && random() < 0.3 && shown.match(/<p>(First.*?)<\/p>/)?.[1]) || '';
  const begun = line && `${line} `;
  // The owner's fields notice when their text is deleted, even if it comes back before the next letter. They then still
  // show it as it was last.
  let [last, isRestored] = [shown, false];
  const stopLooking = seat.store.subscribe(() => {
    isRestored ||= !(id in seat.seen(shareId));
    if (!isRestored) last = read();
  });
  /** Brings the field from one text to the next, and saves it. */
  const type = (next: string) => {
    const stored = read();
    if (isRestored && seat.isOwner) shown = merge('', last, stored, true);
    let typed: string;
    const ends = isPage ? /(?<=<\/p>)/ : /(?<=\n)/;
    const shape = (text: string) => (isPage ? `<p>${text}</p>` : `${text}\n`);
    const before = (isPage || !shown ? shown : `${shown}\n`).split(ends).filter(Boolean);
    if (line) typed = before.map((each) => (each === shape(line) ? shape(next) : each)).join('');
    else typed = (place < 0.7 ? [...before, shape(next)] : [shape(next), ...before]).join('');
    if (!isPage) typed = typed.replace(/\n$/, '');
    line = next;
    const merged = stored === shown || isRestored ? typed : merge(shown, typed, stored);
    isRestored = false;
    const over = shown;
    shown = typed;
    const page = { html: merged, body: htmlToPlainText(merged) };
    if (seat.isOwner) {
      if (isPage) seat.do(() => seat.store.updateNote(id, page));
      else seat.do(() => seat.store.updateTask(id, { note: merged }));
    } else if (isPage) void seat.do(() => seat.engine.editNote(shareId, id, page));
    else void seat.do(() => seat.engine.editTask(shareId, id, { note: typed }, { note: over }));
  };
  const text = words.join(' ');
  // The person stops when the page is closed, when they have left the share, or when they get something back.
  const { length: before } = seat.returned;
  const canGoOn = () => !tab.closed && id in seat.seen(shareId) && seat.returned.length === before;
  // Two lines that somebody has begun on two devices can be told apart.
  let { length } = mark;
  while (length < text.length && canGoOn()) {
    length += 1 + Math.floor(random() * 9);
    type(begun + text.slice(0, length));
    await time.sleep(300 + random() * (random() < 0.2 ? 20_000 : 4_000));
  }
  if (length < text.length) words.splice(text.slice(0, length).split(' ').length - 1);
  else if (random() < 0.4 && canGoOn()) {
    // A word was wrong.
    const wrong = life.pick(words);
    gone.push(wrong);
    words[words.indexOf(wrong)] = `${wrong}!`;
    type(begun + words.join(' '));
  }
  stopLooking();
  life.lines.push({ id, words, gone, by: seat.name });
  seat.isWriting = false;
}

/** Gives a field of a task a value that it never had. */
async function choose(life: Life, seat: Seat): Promise<void> {
  const seen = seat.seen('share-list') as Record<string, SharedTaskData>;
  const id = life.pick(Object.keys(seen));
  const task = seen[id];
  if (!task) return;
  const { choices } = life;
  const field = life.pick(['status', 'laneId', 'laneId', 'scheduledFor', 'deadline', 'assignee', 'title']);
  const used = choices.filter((choice) => choice.id === id && choice.field === field);
  const count = used.length + 1;
  const day = `2026-0${field === 'deadline' ? 5 : 4}-${String(count).padStart(2, '0')}`;
  const name = life.newName(seat.name);
  // Some add a word to a title while others replace one.
  const title = count % 2 ? `${task.title} ${name}` : task.title.replace(/^\S+/, name);
  const values: Record<string, unknown> = {
    status: 'done',
    laneId: `ln-${laneNames[count]}`,
    scheduledFor: day,
    deadline: day,
    assignee: `ca:${count}`,
    title,
  };
  const said = values[field];
  const over = (task as unknown as Record<string, unknown>)[field] ?? null;
  if (field === 'laneId' && (count >= laneNames.length || task.status === 'done')) return;
  if (field === 'status' && task.status === 'done') return;
  // The next one of a series may have had it from the beginning.
  if (said === over || used.some((choice) => choice.over === said)) return;
  // A card that somebody may not move stays where it is, such as after they have left.
  if (field === 'laneId' && !seat.isOwner && !seat.engine.canMove('share-list', id, String(said))) return;
  const choice: Choice = { id, field, said, over, by: seat.name, day: task.scheduledFor ?? null };
  choices.push(choice);
  if (field === 'title') life.titles.add(title);
  if (seat.isOwner) {
    if (field === 'status') seat.do(() => seat.store.toggleTaskDone(id));
    else seat.do(() => seat.store.updateTask(id, { [field]: said }));
    if (life.random() < 0.2) await closePage(life, seat);
    return;
  }
  const { engine } = seat;
  void seat.do(() => {
    if (field === 'status') return engine.setDone('share-list', id, true);
    if (field === 'laneId') return engine.moveTask('share-list', id, String(said));
    return engine.editTask('share-list', id, { [field]: said });
  });
  if (field !== 'status' || life.random() < 0.8) return;
  await life.time.sleep(life.random() * 10_000);
  if (seat.tab.closed || seat.engine.task('share-list', id)?.data.status !== 'done') return;
  choice.isUndone = true;
  loseNext(life, id);
  void seat.do(() => seat.engine.setDone('share-list', id, false));
}

/** The next task of a series goes when the one before is open again, and with it what others are just writing there. */
const loseNext = ({ deleted }: Life, id: string) => deleted.add(nextOccurrenceId({ id }));

async function add(life: Life, seat: Seat): Promise<void> {
  const title = life.newName(seat.name);
  life.titles.add(title);
  if (seat.isOwner) seat.do(() => seat.store.addTask(title, { listId: 'l-trip' }));
  else void seat.do(() => seat.engine.addTask('share-list', title, null));
  const made = Object.entries(seat.seen('share-list')).find(([, task]) => task.title === title);
  if (made) life.added.push(made[0]);
  // Some close the page at once.
  if (seat.isOwner && life.random() < 0.3) await closePage(life, seat);
}

/** The tasks that the owner deletes with a task, if it repeats. */
const seriesOfTask = ({ store: { data } }: Seat, id: string): string[] => {
  const task = recordById(data.tasks, id);
  return task ? seriesOf(data, task).map((each) => each.id) : [];
};

/** Deletes a task, which the owner often restores, while others may be writing there. */
async function remove(life: Life, seat: Seat): Promise<void> {
  const { random, time, deleted, deletedByOthers } = life;
  const { store, engine, tab } = seat;
  const id = life.pick(Object.keys(seat.seen('share-list')));
  if (!id || (!seat.isOwner && !engine.can('share-list', 'delete'))) return;
  const isOwners = life.seats.some((each) => each.isOwner && recordById(each.store.data.tasks, id));
  if (seat.isOwner) deletedByOthers.delete(id);
  else if (isOwners && !deleted.has(id)) deletedByOthers.add(id);
  deleted.add(id);
  for (const each of seat.isOwner ? seriesOfTask(seat, id) : []) {
    deleted.add(each);
    deletedByOthers.delete(each);
  }
  void seat.do(() => (seat.isOwner ? store.deleteTask(id) : engine.deleteTask('share-list', id)));
  const step = store.lastUndo;
  await time.sleep(random() * 8_000);
  if (seat.isOwner && random() < 0.5 && !tab.closed) seat.do(() => store.undoThis(step));
}

/** Hears on a device of the owner that others have deleted tasks, and brings some of them back. */
async function hearOfDeleted(life: Life, seat: Seat, taskIds: readonly string[]): Promise<void> {
  for (const id of taskIds) life.heardOf.add(id);
  if (life.random() < 0.5) return;
  await life.time.sleep(life.random() * 8_000);
  if (seat.tab.closed) return;
  for (const id of taskIds) {
    seat.do(() => seat.store.returnSharedTask(id));
    loseNext(life, id);
  }
}

const bothShares = ['share-list', 'share-notebook'];

/** Joins again where the person has left. Without a connection, they try again later. */
const comeBack = (seat: Seat) =>
  seat.do(async () => {
    for (const id of bothShares) {
      if (seat.engine.myMembership(id)?.status === 'left') await seat.engine.respond(id, true);
    }
  });

async function leave({ time, random, left }: Life, seat: Seat): Promise<void> {
  if (seat.isOwner) return;
  left.add(seat.name);
  void seat.engine.leave(random() < 0.5 ? 'share-list' : 'share-notebook').catch(() => {});
  await time.sleep(random() * 20_000);
  if (!seat.tab.closed) void comeBack(seat);
}

const closePage = async ({ random }: Life, seat: Seat) =>
  seat.closeFor(random() * (random() < 0.5 ? 2_000 : 40_000), random() < 0.5);

const goOffline = async ({ time, random }: Life, seat: Seat) => {
  seat.isOnline = false;
  await time.sleep(5_000 + random() * 60_000);
  seat.isOnline = true;
  seat.do(() => seat.tab.dispatchEvent(new Event('online')));
};

const acts: [number, (life: Life, seat: Seat) => Promise<void>][] = [
  [5, writeLine],
  [10, choose],
  [2, add],
  [1, remove],
  [1, leave],
  [1, closePage],
  [1, goOffline],
  [3, async (_, { engine }) => void engine.run()],
  [3, async (_, seat) => void seat.syncPlan()],
];
const weightedActs = acts.flatMap(([weight, act]) => Array.from({ length: weight }, () => act));

async function comeToRest({ seats, time }: Life): Promise<void> {
  let before = '';
  for (let tries = 0; tries < 30; tries++) {
    for (const seat of seats) {
      await seat.syncPlan();
      await seat.do(() => seat.engine.run());
    }
    await time.sleep(6_000);
    const now = JSON.stringify(seats.map((seat) => [seat.seen('share-list'), seat.seen('share-notebook')]));
    if (now === before) return;
    before = now;
  }
}

async function live(life: Life): Promise<void> {
  const { seats, time, random } = life;
  for (const seat of seats) {
    await seat.open();
    await seat.do(() => seat.engine.run());
  }
  for (const seat of seats) seat.start();
  await comeToRest(life);
  const going: Promise<void>[] = [];
  for (const seat of seats) seat.onDeleted = (ids) => going.push(hearOfDeleted(life, seat, ids));
  for (let step = 0; step < 30; step++) {
    // All pages can be closed for a moment.
    const seat: Seat | undefined = life.pick(seats.filter(({ tab }) => !tab.closed));
    const act = life.pick(weightedActs);
    if (seat) going.push(seat.do(() => act(life, seat)));
    await time.sleep(random() * (random() < 0.2 ? 20_000 : 3_000));
  }
  await Promise.all(going);
  await comeToRest(life);
  for (const seat of seats) await comeBack(seat);
  await comeToRest(life);
}

const timesIn = (text: string, word: string) =>
  text.split(/[\s<>]|&nbsp;/).filter((each) => each === word).length;

/** What was lost, came back or is there twice. */
function faultsOf(life: Life): string[] {
  const { lines, choices, seats, added, titles, deleted, deletedByOthers, heardOf, left } = life;
  const [owner] = seats as [Seat];
  const seen = { ...owner.seen('share-list'), ...owner.seen('share-notebook') };
  const old = ['n-songs', 'n-food'].map((id) => ({ id, words: ['First', 'Second'], gone: [], by: '' }));
  const faults = added.filter((id) => !seen[id] && !deleted.has(id)).map((id) => `task lost: ${id}`);
  // What others have deleted waits in the trash as everybody has left it.
  const trash = owner.do(() => {
    const { data } = owner.store;
    return new Map(listedTrash(data).map(({ id }) => [id, recordById(data.tasks, id)]));
  });
  for (const id of deletedByOthers) {
    if (!seen[id] && !trash.has(id)) faults.push(`not in the trash: ${id}`);
    const task = trash.get(id);
    const next = nextOccurrenceId({ id });
    if (task?.repeat && !seen[next] && !deleted.has(next)) faults.push(`series ended: ${id}`);
    if (!seen[id] && !heardOf.has(id)) faults.push(`gone without a word: ${id}`);
  }
  /** Whether something could not be written, and its writer has it back. */
  const isReturned = (id: string, by: string, said: unknown) =>
    (deleted.has(id) || left.has(by)) &&
    seats.some(({ returned }) =>
      returned.some(
        ({ recordId, change }) => recordId === id && JSON.stringify(change).includes(String(said)),
      ),
    );
  /** Whether somebody was told that a task has another day than the one for which they have ticked it. */
  const wasMoved = (id: string, by: string) =>
    seats.some(
      ({ name, returned, told }) =>
        name === by &&
        returned.some(({ recordId, change }) => recordId === id && change.data?.status === 'done') &&
        told.some((text) => text.includes('It’s now planned for')),
    );
  for (const { id, words, gone, by } of [...old, ...lines]) {
    const data = (seen[id] ?? trash.get(id)) as SharedNoteData & SharedTaskData;
    if (!data && deleted.has(id)) continue;
    const text = data?.note ?? noteHtml(data);
    // What the owner has deleted on one device is gone on the others, too.
    const mayLack = (word: string) => (by === 'ann' && deleted.has(id)) || isReturned(id, by, word);
    // What was written in a task that another device had ticked stands in the next one of its series.
    const next = (seen[nextOccurrenceId({ id })] as SharedTaskData | undefined)?.note ?? '';
    for (const word of words) {
      const times = timesIn(text, word) || timesIn(next, word);
      if (times > 1 || (times === 0 && !mayLack(word))) faults.push(`word ${times}×: “${word}” in ${id}`);
    }
    for (const word of gone) {
      if (timesIn(text, word) > 0 && !mayLack(`${word}!`)) faults.push(`word back: “${word}” in ${id}`);
    }
  }
  for (const { id, field, said, over, by, isUndone } of choices) {
    if (deleted.has(id) || isReturned(id, by, isUndone ? over : said)) continue;
    if (field === 'status' && !isUndone && wasMoved(id, by)) continue;
    // Whoever takes a tick back also opens what others have ticked, and brings back its column.
    const isReopened = choices.some((other) => other.isUndone && other.id === id);
    if (!isUndone && isReopened && ['status', 'laneId'].includes(field)) continue;
    const now = (seen[id] as unknown as Record<string, unknown>)?.[field] ?? null;
    // Whoever has ticked it off after that has chosen the same.
    const isTicked = choices.some((other) => !other.isUndone && other.id === id && other.field === 'status');
    const isBack = now === said && !(field === 'status' && isTicked);
    // A tick counts for the day that a repeating task had there, though somebody else has moved it: it is done, and
    // goes on from that day.
    const isOfTick = choices.some(
      (other) => other.id === id && other.field === 'status' && other.day === now,
    );
    if (field === 'scheduledFor' && isOfTick && (isReopened || seriesOfTask(owner, id).length > 1)) continue;
    // If another device had done a task for an earlier day, what was chosen in it goes on to the next one.
    const next = seen[nextOccurrenceId({ id })] as unknown as Record<string, unknown> | undefined;
    if (!isUndone && field !== 'status' && next?.[field] === said) continue;
    if (isUndone ? isBack : field === 'status' ? now !== said : now === over)
      faults.push(`${field} undone: ${now} on ${id}, not “${said}” by ${by}`);
  }
  for (const { title } of Object.values(seen)) {
    if (!titles.has(title)) faults.push(`title that nobody wrote: ${title}`);
  }
  const told = seats.flatMap((seat) => (seat.isOwner ? seat.told : []));
  for (const [at, text] of told.entries()) if (told.indexOf(text) < at) faults.push(`told twice: ${text}`);
  const [first, ...others] = seats.map((seat) =>
    bothShares.map((share) =>
      Object.entries(seat.seen(share)).map(([id, data]) => {
        const { order, doneAt, history, ...rest } = data as SharedTaskData;
        return [id, rest];
      }),
    ),
  );
  others.forEach((other, at) => {
    if (JSON.stringify(sorted(other)) !== JSON.stringify(sorted(first)))
      faults.push(`unlike: ${seats[at + 1]?.name}/${at + 1} sees something else`);
  });
  return faults;
}

const sorted = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(sorted);
  if (typeof value !== 'object' || !value) return value;
  const fields = Object.entries(value).filter(([, each]) => each !== null && each !== undefined);
  return fields.sort(([one], [other]) => (one < other ? -1 : 1)).map(([key, each]) => [key, sorted(each)]);
};

test.each(seeds)(
  'what people write and choose on a share is there in the end, once (seed %i)',
  async (seed) => {
    const life = new Life(seed);
    try {
      await life.time.run(() => live(life));
      expect(faultsOf(life)).toEqual([]);
    } finally {
      for (const { tab } of life.seats) tab.close({ crash: true });
    }
  },
);
