import { expect, onTestFinished, test } from 'vitest';
import { Browser, openBrowsers } from '#kit/browsers.ts';
import { PlanPage } from '#kit/plan-page.ts';
import { randomFrom, SimulatedTime } from '#kit/simulated-time.ts';
import { standIn } from '#kit/stand-in.ts';
import { password, Visitor } from '#kit/visitor.ts';
import type { MemberRole, ShareRight } from '#plan/sharing/rights.ts';
import type { SharedRecord } from '#plan/sharing/share-state.ts';
import type { Fault } from '../../../backend/local/faults.ts';
import { ShareEngine } from './share-engine.ts';

// Ann shares a list, and uses it on two devices. Cora manages it with her, Paul is a participant, and Pia, who can also
// change everything, has two tabs. They all work at the same time, on slow connections that lose answers. In the end,
// all of them must see the same. No change may be reverted that somebody made with the current version in front of
// them. And each line that somebody added below those of others must be there once.
//
// A seed makes a run repeatable: use ORVANE_SHARE_SEED. After a change to sharing, try ORVANE_SHARE_SEED=1
// ORVANE_SHARE_RUNS=50.

const { ORVANE_SHARE_SEED: firstSeed, ORVANE_SHARE_RUNS: runs = 1 } = process.env;
const steps = Number(process.env.ORVANE_SHARE_STEPS ?? 60);
const seeds = firstSeed
  ? Array.from({ length: Number(runs) }, (_, run) => Number(firstSeed) + run)
  : [1, 2, 3];
const start = Date.parse('2026-03-03T08:00:00Z');

/** A person at a device. */
interface Seat {
  name: string;
  page: PlanPage;
  engine: ShareEngine;
}

/** A text that somebody wrote, and the text that it replaced. */
interface Word {
  said: string;
  over: string | undefined;
}

const members: { name: string; role: MemberRole; perms: Partial<Record<ShareRight, boolean>> }[] = [
  { name: 'cora', role: 'coowner', perms: {} },
  { name: 'paul', role: 'participant', perms: {} },
  { name: 'pia', role: 'participant', perms: { edit: true, delete: true } },
];

class Life {
  readonly time: SimulatedTime;
  readonly random: () => number;
  readonly seats: Seat[] = [];
  readonly addresses = new Map<string, string>();
  /** The titles that reached the account or the plan, by task. */
  readonly words = new Map<string, Word[]>();
  /** The lines that reached a note, each with the id of its task. */
  readonly lines = new Map<string, string>();
  readonly added = new Set<string>();
  readonly deleted = new Set<string>();
  /** Tasks that were changed. A change that is made while the task is deleted elsewhere restores it. */
  readonly changed = new Set<string>();
  /** Texts that were written without the necessary right. */
  readonly forbidden: string[] = [];
  listId = '';
  shareId = '';
  #count = 0;

  constructor(seed: number) {
    this.time = new SimulatedTime(seed, start);
    this.random = randomFrom(~seed);
    for (const name of ['ann', ...members.map((member) => member.name)]) {
      this.addresses.set(name, `${name}-${seed}-${Math.random()}@example.com`);
    }
  }

  pick<Item>(items: readonly Item[]): Item | undefined {
    return items[Math.floor(this.random() * items.length)];
  }

  readonly newWord = (by: string): string => `${by} ${++this.#count}`;

  say(id: string, word: Word): void {
    this.words.set(id, [...(this.words.get(id) ?? []), word]);
  }

  /**
   * If Ann deletes a task on one device, her own changes to it on the other one are lost with it. This is so even if
   * she restores it, or if somebody who was writing there brings it back.
   */
  forgetOwn(taskId: string): void {
    const words = this.words.get(taskId) ?? [];
    this.words.set(
      taskId,
      words.filter(({ said }) => !said.startsWith('ann')),
    );
    for (const [line, id] of this.lines) if (id === taskId && line.startsWith('ann')) this.lines.delete(line);
  }

  async open(name: string, browser = new Browser()): Promise<void> {
    const page = await PlanPage.open(browser);
    if (!page.do((_, sync) => sync.storedUserId)) {
      await page.signIn(this.addresses.get(name) ?? '', password);
    }
    const engine = await page.do((store, sync) => ShareEngine.open(store, sync));
    this.seats.push({ name, page, engine });
  }

  get owner(): Seat {
    return this.seats[0] as Seat;
  }

  async begin(): Promise<void> {
    for (const name of ['ann', 'ann', ...members.map((member) => member.name)]) await this.open(name);
    await this.open('pia', this.seats.at(-1)?.page.tab.browser);
    const { page, engine } = this.owner;
    page.do((store) => {
      this.listId = store.addList('Move house', { laneNames: ['Do', 'Next'] }).id;
      for (const title of ['Boxes', 'Van', 'Keys']) store.addTask(title, { listId: this.listId });
    });
    const share = await page.do(() => engine.shareBoard('list', this.listId, 'Move house'));
    this.shareId = share?.id ?? '';
    for (const { name, role, perms } of members) {
      await page.do(() => engine.invite(this.shareId, this.addresses.get(name) ?? '', role));
      const member = engine.membersOf(this.shareId).find((each) => each.email === this.addresses.get(name));
      if (member) await page.do(() => engine.updateMember(member, { perms }));
    }
    for (const seat of this.seats) {
      await seat.page.do(() => seat.engine.run());
      await seat.page.do(() => seat.engine.respond(this.shareId, true));
      seat.page.do(() => seat.engine.start());
    }
    await this.comeToRest();
  }

  /** Syncs everybody until nobody finds anything new. */
  async comeToRest(): Promise<void> {
    let before = '';
    for (let tries = 0; tries < 40; tries++) {
      for (const { page, engine } of this.seats) {
        await page.do((_, sync) => sync.run());
        await page.do(() => engine.run());
      }
      await this.time.sleep(6_000);
      const now = JSON.stringify(this.seats.map((seat) => this.seenBy(seat)));
      if (now === before && this.seats.every(({ page }) => !page.sync.hasUnsynced)) return;
      before = now;
    }
  }

  /** Returns changes that are missing in the end, although nobody who knew about them has replaced them. */
  undoneIn(seen: Record<string, Record<string, unknown>>): string[] {
    const undone = [...this.words].flatMap(([id, words]) => {
      const found = seen[id]?.title;
      const over = words.find((word) => seen[id] && word.over === found);
      return over ? [`“${found}” is there again, and not “${over.said}”`] : [];
    });
    const written = [...this.lines].flatMap(([line, id]) => {
      const note = String(seen[id]?.note).split('\n');
      const times = note.filter((each) => each === line).length;
      return !seen[id] || times === 1 ? [] : [`“${line}” stands there ${times} times`];
    });
    const lost = [...this.added].filter((id) => !seen[id] && !this.deleted.has(id));
    const back = [...this.deleted].filter((id) => seen[id] && !this.changed.has(id));
    return [
      ...undone,
      ...written,
      ...lost.map((id) => `${id} is lost`),
      ...back.map((id) => `${id} has come back`),
    ];
  }

  /** The tasks as a person sees them, by id. */
  seenBy({ name, page, engine }: Seat): Record<string, Record<string, unknown>> {
    return page.do(() => {
      const share = engine.share(this.shareId);
      const records: [string, SharedRecord['data']][] =
        name === 'ann' && share
          ? [...engine.localRecords(share)].map(([id, { data }]) => [id, data])
          : engine.recordsOf(this.shareId).map(({ record_id: id, data }) => [id, data]);
      const sorted = records.sort(([one], [other]) => (one < other ? -1 : 1));
      return Object.fromEntries(sorted.map(([id, data]) => [id, { ...data }]));
    });
  }
}

/** An action of a person at their device. */
type Act = (life: Life, seat: Seat) => unknown;

/** Changes a title, usually of one of the few tasks that everybody works on. */
const write: Act = async (life, seat) => {
  const { name, page, engine } = seat;
  const seen = life.seenBy(seat);
  const ids = Object.keys(seen);
  const id = life.pick(life.random() < 0.8 ? ids.slice(0, 2) : ids);
  if (!id) return;
  const title = life.newWord(name);
  const mayEdit = engine.can(life.shareId, 'edit');
  const word = { said: title, over: String(seen[id]?.title) };
  if (name === 'ann') page.store.updateTask(id, { title });
  // Without the right, the change must have no effect.
  else if (!(await engine.patchRecord(life.shareId, id, { title }))) return;
  if (!mayEdit) life.forbidden.push(title);
  life.changed.add(id);
  life.say(id, word);
};

/** Adds a line below the text that others have written on a task. */
const jot: Act = async (life, seat) => {
  const { name, page, engine } = seat;
  const seen = life.seenBy(seat);
  const id = life.pick(Object.keys(seen).slice(0, 2));
  if (!id || !engine.can(life.shareId, 'edit')) return;
  const line = life.newWord(name);
  const note = [seen[id]?.note, line].filter(Boolean).join('\n');
  life.changed.add(id);
  if (name === 'ann') page.store.updateTask(id, { note });
  else if (!(await engine.patchRecord(life.shareId, id, { note }))) return;
  life.lines.set(line, id);
};

const tick: Act = (life, seat) => {
  const id = life.pick(Object.keys(life.seenBy(seat)));
  if (!id) return;
  life.changed.add(id);
  if (seat.name === 'ann') seat.page.store.toggleTaskDone(id);
  else void seat.engine.setDone(life.shareId, id, life.random() < 0.7);
};

const add: Act = async ({ listId, shareId, added, newWord }, { name, page, engine }) => {
  const title = newWord(name);
  if (name === 'ann') {
    added.add(page.store.addTask(title, { listId }).id);
    return;
  }
  await engine.addTask(shareId, title, null);
  // If the account has refused the task, it isn't there any more.
  const made = engine.recordsOf(shareId).find((record) => record.data.title === title);
  if (made) added.add(made.record_id);
};

const remove: Act = async (life, seat) => {
  const { name, page, engine } = seat;
  const id = life.pick(Object.keys(life.seenBy(seat)));
  if (!id || !engine.can(life.shareId, 'delete')) return;
  const deleting = name === 'ann' ? page.store.deleteTask(id) : engine.deleteTask(life.shareId, id);
  const step = page.store.lastUndo;
  await deleting;
  const isThere = engine.recordsOf(life.shareId).some((record) => record.record_id === id);
  if (!isThere) life.deleted.add(id);
  if (name !== 'ann') return;
  life.forgetOwn(id);
  if (life.random() < 0.5) return;
  // Ann restores it again, while others may have been writing there.
  await life.time.sleep(life.random() * 8_000);
  page.do(() => page.store.undoThis(step));
  life.changed.add(id);
  life.forgetOwn(id);
};

/** Joins again, after a new invitation if necessary. */
async function comeBack({ owner, shareId, addresses }: Life, { name, engine }: Seat): Promise<void> {
  const member = members.find((each) => each.name === name);
  const status = engine.myMembership(shareId)?.status;
  if (!member || status === 'active') return;
  if (status !== 'invited') {
    await owner.page.do(() => owner.engine.run());
    await owner.page.do(() => owner.engine.invite(shareId, addresses.get(name) ?? '', member.role));
    await engine.run();
  }
  await engine.respond(shareId, true);
}

const leaveAndComeBack: Act = async (life, seat) => {
  if (seat.name === 'ann') return;
  try {
    await seat.engine.leave(life.shareId);
    await life.time.sleep(life.random() * 5_000);
    await comeBack(life, seat);
  } catch {
    // The connection failed. The person tries again at the end.
  }
};

const acts: [number, Act][] = [
  [16, write],
  [8, jot],
  [5, tick],
  [4, add],
  [2, remove],
  [1, leaveAndComeBack],
  [4, (_, { engine }) => void engine.run()],
  [8, ({ seats }) => void seats[1]?.page.do((_, sync) => sync.run())],
  [8, ({ seats }) => void seats[0]?.page.do((_, sync) => sync.run())],
];
const weightedActs = acts.flatMap(([weight, act]) => Array.from({ length: weight }, () => act));

const faults: Fault[] = [
  { fault: 'lost-answer', at: 'shared_records', method: 'PATCH', times: 1 },
  { fault: 'lost-answer', at: 'shared_records', method: 'POST', times: 1 },
  { fault: 'no-answer', at: 'rest/v1', times: 1 },
  { fault: 503, at: 'rest/v1', times: 1 },
  { fault: 'lost-answer', at: 'orvane_store', method: 'PATCH', times: 1 },
];

async function live(life: Life): Promise<void> {
  await life.begin();
  for (let step = 0; step < steps; step++) {
    const seat = life.pick(life.seats);
    const act = life.pick(weightedActs);
    seat?.page.do(() => void act?.(life, seat));
    if (life.random() < 0.1) standIn.faults.add(life.pick(faults) as Fault);
    await life.time.sleep(life.random() * (life.random() < 0.2 ? 6_000 : 800));
  }
  standIn.faults.clear();
  await life.time.sleep(10_000);
  await life.comeToRest();
  for (const seat of life.seats) {
    // People can only be invited again after the owner knows that they have left.
    for (let tries = 0; tries < 10; tries++) {
      await seat.page.do(() => comeBack(life, seat)).catch(() => life.time.sleep(5_000));
    }
  }
  await life.comeToRest();
}

test.each(seeds)(
  'people who share a list all see the same in the end, and nobody’s changes are lost (seed %i)',
  async (seed) => {
    const life = new Life(seed);
    openBrowsers(life.time);
    for (const address of life.addresses.values()) await Visitor.arrive(standIn, address);
    onTestFinished(() => {
      for (const { page } of life.seats) page.tab.close();
    });
    await life.time.run(() => live(life));

    const [seen = {}, ...others] = life.seats.map((seat) => life.seenBy(seat));
    for (const other of others) expect(other).toEqual(seen);
    expect(life.undoneIn(seen)).toEqual([]);
    expect(life.forbidden).toEqual([]);
  },
  120_000,
);
