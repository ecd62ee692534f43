import type { Page } from 'playwright';
import type { PlanStore } from '#store/plan-store.ts';
import { largePlan, widestList } from './large-plan.ts';
import type { Line, Measured } from './line.ts';
import type { LargePlanVisitor } from './visitor.ts';

/** An action of a person who then waits for its result. */
interface Press {
  name: string;
  /** The work that it usually takes, in multiples of drawing 1,000 simple rows. */
  usual: number;
  /** The page on which the action takes place. */
  route: string;
  /** Whether it is also measured with a much larger plan, where it must take the same time. */
  isOfAnySize?: true;
  /** Prepares the action, which isn't measured, and returns the function that performs it. */
  ready(page: Page): Promise<() => Promise<unknown>>;
}

/** How long the hand must rest before ticked rows move. */
const restMs = 3_000;

const wideBoard = `list?q=${widestList}`;

/**
 * The centre of the first visible element that matches a selector. It is found before measuring, because this is work
 * for the page, too.
 */
async function placeOf(page: Page, selector: string, nth = 0): Promise<{ x: number; y: number }> {
  const found = await page.evaluate(
    ([selector, nth]) => {
      const inSight = [...document.querySelectorAll(selector)].filter((element) => {
        const { x, y, width, height } = element.getBoundingClientRect();
        const hit = document.elementFromPoint(x + width / 2, y + height / 2);
        return hit !== null && element.contains(hit);
      });
      const box = inSight[nth]?.getBoundingClientRect();
      return box && { x: box.x + box.width / 2, y: box.y + box.height / 2 };
    },
    [selector, nth] as const,
  );
  if (!found) throw new Error(`There is no visible element for ${selector}`);
  return found;
}

async function clickOn(page: Page, selector: string, nth?: number): Promise<() => Promise<void>> {
  const { x, y } = await placeOf(page, selector, nth);
  await page.mouse.move(x, y);
  return () => page.mouse.click(x, y);
}

/** Presses a tick, and waits until the rows are about to move, because that is work, too. */
async function tickOn(page: Page, selector: string, nth?: number): Promise<() => Promise<void>> {
  const press = await clickOn(page, selector, nth);
  return async () => {
    await press();
    await page.waitForTimeout(restMs);
  };
}

const tick = (page: Page) => tickOn(page, '.task .tick', 3);

/** Shows a view of the calendar, and returns the function that goes to the next period. */
const stepInCalendar = (view: string, next: string) => async (page: Page) => {
  // The menu is in sight once somebody has unfolded it.
  const unfold = page.getByRole('button', { name: 'Calendar choices', exact: true });
  if (await unfold.isVisible()) await unfold.click();
  await page.getByLabel('View', { exact: true }).selectOption(view);
  return clickOn(page, `main [aria-label="${next}"]`);
};

async function undoOfTick(page: Page): Promise<() => Promise<void>> {
  await (await tick(page))();
  return () => page.keyboard.press('Control+z');
}

/** Picks up a card and holds it above the next column. */
async function carriedCard(page: Page): Promise<() => Promise<void>> {
  const card = await placeOf(page, '.task .title');
  await page.mouse.move(card.x, card.y);
  await page.mouse.down();
  const next = await placeOf(page, '.bcol:nth-child(2) .task');
  await page.mouse.move(next.x, next.y, { steps: 4 });
  return () => page.mouse.up();
}

/** Opens another tab of the planner, and returns the function that opens this one. */
const planFor = (tab: string) => async (page: Page) => {
  await page.getByRole('tab', { name: tab === 'Today' ? 'Tomorrow' : 'Today', exact: true }).click();
  const { x, y } = (await page.getByRole('tab', { name: tab, exact: true }).boundingBox()) ?? { x: 0, y: 0 };
  return () => page.mouse.click(x + 5, y + 5);
};

const goFromToday = (route: string) => async (page: Page) => {
  const go = (hash: string) => page.evaluate((hash) => location.assign(hash), hash);
  await go('#today');
  return () => go(`#${route}`);
};

const all: readonly Press[] = [
  { name: 'Ticking a task among all', usual: 2.6, route: 'tasks', isOfAnySize: true, ready: tick },
  { name: 'Taking that back', usual: 2.5, route: 'tasks', ready: undoOfTick },
  {
    name: 'Enter in the line for new tasks',
    usual: 1.9,
    route: 'tasks',
    isOfAnySize: true,
    async ready(page) {
      await (await clickOn(page, '[aria-label="Add a task"]'))();
      // A different title each time, because tasks with the same title would be taken for duplicates and merged.
      await page.keyboard.type(`Call plumber ${String(Math.random()).slice(2, 7)} tomorrow`);
      return () => page.keyboard.press('Enter');
    },
  },
  { name: 'Ticking a task on a board of 40 columns', usual: 3, route: wideBoard, ready: tick },
  { name: 'Taking that back on the board', usual: 1.9, route: wideBoard, ready: undoOfTick },
  { name: 'Dropping a card on the next column', usual: 2.6, route: wideBoard, ready: carriedCard },
  {
    name: 'Opening a task over that board',
    usual: 2,
    route: wideBoard,
    async ready(page) {
      await page.keyboard.press('Escape');
      return clickOn(page, '.task .title');
    },
  },
  {
    name: 'A letter in the title of that task',
    usual: 2.3,
    route: wideBoard,
    async ready(page) {
      if (!(await page.locator('[role=dialog]').count())) {
        await (await clickOn(page, '.task .title'))();
        await page.locator('[role=dialog]').waitFor();
        await (await clickOn(page, '[role=dialog] textarea, [role=dialog] input'))();
      }
      return () => page.keyboard.type('a');
    },
  },
  {
    name: 'A letter in the palette',
    usual: 1,
    route: 'today',
    async ready(page) {
      await page.keyboard.press('Escape');
      await page.keyboard.press('s');
      return () => page.keyboard.type('c');
    },
  },
  {
    name: 'Ticking a task on a view of ten Feed Boxes',
    usual: 3.2,
    route: 'views?q=db-gathered',
    ready: tick,
  },
  { name: 'Opening the page of 100 goals', usual: 2.2, route: 'today', ready: goFromToday('goals') },
  {
    name: 'The details of a goal there',
    usual: 1,
    route: 'goals',
    ready: (page) => clickOn(page, '.goal-line:not(.is-selected) .goal-line-name', 2),
  },
  {
    name: 'The impact of a goal there',
    usual: 0.9,
    route: 'goals',
    ready: (page) => clickOn(page, '.goal-line-impact [aria-checked="false"]', 4),
  },
  { name: 'Opening a wall of 2,000 notes', usual: 1.5, route: 'today', ready: goFromToday('notes') },
  { name: 'The next month', usual: 2.2, route: 'calendar', ready: stepInCalendar('month', 'Next month') },
  { name: 'The next week', usual: 3.2, route: 'calendar', ready: stepInCalendar('week', 'Next week') },
  { name: 'The next day', usual: 1, route: 'calendar', ready: stepInCalendar('Day', 'Next day') },
  {
    name: 'The next month of the little one beside it',
    usual: 0.9,
    route: 'calendar',
    ready: (page) => clickOn(page, '.sidebar [aria-label="Next month"]'),
  },
  {
    name: 'Ticking a task beside the calendar',
    usual: 2.9,
    route: 'calendar',
    isOfAnySize: true,
    ready: tick,
  },
  { name: 'Opening the Priority Belt', usual: 1.2, route: 'today', ready: goFromToday('belt') },
  { name: 'Opening the priority matrix', usual: 1, route: 'today', ready: goFromToday('matrix') },
  { name: 'Opening Clean up', usual: 0.9, route: 'today', ready: goFromToday('reviewnow') },
  {
    name: 'Deciding on a task in Clean up',
    usual: 1.7,
    route: 'reviewnow',
    ready: (page) => clickOn(page, '.clean-up-card .mini-btn', 1),
  },
  { name: 'Opening the planner', usual: 2.3, route: 'today', ready: goFromToday('planner') },
  { name: 'Planning today', usual: 1.5, route: 'planner', ready: planFor('Today') },
  { name: 'Planning tomorrow', usual: 1.8, route: 'planner', ready: planFor('Tomorrow') },
  { name: 'Planning the week', usual: 1.8, route: 'planner', ready: planFor('Week') },
  { name: 'Planning the month', usual: 1.3, route: 'planner', ready: planFor('Month') },
  {
    name: 'Ticking a task of the day being planned',
    usual: 3.3,
    route: 'planner',
    isOfAnySize: true,
    async ready(page) {
      await page.getByRole('tab', { name: 'Today', exact: true }).click();
      return tickOn(page, '.planned-task .tick');
    },
  },
  {
    name: 'Moving a suggestion to the day being planned',
    usual: 2.3,
    route: 'planner',
    ready: (page) => clickOn(page, '.suggestion-moves .mini-btn'),
  },
  {
    name: 'Saving a change',
    usual: 0.15,
    route: 'tasks',
    async ready(page) {
      // A lock simulates another tab that is saving, so that this one waits until the measurement starts.
      await page.evaluate(() => {
        const page = globalThis as unknown as { goOn: () => void; orvane: { store: PlanStore } };
        void navigator.locks.request('orvane.save', () => new Promise<void>((done) => (page.goOn = done)));
        const { store } = page.orvane;
        const [task] = store.data.tasks;
        if (task) store.edit(task).note = `${task.note ?? ''}!`;
        store.commitQuiet();
      });
      return () => page.evaluate(() => (globalThis as unknown as { goOn: () => void }).goOn());
    },
  },
  {
    name: 'Opening what the Assistant suggests',
    usual: 2.3,
    route: 'tasks',
    async ready(page) {
      await page.keyboard.press('Escape');
      return clickOn(page, '.coach-button');
    },
  },
  { name: 'Opening the way into planning', usual: 1.4, route: 'today', ready: goFromToday('orvhome') },
  { name: 'Opening a pillar', usual: 1.7, route: 'today', ready: goFromToday('pillar?q=p-1') },
  {
    name: 'Ticking a task of a pillar',
    usual: 2,
    route: 'pillar?q=p-1',
    ready: (page) => tickOn(page, '.linked-tick'),
  },
  { name: 'Opening the balance', usual: 1.4, route: 'today', ready: goFromToday('balance') },
  { name: 'Opening the review of habits', usual: 1.4, route: 'today', ready: goFromToday('habitreview') },
  { name: 'Going from Today to the week', usual: 2.8, route: 'today', ready: goFromToday('week') },
  {
    name: 'Going from Today to all tasks',
    usual: 2.9,
    route: 'today',
    isOfAnySize: true,
    ready: goFromToday('tasks'),
  },
  {
    name: 'Going from Today to a board of 40 columns',
    usual: 2.9,
    route: 'today',
    ready: goFromToday(wideBoard),
  },
];

/**
 * How often each action is repeated, and how often at most while its result is over the limit. The shortest result
 * counts, because other work of the machine can only make it longer.
 */
const rounds = { fewest: 4, most: 8 };

/**
 * The most work that a press may take, in multiples of the usual one, and with five times as many tasks in multiples of
 * the work with the usual plan. Even the shortest results vary by a third.
 */
const mostWork = 1.6;

/**
 * The longest task without a pause that is allowed, in multiples of drawing 1,000 simple rows. People notice longer
 * ones as a delay.
 */
const longestAllowed = 2.5;

async function measurePress(visitor: LargePlanVisitor, { route, ready, usual }: Press): Promise<Measured> {
  await visitor.open(route);
  let [ms, longest, drawing] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  const isTooLong = () => longest > longestAllowed * drawing;
  const isOver = () => ms / drawing > usual * mostWork || isTooLong();
  for (let round = 0; round < rounds.fewest || (isOver() && round < rounds.most); round += 1) {
    drawing = Math.min(drawing, await visitor.drawing());
    const work = await visitor.workOf(await ready(visitor.page));
    ms = Math.min(ms, work.spent);
    longest = Math.min(longest, work.longest);
  }
  return { value: ms / drawing, ms, tooLong: isTooLong() ? longest : undefined };
}

export const presses: readonly Line[] = all.map((press) => ({
  name: press.name,
  atMost: press.usual * mostWork,
  measure: (visitor) => measurePress(visitor, press),
}));

/** How much more work the same action takes with five times as many tasks. */
async function costOfSize(visitor: LargePlanVisitor, { route, ready }: Press): Promise<Measured> {
  const other = await visitor.somebodyWith(largePlan(50_000));
  const usual = { person: visitor, ms: Number.POSITIVE_INFINITY };
  const large = { person: other, ms: Number.POSITIVE_INFINITY };
  for (const { person } of [usual, large]) await person.open(route);
  const isOver = () => large.ms / usual.ms > mostWork;
  for (let round = 0; round < rounds.fewest || (isOver() && round < rounds.most); round += 1) {
    for (const plan of [usual, large]) {
      const { spent } = await plan.person.workOf(await ready(plan.person.page));
      plan.ms = Math.min(plan.ms, spent);
    }
  }
  await other.page.context().close();
  return { value: large.ms / usual.ms, ms: large.ms };
}

export const pressesOfAnySize: readonly Line[] = all
  .filter(({ isOfAnySize }) => isOfAnySize)
  .map((press) => ({
    name: press.name,
    atMost: mostWork,
    measure: (visitor) => costOfSize(visitor, press),
  }));
