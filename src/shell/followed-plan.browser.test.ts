import '#foundation/theme.css';
import '../rooms.ts';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { renderFolderPage } from '#boards/pages/folder-page.ts';
import { renderNewListPage } from '#boards/pages/new-list.ts';
import { renderTagPage } from '#boards/pages/tag-page.ts';
import { renderTagsPage } from '#boards/pages/tags-page.ts';
import { renderAllTasksPage } from '#boards/pages/task-search.ts';
import { showOnCalendar } from '#calendar/calendar-state.ts';
import { renderCalendarPage } from '#calendar/page/calendar-page.ts';
import { renderCalendarSidebar } from '#calendar/page/calendar-sidebar.ts';
import { drawWaiting } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { callOperation, type OperationName, operationNames, planWithAll } from '#kit/random-operations.ts';
import { startShell } from '#kit/started-shell.ts';
import { renderHabitReview } from '#planning/habit-review/habit-review.ts';
import { renderOrvaneHome } from '#planning/hub/orvane-home.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { registerPages } from '#shell/page-builders.ts';
import { PlanStore } from '#store/plan-store.ts';
import type { AppShell } from './app-shell.ts';

registerPages({
  tasks: renderAllTasksPage,
  folder: renderFolderPage,
  newboard: renderNewListPage,
  tag: renderTagPage,
  tags: renderTagsPage,
  calendar: renderCalendarPage,
  habitreview: renderHabitReview,
  orvhome: renderOrvaneHome,
});
registerFramePieces({ renderCalendarSidebar });

afterEach(() => document.body.replaceChildren());

/** A generator of random numbers that depend only on the seed. */
function numbersFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return state >>> 8;
  };
}

const open = (route: string) =>
  startShell(route, new PlanStore(planWithAll(), { save: async () => undefined }));

/** Waits until a change is drawn. After that, the shell tidies up, which can change something again. */
async function untilDrawn(): Promise<void> {
  await Promise.resolve();
  await Promise.resolve();
  drawNow();
}

/** The content of the screen, with a line for each element. */
function linesOf({ root }: AppShell): string[] {
  drawWaiting(() => true);
  // These styles only keep the scroll position, or belong to an animation.
  for (const { style } of root.querySelectorAll<HTMLElement>('[style]')) {
    for (const passing of ['min-height', 'contain-intrinsic-height']) style.removeProperty(passing);
  }
  return root.innerHTML.replaceAll(/ (style|class)=""/g, '').split(/(?=<[^/])/);
}

// The most common operations on what pages show.
const usual: readonly OperationName[] = [
  'addTask',
  'updateTask',
  'toggleTaskDone',
  'deleteTask',
  'moveTaskToList',
  'renameList',
  'setBoardHue',
  'addLane',
  'renameLane',
  'setTaskLane',
  'setStarred',
  'setHabitState',
  'updateHabit',
  'updateSettings',
];

// To repeat a run, set ORVANE_SEED to its seed.
const seed = Number(import.meta.env.ORVANE_SEED) || Math.floor(Math.random() * 1_000_000);

const pages = [
  'today',
  'week',
  'tasks',
  'notes',
  'calendar',
  'pillars',
  'planner',
  'settings',
  'start',
  'views',
];

/** A random page, list or folder. */
function somePlace({ store }: AppShell, next: () => number): string {
  const { lists, boardFolders = [] } = store.data;
  const places = [
    pages,
    lists.map(({ id }) => `list?q=${id}`),
    boardFolders.map(({ id }) => `folder?q=${id}`),
  ][next() % 3];
  return places?.[next() % places.length] ?? 'today';
}

/** The content of the frame around the page. */
const frameOf = ({ railEl, sidebar }: AppShell): string[] =>
  (railEl.outerHTML + sidebar.outerHTML).split(/(?=<[^/])/);

test.for([1200, 400])(
  `what stands around a page goes along with the person, %i wide, seed ${seed}`,
  async (width) => {
    setClock('2026-03-04T10:00:00.000Z');
    const next = numbersFrom(seed);
    await page.viewport(width, 800);
    const shell = open('today');
    for (let round = 0; round < 120; round += 1) {
      const name = operationNames[next() % operationNames.length] ?? 'addTask';
      if (next() % 3 === 0) callOperation(shell.store, name, Array.from({ length: 12 }, next));
      const place = somePlace(shell, next);
      shell.goRaw(place);
      await untilDrawn();
      if (round % 3 < 2) continue;
      const followed = frameOf(shell);
      shell.renderAnew();
      expect(followed, `${name}, ${place}`).toEqual(frameOf(shell));
    }
  },
);

const routes = [
  ...['today', 'tasks', 'week', 'habits', 'calendar', 'habitreview', 'orvhome'],
  ...['list?q=l-shop', 'goal?q=g-garden', 'tasks?q=milk'],
];

test.for(routes)(
  `a page that follows random changes is the same as one that is drawn from nothing: %s, seed ${seed}`,
  async (route) => {
    setClock('2026-03-04T10:00:00.000Z');
    const next = numbersFrom(seed);
    await page.viewport(next() % 3 ? 1200 : 400, 800);
    showOnCalendar({ view: (['week', 'month', 'day'] as const)[next() % 3] ?? 'week' });
    const shell = open(route);
    for (let round = 0; round < 80; round += 1) {
      const names = next() % 3 ? usual : operationNames;
      const name = names[next() % names.length] ?? 'addTask';
      callOperation(shell.store, name, Array.from({ length: 12 }, next));
      // How much is drawn at once depends on how much was already drawn in the same task, so each round needs its own.
      await untilDrawn();
      if (round % 8 < 7) continue;
      const followed = linesOf(shell);
      shell.renderAnew();
      expect(followed, name).toEqual(linesOf(shell));
    }
  },
);
