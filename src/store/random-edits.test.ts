import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { contentsAfterUndo, planContents, withoutEmpty } from '#kit/plan-contents.ts';
import { makeGoal, makeHabit, makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { taskActivity } from '#plan/changes/activity.ts';
import { diffPlan } from '#plan/changes/change-lists.ts';
import { addHistoryEntries, fieldChanges } from '#plan/changes/history.ts';
import { takeEveryRecord } from '#plan/document/every-record.ts';
import type { HistoryEntry } from '#plan/document/history-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { stampedCollections, untimedTaskFields } from '#plan/document/stamped-collections.ts';
import type { GtaskGoneEntry, Task } from '#plan/document/task-types.ts';
import { withChanges, withoutChanges } from '#plan/sync/plan-changes.ts';
import { takeInChanges } from '#plan/sync/take-in-changes.ts';
import { changesBetween } from './changes-between.ts';
import { takePicture } from './plan-picture.ts';
import { StoreCore } from './store-core.ts';
import type { PlanSave, SaveOutcome } from './stored-plan.ts';

// The store finds out what has changed without turning everything into text. Here it is compared with a commit that
// does exactly that, and with undo steps made from two whole copies of the plan.

const minute = 60_000;
const start = Date.parse('2026-03-04T10:00:00.000Z');

beforeEach(() => setClock(new Date(start).toISOString()));

/** Makes both commits draw the same ids. */
function repeatRandom(): void {
  let drawn = 0;
  vi.spyOn(Math, 'random').mockImplementation(() => (++drawn * 0.618_033_988_7) % 1);
}
afterEach(() => vi.restoreAllMocks());

type Fields = Record<string, unknown> & { id: string };

const recordsOf = (plan: PlanDocument, key: string) =>
  ((plan as unknown as Record<string, Fields[]>)[key] ?? []) as Fields[];
const byId = (records: Fields[]) => new Map(records.map((record) => [record.id, record]));
const signed = (record: Fields, unsigned: ReadonlySet<string>) =>
  JSON.stringify(Object.fromEntries(Object.entries(record).filter(([field]) => !unsigned.has(field))));

/** Writes what a commit has to write, by comparing the whole plan with a copy from the last commit. */
function commitPlainly(last: PlanDocument, plan: PlanDocument, removed: Map<string, Fields>): void {
  const now = new Date().toISOString();
  const oldTasks = byId(recordsOf(last, 'tasks'));
  const tasks = recordsOf(plan, 'tasks').map((task) => ({ before: oldTasks.get(task.id), after: task }));
  taskActivity(plan, tasks as never, new Set());

  const gone: Fields[] = [];
  for (const { key, unsigned, stamps } of stampedCollections) {
    const old = byId(recordsOf(last, key));
    for (const record of recordsOf(plan, key)) {
      const before = old.get(record.id);
      old.delete(record.id);
      if (!stamps || (before && signed(before, unsigned) === signed(record, unsigned))) continue;
      record.updatedAt = now;
      if (key !== 'tasks' || !before) continue;
      const changed = [...new Set([...Object.keys(before), ...Object.keys(record)])].filter(
        (field) =>
          !untimedTaskFields.has(field) &&
          JSON.stringify(before[field] ?? null) !== JSON.stringify(record[field] ?? null),
      );
      if (changed.length === 0) continue;
      record.fieldAt = { ...(record.fieldAt as object), ...Object.fromEntries(changed.map((f) => [f, now])) };
    }
    gone.push(...old.values());
  }
  for (const { id } of gone) plan.tombs = { ...plan.tombs, [id]: now };
  const linked = gone.filter((record) => record.gtaskId);
  for (const { id, gtaskId, gtaskList } of linked as unknown as Task[]) {
    if (plan.tasks.some((task) => task.gtaskId === gtaskId)) continue;
    plan.gtaskGone ??= [];
    if (plan.gtaskGone.some((entry) => entry.id === gtaskId && !entry.kept)) continue;
    plan.gtaskGone = plan.gtaskGone.filter((entry) => entry.id !== gtaskId);
    const entry = { id: gtaskId, list: gtaskList ?? null, at: now, task: id, why: 'gone', kept: true };
    plan.gtaskGone.push(entry as GtaskGoneEntry);
  }

  const kinds = { task: 'tasks', note: 'notes', goal: 'goals', habit: 'habits' } as const;
  for (const [kind, key] of Object.entries(kinds) as [keyof typeof kinds, string][]) {
    const old = byId(recordsOf(last, key));
    for (const record of recordsOf(plan, key)) {
      const before = old.get(record.id) ?? removed.get(record.id);
      const history = record.history as HistoryEntry[] | undefined;
      if (!before && history?.length) continue;
      const list = kind === 'task' && plan.lists.find(({ id }) => id === record.listId);
      const changes = before
        ? fieldChanges(kind, before, record, plan)
        : [{ what: '', how: 'created' as const, ...(list && { to: list.name }) }];
      if (changes.length > 0) {
        record.history = addHistoryEntries(history, changes, { name: 'You' }, now);
      }
    }
  }
  for (const record of gone) removed.set(record.id, record);
}

const pick = <Item>(items: readonly Item[] | undefined, n: number): Item | undefined =>
  items?.[n % (items.length || 1)];

let made = 0;
const newId = (prefix: string) => `${prefix}-${++made}`;

/** Ways in which operations change a plan, careful ones and careless ones. */
const edits: ((plan: PlanDocument, n: number, text: string) => void)[] = [
  (plan, n, text) => {
    const task = pick(plan.tasks, n);
    if (task) task.title = text;
  },
  (plan, n) => {
    const task = pick(plan.tasks, n);
    if (!task) return;
    task.status = task.status === 'done' ? 'open' : 'done';
    task.doneAt = task.status === 'done' ? new Date().toISOString() : null;
  },
  (plan, n) => {
    const task = pick(plan.tasks, n);
    if (task) task.scheduledFor = n % 3 ? `2026-03-0${1 + (n % 9)}` : null;
  },
  (plan, n, text) => pick(plan.tasks, n)?.steps?.push({ id: newId('st'), text, done: false, order: n }),
  (plan, n) => {
    const task = pick(plan.tasks, n);
    if (task) task.steps = task.steps?.length ? task.steps.toReversed() : [];
  },
  (plan, n) => {
    // The same fields in another order give another text.
    const task = pick(plan.tasks, n);
    if (!task) return;
    const { tags = [] } = task;
    delete task.tags;
    task.tags = tags;
  },
  (plan, n) => {
    const task = pick(plan.tasks, n);
    if (task) task.gtaskId = task.gtaskId ? null : `g-${n % 4}`;
  },
  (plan, _n, text) => void plan.tasks.unshift(makeTask(text, { id: newId('t') })),
  (plan, n) => void plan.tasks.splice(n % (plan.tasks.length || 1), 1 + (n % 2)),
  (plan, n) => void plan.tasks.sort((a, b) => (a.id > b.id === n % 2 > 0 ? 1 : -1)),
  (plan) => {
    plan.tasks = plan.tasks.map((task) => ({ ...task }));
  },
  (plan, n, text) => {
    const note = pick(plan.notes, n);
    if (note) Object.assign(note, { body: text, updatedAt: new Date().toISOString() });
  },
  (plan, n) => {
    plan.notes = plan.notes.filter((_, index) => index !== n % 5);
  },
  (plan, _n, text) => void plan.notes.push(makeNote(text, { id: newId('n') })),
  (plan, n, text) => {
    const list = pick(plan.lists, n);
    if (list) list.lanes = [...(list.lanes ?? []), { id: newId('ln'), name: text, order: n }];
  },
  (plan, _n, text) => void plan.goals.push(makeGoal(text, { id: newId('g') })),
  (plan, n) => {
    const date = `2026-03-0${1 + (n % 9)}`;
    const entries = plan.habitEntries;
    const others = entries.filter((entry) => entry.date !== date);
    if (others.length === entries.length) others.push({ habitId: 'hb-run', date, state: 'done' });
    plan.habitEntries = others;
  },
  (plan, n, text) => {
    plan.settings.displayName = text;
    if (n % 2) delete plan.settings.navOrder;
    else plan.settings.navOrder = [text];
  },
  (plan, _, text) => {
    plan.reviewedAt = { ...plan.reviewedAt, [text]: new Date().toISOString() };
  },
  (plan) => {
    if (plan.templates) delete plan.templates;
    else plan.templates = [];
  },
];

const edit = fc.record({
  kind: fc.nat(edits.length - 1),
  n: fc.nat(1000),
  text: fc.constantFrom('Milk', 'Bread', '', '€ “é”\u2028', 'toString'),
});

const somePlan = () =>
  makePlan({
    tasks: ['Buy milk', 'Call Ann', 'Sleep'].map((title) => makeTask(title, { steps: [] })),
    notes: [makeNote('Ideas'), makeNote('Books')],
    goals: [makeGoal('Garden')],
    habits: [makeHabit('Run')],
    lists: [makeList('Inbox', { isInbox: true, isDefault: true }), makeList('Work')],
  });

test('a commit writes the same as one that compares every record, and the saved text is the plan', () => {
  fc.assert(
    fc.property(fc.array(fc.array(edit, { maxLength: 4 }), { maxLength: 8 }), (commits) => {
      vi.setSystemTime(start);
      let saved = '';
      const saveSync = (_: PlanSave, whole: () => string): SaveOutcome => {
        saved = whole();
        return { kind: 'saved', mark: 'last' };
      };
      const store = new StoreCore(somePlan(), { save: async () => {}, saveSync });
      const removed = new Map<string, Fields>();
      for (const changes of commits) {
        vi.setSystemTime(Date.now() + minute);
        const last = structuredClone(store.data);
        store.editAll();
        for (const { kind, n, text } of changes) edits[kind]?.(store.data, n, text);
        const plain = structuredClone(store.data);
        repeatRandom();
        store.commit();
        repeatRandom();
        commitPlainly(last, plain, removed);
        expect(JSON.stringify(store.data)).toBe(JSON.stringify(plain));
        store.flushSync();
        expect(saved).toBe(JSON.stringify(store.data));
      }
    }),
    { numRuns: 1000 },
  );
});

test('the changes since a picture was taken, stored as text and applied to the plan of that time, give the plan of now', () => {
  fc.assert(
    fc.property(fc.array(edit, { maxLength: 8 }), fc.array(edit, { maxLength: 8 }), (first, then) => {
      const plan = somePlan();
      for (const { kind, n, text } of first) edits[kind]?.(plan, n, text);
      const before: PlanDocument = JSON.parse(JSON.stringify(plan));
      const picture = takePicture(plan);
      takeEveryRecord(plan);
      for (const { kind, n, text } of then) edits[kind]?.(plan, n, text);
      const changes = JSON.parse(JSON.stringify(changesBetween(picture, takePicture(plan, picture))));
      expect(withoutEmpty(withoutChanges(plan, changes))).toEqual(withoutEmpty(before));
      for (const now of [withChanges(before, changes), takeInChanges(before, changes)]) {
        expect(withoutEmpty(now)).toEqual(withoutEmpty(plan));
      }
    }),
    { numRuns: 2000 },
  );
});

test('an undo step holds the difference between two copies of the plan, and undoing it gives the first copy', () => {
  fc.assert(
    fc.property(fc.array(fc.array(edit, { minLength: 1, maxLength: 4 }), { maxLength: 5 }), (steps) => {
      vi.setSystemTime(start);
      const store = new StoreCore(somePlan(), { save: async () => {} });
      const plans: PlanDocument[] = [];
      for (const changes of steps) {
        vi.setSystemTime(Date.now() + minute);
        const before = structuredClone(store.data);
        store.batch('Changed', () => {
          store.editAll();
          for (const { kind, n, text } of changes) edits[kind]?.(store.data, n, text);
        });
        const step = store.lastUndo;
        store.undoSurvives(store.data);
        expect(step?.changes).toEqual(diffPlan(before, structuredClone(store.data)));
        if (step?.changes.length) plans.push(before);
      }
      for (const before of plans.toReversed()) {
        store.undo();
        expect(contentsAfterUndo(store.data, before)).toEqual(planContents(before));
      }
    }),
    { numRuns: 1000 },
  );
});
