import { beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { sidePaneMemory } from '#foundation/ui/side-window.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { openVisionEditor } from '#goals/visions/vision-editor.ts';
import { controlsInFront, fieldsInFront, leaveWritten, pause, pressIn, writeIn } from '#kit/hands.ts';
import { makeBlock, makeLayout, makeRow } from '#kit/pages.ts';
import { planContents } from '#kit/plan-contents.ts';
import {
  makeEvent,
  makeGoal,
  makeHabit,
  makeList,
  makeNote,
  makePillar,
  makePlan,
  makeTask,
  makeVision,
} from '#kit/plans.ts';
import { startShell } from '#kit/started-shell.ts';
import { localCalendarId, ownCalendarSource } from '#plan/calendar/calendar-sources.ts';
import { planChanged } from '#plan/document/derived.ts';
import { noCalendars } from '#plan/document/empty-plan.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { defaultFeedSpec } from '#plan/feeds/feed-spec.ts';
import { visionPhotos } from '#plan/goals/visions.ts';
import type { AppShell } from '#shell/app-shell.ts';
import { openScreen } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { closeAllOverPage } from '#shell/shell-state.ts';
import { PlanStore } from '#store/plan-store.ts';
import './rooms.ts';

const toLoad = vi.hoisted((): (() => Promise<unknown>)[] => []);
// Everything is there from the start, so that a window opens at once.
vi.mock(import('#foundation/ahead-of-use.ts'), () => ({
  aheadOfUse(load) {
    toLoad.push(load);
    return load;
  },
  soonAfterStart: (load) => void toLoad.push(load),
  loadAhead() {},
}));
// The browser would go back later, in the middle of something else.
vi.mock(import('#foundation/ui/overlay-history.ts'), () => ({
  moveToHash() {},
  pushOverlayHistory: () => () => {},
}));

type App = Pick<AppShell, 'store' | 'go'>;

/** The address of a page, or what opens a window, and then what is pressed there, one after the other. */
type Place = readonly [at: string | ((app: App) => void), ...presses: string[]];

const settingsOf =
  (view: string, query: string) =>
  ({ store, go }: App) =>
    openScreen('openPageSettings', {
      store,
      go,
      target: view === 'views' ? view : `${view}:${query}`,
      page: { view, query },
      defaultLabel: '',
    });

/** The windows and pages with the most fields. */
const places: Readonly<Record<string, Place>> = {
  task: [({ store }) => openScreen('openTaskWindow', store, 't-dig-the-pond'), 'Dig the pond', '+ Step'],
  habit: [({ store }) => openScreen('openHabitWindow', store, 'hb-run'), 'Run'],
  note: [({ store }) => openScreen('openNote', store, 'n-soup'), 'Soup'],
  'new item': [({ store }) => openScreen('openNew', store, { kind: 'task', toast() {} })],
  event: [({ store }) => openScreen('openEventEditor', store, { event: lunch })],
  zone: [({ store }) => openScreen('openZoneEditor', store, { block: deepWork })],
  vision: [({ store }) => openVisionEditor(store, 'pv-mountain')],
  goal: [({ store }) => openScreen('openGoalPopover', store, 'g-ten-pounds')],
  'criteria of a goal': [settingsOf('goal', 'g-at-home'), 'Goal'],
  'measure of a goal': [settingsOf('goal', 'g-ten-pounds'), 'Goal'],
  list: [settingsOf('list', 'l-garden')],
  column: ['list?q=l-garden', 'To do Column Settings'],
  'page of a notebook': ['notepad?q=np-trip', 'Summer1'],
  notebook: ['notepad?q=np-trip', 'Trip Settings'],
  'new notebook': ['notepads'],
  'page of a pillar': ['pillars', 'Health'],
  pillar: ['pillars', 'Health', 'Health Settings'],
  'logged time': ['balance', 'Log it'],
  view: [settingsOf('views', 'empty')],
  'filter of a view': ['views?q=empty', 'Empty Settings', 'Filter'],
  'text on a view': ['views?q=view', 'Write something'],
  'text block': ['views?q=view', 'Block Settings'],
  'Feed Box': ['views?q=feed', 'Block Settings'],
  spaces: ['settings?q=spaces'],
  recaps: ['settings?q=plan'],
  'smart add': ['settings?q=smartadd'],
  link: ['settings?q=sidebar', 'Edit'],
  assignee: ['settings?q=assignees', 'Edit Aunt May'],
};

const createdAt = '2024-01-01';
const moment = new Date('2026-03-04T10:30:00Z');
const toFake = ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] as const;

const lunch = makeEvent('Lunch', '2026-03-04', { sourceId: localCalendarId });
const deepWork = { id: 'tb-1', name: 'Deep work', hue: 3, date: '2026-03-04', start: '13:00', end: '15:00' };

const start = makePlan({
  pillars: [makePillar('Health'), makePillar('Home', { order: 1 })],
  goals: [
    makeGoal('At home', {
      measure: {
        kind: 'criteria',
        question: '',
        criteria: [
          { id: 'c1', text: 'Friends', met: true },
          { id: 'c2', text: 'Breakfast', met: false },
        ],
        feltMet: null,
        lastAskedAt: null,
      },
    }),
    makeGoal('Ten pounds', {
      pillarId: 'p-health',
      measure: { kind: 'quantity', unit: 'lb', start: 210, current: 205, target: 200, milestoneStep: null },
      order: 1,
    }),
  ],
  lists: [
    makeList('Inbox', { isInbox: true, isDefault: true, order: -1 }),
    makeList('Garden', {
      lanes: ['To do', 'Done'].map((name, order) => ({ id: `ln-${order}`, name, order, slot: 'main' })),
    }),
  ],
  tasks: [
    makeTask('Dig the pond', {
      listId: 'l-garden',
      steps: [{ id: 'st-1', text: 'Buy a spade', done: false, order: 0 }],
    }),
  ],
  habits: [makeHabit('Run', { createdAt: '2026-03-02' })],
  notes: [makeNote('Soup'), makeNote('Packing', { notebookId: 'np-trip', sectionId: 'ns-1', pageOrder: 0 })],
  notepads: [
    { id: 'np-trip', name: 'Trip', sections: [{ id: 'ns-1', name: 'Summer' }], order: 0, createdAt },
  ],
  pillarVisions: [makeVision('Mountain', { pillarId: 'p-health', photos: [{ url: '/mountain.svg' }] })],
  calendar: { ...noCalendars(), sources: [ownCalendarSource] },
  events: [lunch],
  timeBlocks: [deepWork],
  settings: { assignees: [{ id: 'as-1', name: 'Aunt May' }] },
  spaces: [{ id: 'sp-1', name: 'Office', hue: 3, order: 0, createdAt }],
  shortcuts: [
    {
      id: 'sc-1',
      targetType: 'list',
      targetId: 'l-garden',
      label: null,
      icon: null,
      folderId: null,
      order: 0,
    },
  ],
  recaps: [
    {
      id: 'rc-1',
      name: 'Evening',
      cadence: 'weekly',
      anchor: 1,
      enabled: true,
      steps: ['today', 'goals'].map((scope, order) => ({
        id: scope,
        scope,
        enabled: true,
        staleDays: null,
        limit: 5,
        order,
      })),
      lastRunAt: null,
      order: 0,
    },
  ],
  dashboards: [
    makeLayout([], { id: 'empty', name: 'Empty' }),
    makeLayout([makeRow([[makeBlock('text')]])]),
    makeLayout([makeRow([[makeBlock('feed', { config: { feed: defaultFeedSpec() } })]])], { id: 'feed' }),
  ],
});

/** What another device adds while somebody writes here. */
function withNews(plan: PlanDocument): PlanDocument {
  const step = { id: 'st-news', text: 'Buy boots', done: false, order: 1 };
  return {
    ...plan,
    tasks: plan.tasks.map((task) => ({ ...task, steps: [...(task.steps ?? []), step] })),
    lists: plan.lists.map((list) => ({
      ...list,
      lanes: [...(list.lanes ?? []), { id: 'ln-news', name: 'Later', order: 2, slot: 'main' }],
    })),
    notepads: plan.notepads.map((notebook) => ({
      ...notebook,
      sections: [...notebook.sections, { id: 'ns-news', name: 'Winter' }],
    })),
    pillarVisions: plan.pillarVisions.map((vision) => ({
      ...vision,
      photos: [...visionPhotos(vision), { url: '/lake.svg' }],
    })),
  };
}

/** Random ids, which begin with a "q" here, ids made of the time, and times. */
const made = new RegExp(
  `-q\\w*|[\\w-]*${moment.getTime().toString(36).slice(0, 4)}\\w*|T10:30:[\\d.]+Z`,
  'g',
);

/** A plan in lines, without what differs each time. */
function linesOf(plan: PlanDocument): string {
  const contents = Object.entries(Object(planContents(plan))).sort();
  // The changes are those that the trash would undo.
  return JSON.stringify(contents, (key, value) => (key === 'changes' ? undefined : value), 1).replace(
    made,
    '',
  );
}

/** Controls that only show something else, and the tools of a text, which belong to writing it. */
const showing = '[role="tab"], .sw-tab, [aria-expanded]:not([aria-haspopup]), [data-writing] *';

/** Whether a control stands between two that look the same. Of such a row, the first and the last are enough. */
function isAmongAlike({ className, role, previousElementSibling, nextElementSibling }: Element): boolean {
  const [look] = className.split(' ');
  const isAlike = (other: Element | null) => other?.classList[0] === look;
  return !role?.startsWith('menuitem') && isAlike(previousElementSibling) && isAlike(nextElementSibling);
}

const controlsToPress = () =>
  [...controlsInFront()].flatMap(([name, control]) =>
    control.matches(showing) || isAmongAlike(control) ? [] : [name],
  );

/** What a control shows: whether it is on, or what is chosen. */
function stateOf(control: HTMLElement): string {
  const { ariaPressed, ariaChecked } = control;
  const { value, checked } = control as HTMLInputElement;
  return [ariaPressed, ariaChecked, value, checked].join();
}

/** Starts the whole application. The function `open` opens a place in it, each time with the same plan. */
async function startAnywhere() {
  await page.viewport(1280, 800);
  while (toLoad.length > 0) await Promise.all(toLoad.splice(0).map((load) => load()));
  vi.useFakeTimers({ now: moment, toFake: [...toFake] });
  let count = 0;
  vi.spyOn(Math, 'random').mockImplementation(() => (26 + (++count + 0.5) / 36 ** 6) / 36);
  const store = new PlanStore(structuredClone(start), { save: async () => {} });
  googleClient().useLocal(makeLocalCalendarSource(store));
  registerPages({ start: () => document.createElement('div') });
  const shell = startShell('start', store);
  // How it looks doesn't matter here, and would take most of the time.
  const showStyles = (isShown: boolean) => {
    for (const sheet of document.styleSheets) sheet.disabled = !isShown;
  };
  showStyles(false);
  shell.railEl.hidden = shell.sidebar.hidden = true;
  const close = () => {
    document.body.replaceChildren();
    showStyles(true);
    vi.useRealTimers();
  };

  const open = async ([at, ...presses]: Place) => {
    shell.main.hidden = false;
    controlsInFront().get('Cancel')?.click();
    closeAllOverPage();
    shell.go('start');
    await pause();
    vi.setSystemTime(moment);
    removeToasts();
    localStorage.clear();
    sidePaneMemory.clear();
    store.takeOver(structuredClone(start));
    if (typeof at === 'string') shell.goRaw(at);
    else at(shell);
    await pause();
    for (const name of presses) {
      const control = controlsInFront().get(name);
      if (!control) throw new Error(`There is no “${name}”, but ${[...controlsInFront().keys()].join(', ')}`);
      await pressIn(control);
    }
    shell.main.hidden = document.querySelector('body > .over-page') !== null;
  };
  return { store, open, close };
}

let app: Awaited<ReturnType<typeof startAnywhere>>;
beforeAll(async () => {
  app = await startAnywhere();
  return app.close;
});

test.each(Object.entries(places))(
  'a press right after writing does the same as if everything was drawn again before: %s',
  async (name, place) => {
    const { store, open } = app;

    /** Writes in fields, and presses a control, or one after the other. */
    const attempt = async (fields: string[], controls: string[], isDrawnAgain: boolean) => {
      await open(place);
      for (const name of fields) {
        const field = fieldsInFront().get(name);
        if (field) await writeIn(field);
      }
      store.takeOver(withNews({ ...store.data }));
      await pause();
      if (isDrawnAgain) {
        await leaveWritten();
        planChanged(store.data);
        await pause();
      }
      const states = [];
      for (const name of controls) {
        const control = controlsInFront().get(name);
        states.push(control && stateOf(control));
        if (control) await pressIn(control);
      }
      const menu = document.querySelector('.row-menu') ? controlsToPress() : [];
      const message = document.querySelector('.toast')?.textContent;
      await pause(5_000);
      return { states: states.join(), menu, result: `${message}\n${linesOf(store.data)}` };
    };

    await open(place);
    const fields = [...fieldsInFront().keys()];
    expect(fields.length).toBeGreaterThan(0);
    const presses = controlsToPress().map((control) => [control]);
    for (const controls of presses) {
      const compare = async (fields: string[]) => {
        const later = await attempt(fields, controls, true);
        const atOnce = await attempt(fields, controls, false);
        // A control that shows something else once it is drawn again is meant to do something else.
        const isSame = atOnce.result === later.result || atOnce.states !== later.states;
        return { later, atOnce, isSame };
      };
      const { later, atOnce, isSame } = await compare(fields);
      if (controls.length === 1) presses.push(...later.menu.map((entry) => [...controls, entry]));
      if (isSame) continue;
      const guilty: string[] = [];
      for (const field of fields) if (!(await compare([field])).isSame) guilty.push(field);
      const where = [name, ...controls].join(' › ');
      expect.soft(atOnce.result, `${where}, after writing in ${guilty.join(' or ')}`).toBe(later.result);
    }
  },
);
