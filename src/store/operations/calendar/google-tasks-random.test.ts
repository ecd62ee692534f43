import fc from 'fast-check';
import { beforeEach, expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import {
  type GoogleTask,
  type GoogleTaskFields,
  gtaskDueOfDay,
  gtaskFieldsOfTask,
  snapshotOfGoogleFields,
} from '#plan/calendar/google-tasks-fields.ts';
import { planGoogleTasksSync } from '#plan/calendar/google-tasks-sync.ts';
import type { PlanStore } from '#store/plan-store.ts';

// Both sides are changed at random, with syncs in between; then they must come to say the same.

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const now = () => new Date().toISOString();
const listId = 'G';

/** A Google list that is reached without delay and never fails. */
class GoogleList {
  readonly tasks = new Map<string, GoogleTask>();
  #made = 0;

  write(id: string | undefined, fields: Partial<GoogleTaskFields>): GoogleTask {
    const task = { id: id ?? `g${++this.#made}`, ...this.tasks.get(id ?? ''), ...fields, updated: now() };
    this.tasks.set(task.id, task);
    return task;
  }

  delete(id: string): void {
    const task = this.tasks.get(id);
    if (task) this.tasks.set(id, { ...task, deleted: true, updated: now() });
  }

  get live(): GoogleTask[] {
    return [...this.tasks.values()].filter((task) => !task.deleted);
  }
}

function sync(store: PlanStore, google: GoogleList): void {
  store.unlinkMovedGtasks();
  store.settleGtaskGone();
  const removals = store.sendableGtaskGone().map(({ id }) => id);
  for (const id of removals) google.delete(id);
  store.markGtaskGoneSent(removals);

  const since = store.gtaskSyncedAt('list', 'l-home');
  const syncedAt = now();
  const planFrom = (from: string) =>
    planGoogleTasksSync(
      store.tasksForGoogle('list', 'l-home'),
      [...google.tasks.values()].filter((task) => (task.updated ?? '') >= from),
      since,
      { gone: new Set(), known: store.knownGtaskIds() },
    );
  let plan = planFrom(since ?? '');
  if (plan.push.some((push) => !push.gtaskId)) plan = planFrom('');
  const made = new Map<string, { gtaskId: string; updated: string }>();
  const seen = new Map<string, string>();
  for (const { gtaskId, localId, fields } of plan.push) {
    const { id, updated = '' } = google.write(gtaskId, fields);
    if (gtaskId) seen.set(localId, updated);
    else made.set(localId, { gtaskId: id, updated });
  }
  store.applyGtaskPlan('list', 'l-home', plan, made, syncedAt, seen);
}

const edits = ['make', 'rename', 'describe', 'plan', 'tick', 'delete', 'sync'] as const;
const days = ['2026-03-04', '2026-03-05', null];

/** Does one edit on the person's side; `pick` chooses the task, `n` makes every text another one. */
function editHere(store: PlanStore, edit: (typeof edits)[number], pick: number, n: number): void {
  const open = store.data.tasks.filter((task) => task.status !== 'released');
  const id = open[pick % open.length]?.id ?? '';
  if (edit === 'make') store.addTask(`Here ${n}`, { listId: 'l-home' });
  else if (edit === 'rename') store.updateTask(id, { title: `Renamed here ${n}` });
  else if (edit === 'describe') store.updateTask(id, { note: `Note here ${n}` });
  else if (edit === 'plan') store.scheduleTask(id, days[n % 3] ?? null);
  else if (edit === 'tick') store.toggleTaskDone(id);
  else store.deleteTask(id);
}

function editThere(google: GoogleList, edit: (typeof edits)[number], pick: number, n: number): void {
  const task = google.live[pick % google.live.length];
  if (edit === 'make') google.write(undefined, { title: `There ${n}`, status: 'needsAction' });
  else if (!task) return;
  else if (edit === 'rename') google.write(task.id, { title: `Renamed there ${n}` });
  else if (edit === 'describe') google.write(task.id, { notes: `Note there ${n}` });
  else if (edit === 'plan') google.write(task.id, { due: gtaskDueOfDay(days[n % 3] ?? null) });
  else if (edit === 'tick') {
    google.write(task.id, { status: task.status === 'completed' ? 'needsAction' : 'completed' });
  } else google.delete(task.id);
}

test('whatever is changed on both sides, they come to hold the same tasks', () => {
  const anEdit = fc.tuple(fc.constantFrom(...edits), fc.boolean(), fc.nat(9));
  fc.assert(
    fc.property(fc.array(anEdit, { maxLength: 25 }), (steps) => {
      const store = makeStore({ lists: [makeList('Home', { gtaskListId: listId })] });
      const google = new GoogleList();
      const tick = () => vi.setSystemTime(Date.now() + 1000);
      for (const [n, [edit, isHere, pick]] of steps.entries()) {
        tick();
        if (edit === 'sync') sync(store, google);
        else if (isHere) editHere(store, edit, pick, n);
        else editThere(google, edit, pick, n);
      }
      for (let round = 0; round < 3; round++) {
        tick();
        sync(store, google);
      }
      const here = store.data.tasks
        .filter((task) => task.gtaskId && task.status !== 'released')
        .map((task) => [task.gtaskId, gtaskFieldsOfTask(task)] as const);
      const there = google.live.map((task) => [task.id, snapshotOfGoogleFields(task)] as const);
      // What was done before its list was first synced stays on its own side.
      const known = new Set(here.map(([id]) => id));
      const old = there.filter(([id, task]) => !known.has(id) && task.done);
      expect(new Map(here)).toEqual(new Map(there.filter((entry) => !old.includes(entry))));
      const unlinked = store.data.tasks.filter((task) => !task.gtaskId && task.status !== 'released');
      expect(unlinked.filter((task) => task.status === 'open')).toEqual([]);
      const count = (edit: string) => steps.filter(([each]) => each === edit).length;
      expect(there.length + unlinked.length).toBeGreaterThanOrEqual(count('make') - count('delete'));
    }),
    { numRuns: 300 },
  );
});
