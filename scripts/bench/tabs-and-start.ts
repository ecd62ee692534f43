import type { Page } from 'playwright';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { largePlan } from './large-plan.ts';
import type { Line, Measured } from './line.ts';
import type { LargePlanVisitor } from './visitor.ts';

interface AppPage {
  orvane: { store: PlanStore };
}

/** Renames the first task, and returns its new title. */
const renameTask = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const { store } = (globalThis as unknown as AppPage).orvane;
    const [task] = store.data.tasks;
    const title = `Name ${Math.random()}`;
    if (task) store.updateTask(task.id, { title });
    return title;
  });

const hasTask = (title: string) =>
  (globalThis as unknown as AppPage).orvane.store.data.tasks[0]?.title === title;

/** The work of another tab after a change in this one, in multiples of drawing 1,000 simple rows. */
async function workOfOtherTab(visitor: LargePlanVisitor, isHidden: boolean): Promise<Measured> {
  await visitor.open('tasks');
  const other = await visitor.another();
  await other.open('tasks');
  let drawing = Number.POSITIVE_INFINITY;
  if (isHidden) {
    await other.page.evaluate(() => {
      Object.defineProperty(document, 'visibilityState', { get: () => 'hidden' });
      document.dispatchEvent(new Event('visibilitychange'));
    });
  }
  const taken: number[] = [];
  for (let round = 0; round < 3; round++) {
    drawing = Math.min(drawing, await visitor.drawing());
    const { spent } = await other.workOf(async () => {
      const title = await renameTask(visitor.page);
      if (isHidden) await new Promise((done) => setTimeout(done, 1_000));
      else await other.page.waitForFunction(hasTask, title, { polling: 100 });
    });
    taken.push(spent);
  }
  await other.page.close();
  const ms = Math.min(...taken);
  return { value: ms / drawing, ms };
}

/** Reads a value of the stored plan and parses it. Runs in the page, which keeps the result in memory. */
async function readAndParse(key: string): Promise<void> {
  const database = await new Promise<IDBDatabase>((done) => {
    const opening = indexedDB.open('orvane.plan', 1);
    opening.onsuccess = () => done(opening.result);
  });
  const text = await new Promise<string>((done) => {
    const reading = database.transaction('kv').objectStore('kv').get(key);
    reading.onsuccess = () => done(reading.result);
  });
  database.close();
  Object.assign(globalThis, { parsed: JSON.parse(text) });
}

/** Waits until the next start has been prepared, which happens while the application is idle. */
async function waitUntilReady(page: Page): Promise<void> {
  let isReady = false;
  while (!isReady) {
    await new Promise((done) => setTimeout(done, 1_000));
    await page.evaluate(readAndParse, 'state');
    isReady = await page.evaluate(() => 'currentFor' in (globalThis as unknown as { parsed: object }).parsed);
  }
}

/** How many starts are measured. A start is short, and the results vary. */
const starts = 7;

/**
 * The work of a page until it has opened the plan. The page is signed out, so it doesn't draw the plan. What it
 * prepares afterwards while idle isn't included.
 */
async function workUntilOpen(visitor: LargePlanVisitor): Promise<number> {
  await visitor.page.goto('about:blank');
  return visitor.workDuring(async () => {
    await visitor.page.goto('/#today');
    await visitor.page.waitForFunction(() => 'orvane' in globalThis, undefined, { polling: 50 });
  });
}

/** The work of reading and parsing the plan, on a new page as for a real start, because code runs faster later. */
async function workOfReading(visitor: LargePlanVisitor): Promise<number> {
  await visitor.page.goto('about:blank');
  await visitor.page.goto('/terms');
  return (await visitor.workOf(() => visitor.page.evaluate(readAndParse, 'data'))).spent;
}

/** The work of the next start, in multiples of reading and parsing the plan. */
async function workOfStart(visitor: LargePlanVisitor): Promise<Measured> {
  await waitUntilReady(visitor.page);
  const signedOut = await visitor.another();
  await signedOut.page.goto('/terms');
  const session = await signedOut.page.evaluate(() => localStorage.getItem('orvane.session.v1') ?? '');
  await signedOut.page.evaluate(() => localStorage.removeItem('orvane.session.v1'));
  const newcomer = await visitor.newcomer();
  const [full, empty, read]: [number[], number[], number[]] = [[], [], []];
  for (let round = 0; round < starts; round++) {
    full.push(await workUntilOpen(signedOut));
    empty.push(await workUntilOpen(newcomer));
    read.push(await workOfReading(signedOut));
  }
  const ms = Math.min(...full) - Math.min(...empty);
  await signedOut.page.evaluate((session) => localStorage.setItem('orvane.session.v1', session), session);
  await signedOut.page.close();
  await newcomer.page.context().close();
  return { value: ms / Math.min(...read), ms };
}

async function startAfterChange(visitor: LargePlanVisitor): Promise<Measured> {
  await visitor.open('tasks');
  await renameTask(visitor.page);
  return workOfStart(visitor);
}

/** A plan as an earlier build may have stored it, without the collections that are still empty. */
function olderPlan(): PlanDocument {
  const isUsed = ([, value]: [string, unknown]) => !Array.isArray(value) || value.length > 0;
  return Object.fromEntries(Object.entries(largePlan()).filter(isUsed)) as unknown as PlanDocument;
}

/** Opens a plan of an earlier build, changes nothing, and measures the next start. */
async function secondStart(visitor: LargePlanVisitor): Promise<Measured> {
  const other = await visitor.somebodyWith(olderPlan());
  await other.open('tasks');
  const measured = await workOfStart(other);
  await other.page.context().close();
  return measured;
}

/** Work that isn't caused by a press in the measured tab. */
export const happenings: readonly Line[] = [
  {
    name: 'Another tab in sight, after a change here',
    atMost: 1.6,
    measure: (visitor) => workOfOtherTab(visitor, false),
  },
  {
    name: 'A hidden tab, after a change here',
    atMost: 0.13,
    measure: (visitor) => workOfOtherTab(visitor, true),
  },
  {
    name: 'Opening the stored plan, against reading and parsing it',
    atMost: 2.5,
    measure: startAfterChange,
  },
  {
    name: 'Opening a plan of an earlier build the second time',
    atMost: 2.5,
    measure: secondStart,
  },
];
