import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { watchSelects } from '#foundation/ui/select-buttons.ts';
import { closeWindows } from '#foundation/ui/windows.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeHabit, makeList, makeNote, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderHabitCard } from './habits/habit-card.ts';
import { renderHabitUnit } from './habits/habit-row.ts';
import { closeHabitWindow, openHabitWindow } from './habits/habit-window.ts';
import { renderTaskRow } from './row/task-row.ts';
import { closeTaskWindow, openTaskWindow } from './window/task-window.ts';

const [today, tomorrow] = ['2026-04-16', '2026-04-17'];
beforeEach(() => setClock(`${today}T12:00:00Z`));
watchSelects();

// With reduced motion, a task is marked done at once.
const { matchMedia } = window;
vi.stubGlobal('matchMedia', (query: string) =>
  query.includes('reduced-motion') ? { matches: true } : matchMedia.call(window, query),
);

const taskOf = ({ data }: PlanStore, id: string) => data.tasks.find((task) => task.id === id) ?? makeTask('');

/** A plan with a task and a habit that have a value in every field. */
function fullPlan(): PlanStore {
  const zone = { name: 'Sport', date: tomorrow, start: '17:00', end: '19:00', hue: 1, repeat: [] };
  return makeStore({
    settings: { taskDeadlines: true },
    pillars: [makePillar('Body'), makePillar('Mind')],
    goals: [makeGoal('Fit'), makeGoal('Wise')],
    lists: [makeList('Inbox', { isInbox: true, isDefault: true }), makeList('Home')],
    notes: [makeNote('Plan'), makeNote('Route')],
    events: [makeEvent('Gym', tomorrow), makeEvent('Swim', tomorrow)],
    timeBlocks: [{ ...zone, id: 'z-sport', boardIds: [], pillarIds: [], habitIds: [] }],
    tasks: [
      makeTask('Old'),
      makeTask('Train', {
        scheduledFor: tomorrow,
        scheduledStart: '09:00',
        deadline: tomorrow,
        remindAt: `${tomorrow}T08:00`,
        remindRule: { daysBefore: 0, at: '08:00' },
        repeat: { unit: 'week', n: 1, from: 'scheduled', days: [5] },
        note: 'Twice',
        eventId: 'ev-gym',
        steps: [{ id: 'st-shoes', text: 'Shoes', done: false, order: 0 }],
        links: [{ kind: 'goal', id: 'g-fit' }],
        pillarIds: ['p-body'],
      }),
    ],
    habits: [
      makeHabit('Run', { at: '07:00', recurrence: { kind: 'quota', times: 3, per: 'week' } }),
      makeHabit('Smoke', { recurrence: { kind: 'limit', atMost: 2, per: 'week' } }),
    ],
  });
}

const screens: Record<string, (store: PlanStore) => void> = {
  'the window of a task': (store) => openTaskWindow(store, 't-train'),
  'the row of a task': (store) =>
    document.body.append(
      renderTaskRow(store, taskOf(store, 't-train'), { showWhen: true, showKindPicker: true }),
    ),
  'the window of a habit': (store) => openHabitWindow(store, 'hb-run'),
  'the window of a limit': (store) => openHabitWindow(store, 'hb-smoke'),
  'the cards of habits': (store) =>
    document.body.append(
      ...store.data.habits.map((habit) => renderHabitCard(store, habit, today)),
      ...store.data.habits.map((habit) => renderHabitUnit(store, habit, today)),
    ),
};

// Fields for syncing, history and reviews, which a person doesn't see, and the trash, where something new goes when it
// is undone.
const unseen = new Set([
  'trash',
  'updatedAt',
  'fieldAt',
  'history',
  'activity',
  'tombs',
  'milestones',
  'moves',
  'reviewedAt',
]);
const isNothing = (value: unknown) =>
  value === null || value === false || (Array.isArray(value) && value.length === 0);
const seenOf = ({ data }: PlanStore) =>
  JSON.stringify(data, (key, value) => (unseen.has(key) || isNothing(value) ? undefined : value));

/**
 * The controls that change something when they are pressed or edited. The days of a month are left out, because they
 * are all alike, and the button that turns reminders on, because settings aren't undone.
 */
function controls(root: ParentNode): HTMLElement[] {
  const all = root.querySelectorAll<HTMLElement>('button, select, input, textarea, [role="button"]');
  return [...all].filter(
    (control) => !control.matches(':disabled, .seg-src, .date-day, .tab-strip-tab, .ring-on'),
  );
}

const newTexts: Readonly<Record<string, string>> = { date: '2026-05-01', time: '17:45', number: '3' };

function use(control: HTMLElement): void {
  if (control instanceof HTMLSelectElement) {
    control.selectedIndex = (control.selectedIndex + 1) % control.options.length;
    control.dispatchEvent(new Event('change', { bubbles: true }));
  } else if (control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement) {
    control.focus();
    control.value = newTexts[control.type] ?? `${control.value} more`;
    control.dispatchEvent(new Event('input', { bubbles: true }));
    control.blur();
  } else control.click();
}

/** Removes everything from the page. */
function leave(): void {
  closeWindows();
  closeTaskWindow();
  closeHabitWindow();
  document.body.replaceChildren();
}

test.each(Object.entries(screens))('every press in %s can be undone by itself', async (_name, show) => {
  onTestFinished(leave);
  const wrong: string[] = [];
  /**
   * Uses the control at an index. Further indexes stand for controls in the popover that the previous one has opened.
   */
  const tryOut = async (...places: number[]): Promise<'none' | 'opened' | 'used'> => {
    leave();
    const store = fullPlan();
    store.batch('An older change', () => store.updateTask('t-old', { title: 'Older' }));
    show(store);
    const before = seenOf(store);
    const used: string[] = [];
    let root: ParentNode | undefined = document;
    for (const place of places) {
      const control: HTMLElement | undefined = root && controls(root)[place];
      if (!control) return 'none';
      used.push(control.ariaLabel ?? control.textContent ?? '');
      use(control);
      // A row is animated before its task is deleted.
      await new Promise((resolve) => setTimeout(resolve, used[0]?.startsWith('Delete: ') ? 400 : 0));
      root = [...document.querySelectorAll('.floating, .key-sheet')].at(-1);
    }
    if (seenOf(store) === before) return root ? 'opened' : 'used';
    const label = store.undo();
    if (label === 'An older change' || seenOf(store) !== before) wrong.push(`${used.join(' › ')}: ${label}`);
    return 'used';
  };
  for (let place = 0, came = await tryOut(place); came !== 'none'; came = await tryOut(++place)) {
    for (let inner = 0; came === 'opened' && (await tryOut(place, inner)) !== 'none'; ) inner += 1;
  }
  expect(wrong).toEqual([]);
});
