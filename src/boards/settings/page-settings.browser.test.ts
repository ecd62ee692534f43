/*
 * Drives the settings window of pages, views, lists and goals in a real document and checks what
 * ends up in the plan store. Each test makes its own store, opens a page bar, presses the gear,
 * and then works the controls by their visible names. Where an action should lead elsewhere,
 * `bar.at` is compared as well, written as the page, a question mark and the query.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { sidePaneMemory } from '#foundation/ui/side-window.ts';
import { setClock } from '#kit/clock.ts';
import { openBar } from '#kit/page-bar.ts';
import { makeLayout, makeRow } from '#kit/pages.ts';
import { makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, choose, field, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openPageSettings } from './page-settings.ts';

// The gear reaches the settings through the registered openers, so this has to run before any test
// presses it.
registerOpeners({ openPageSettings });

const inbox = makeList('Inbox', { isInbox: true, isDefault: true, order: -1 });
const home = makeList('Home');
const work = makeList('Work');

// Without a screen named `settings`, the Today and week pages get no Delete pane, because a hidden
// page could not be brought back.
registerPages({ settings: () => document.createElement('div') });
beforeEach(() => {
  // A fixed time keeps everything that depends on the current day the same on each run.
  setClock('2026-11-12T09:00:00Z');
  // The memory of side panes outlives a single test, so it is emptied to keep one test from
  // affecting the next.
  sidePaneMemory.clear();
});

/** Opens the settings of a page at a pane. */
function openSettings(store: PlanStore, page: string, query = '', pane = '') {
  const bar = openBar(store, page, query);
  // Takes the last gear, in case more than one bar is in the document.
  const gear = [...document.querySelectorAll<HTMLElement>('.bbar [aria-label$=" Settings"]')].at(-1);
  gear?.click();
  // The search is limited to the side of the window, because a pane such as Delete can share its
  // name with a button elsewhere.
  if (pane) press(pane, document.querySelector('.sw-side') ?? document);
  return bar;
}

/**
 * The child selectors count only rows that stand directly in the pane, not rows nested inside
 * another row.
 */
const rows = () =>
  [...document.querySelectorAll('.sw-rows > .sw-row > .sw-row-name')].map(({ textContent }) => textContent);
const panes = () => [...document.querySelectorAll('.sw-side .sw-tab')].map(({ textContent }) => textContent);

describe('a page', () => {
  test('has the settings that apply to it', () => {
    const store = makeStore();
    // The names are in the order of the pane, and the comparison below checks that order too.
    // Tasks has no Notebooks row and notes no Lists row; habits has neither.
    const expected: Record<string, string[]> = {
      today: ['Name', 'Dates', "Today's date in the title", 'Lists', 'Notebooks', 'Filter', 'Make a copy'],
      tasks: ['Name', "Today's date in the title", 'Lists', 'Filter'],
      notes: ['Name', "Today's date in the title", 'Notebooks', 'Filter'],
      habits: ['Name', "Today's date in the title", 'Filter'],
    };
    for (const [page, names] of Object.entries(expected)) {
      openSettings(store, page);
      // These two rows are left out of the comparison, so their presence is not checked here.
      const optional = new Set(['Arrange', 'Notes']);
      expect(rows().filter((name) => !optional.has(name ?? ''))).toEqual(names);
      press('Close');
    }
  });

  test('can show other dates, and be copied as a view', () => {
    const store = makeStore();
    openSettings(store, 'today');
    choose('Dates', 'Any date');
    // "Any date" is kept as an empty string under the page's key, which differs from having no
    // entry at all.
    expect(store.data.settings.viewDates).toEqual({ today: '' });
    choose('Dates', 'This week');

    const bar = openBar(store, 'today');
    press('Usual today Settings');
    press('Make a copy');
    const [copy] = store.data.dashboards;
    // The copy takes over the dates picked last, "This week", and not the earlier "Any date".
    expect(copy).toMatchObject({ name: 'Usual today copy', dates: 'thisWeek' });
    expect(copy?.rows.length).toBeGreaterThan(0);
    expect(bar.at).toBe(`views?${copy?.id}`);
  });

  test('can be removed from the sidebar, except for the start page', () => {
    const store = makeStore();
    // No start page is set in this store, so Today counts as the start page and its pane explains
    // that instead of offering a button.
    openSettings(store, 'today', '', 'Delete');
    expect(document.querySelector('.sw-rows')?.textContent).toContain('Opens on Today');
    expect(buttonsNamed('Delete view')).toEqual([]);

    // The start page is the one that gets hidden.
    store.updateSettings({ openOn: 'week' });
    const bar = openSettings(store, 'week', '', 'Delete');
    press('Delete view');
    // The first press only asks; the button that then carries the `confirm` text does the
    // deleting.
    press('Delete this view');
    expect(store.isViewHidden('week')).toBe(true);
    // The start page `week` is the page just hidden, so going there would show a hidden page. The
    // pane falls back to Today.
    expect(bar.at).toBe('today?');
    // With `week` as the start page, Today has become removable.
    openSettings(store, 'today', '', 'Delete');
    expect(buttonsNamed('Delete view')).toHaveLength(1);
  });

  test('can be restored after it was arranged', () => {
    const store = makeStore();
    openSettings(store, 'today', '', 'General');
    // There is neither a default layout of the person's own nor a picked one yet, so Reset is left
    // out.
    expect(buttonsNamed('Reset')).toEqual([]);
    // Asking for the editable default is enough to create a layout, which is what makes Reset
    // appear.
    const { id: arranged } = store.editableDefault('today');
    openSettings(store, 'today', '', 'General');
    press('Reset');
    press('Put the built-in page back');
    expect(store.activeLayout('today')).toBeNull();
    press('Undo');
    // One undo brings back the same layout, id included, because the reset runs as a single batch.
    expect(store.activeLayout('today')?.id).toBe(arranged);
  });
});

test('a view can be filtered as a whole', async () => {
  const view = makeLayout([makeRow([[]])], { id: 'a', name: 'Money' });
  const store = makeStore({ dashboards: [view], tasks: [makeTask('Pay the rent'), makeTask('Read')] });
  openSettings(store, 'views', 'a', 'General');
  press('Filter');
  // Opening the filter closes the settings, which would otherwise cover it.
  expect(document.querySelector('.sw')).toBeNull();
  // A function, so that each poll looks again until the filter has been drawn.
  const search = () => document.querySelector<HTMLInputElement>('.page-filter input[type="search"]');
  await expect.poll(search).not.toBeNull();
  const words = search();
  if (words) words.value = 'rent';
  // Setting `value` from a script fires no events, so both are sent by hand.
  words?.dispatchEvent(new Event('input', { bubbles: true }));
  words?.dispatchEvent(new Event('change', { bubbles: true }));
  expect(store.data.dashboards[0]?.lens).toEqual({ text: 'rent' });

  press('Money Settings');
  // The panel is already open for this view, so this press closes it and leaves the settings
  // window open. The search is limited to the window because the bar has a button named "Filtered"
  // too.
  press('Filtered', document.querySelector('.sw') ?? document);
  expect(document.querySelector('.page-filter')).toBeNull();
  press('Filtered', document.querySelector('.bbar') ?? document);
  expect(document.querySelector('.page-filter'), 'the page itself says that it hides things').toBeTruthy();
});

test('a view refuses a name that is taken, and its settings close when it is deleted', async () => {
  const views = [
    makeLayout([makeRow([[]])], { id: 'a', name: 'Money' }),
    makeLayout([], { id: 'b', name: 'Trips' }),
  ];
  const store = makeStore({ dashboards: views });
  const bar = openSettings(store, 'views', 'a');
  // Differs from the taken name "Trips" only in its capital, and is refused all the same.
  write('Name', 'trips');
  pressKey('Enter');
  await expect.poll(() => field('Name').value).toBe('Money');
  write('Name', 'Savings');
  // Escape throws away what was typed, so neither the field nor the store changes.
  pressKey('Escape');
  expect([field('Name').value, store.data.dashboards[0]?.name]).toEqual(['Money', 'Money']);
  choose('Lists', 'Leave out');
  press('📥Inbox');
  // The key is `view:` and the id of the view, which keeps it apart from the built-in pages, whose
  // key is their bare name.
  expect(store.data.settings.placeLists).toEqual({ 'view:a': { mode: 'out', ids: ['l-inbox'] } });

  press('Delete', document.querySelector('.sw-side') ?? document);
  press('Delete view');
  press('Delete this view');
  expect(store.data.dashboards.map(({ id }) => id)).toEqual(['b']);
  expect(bar.at).toBe('today?');
  expect(document.querySelector('.sw')).toBeNull();
  press('Undo');
  // The undo puts the view back in its old place, before Trips, and not at the end.
  expect(store.data.dashboards.map(({ name }) => name)).toEqual(['Money', 'Trips']);
});

describe('a list', () => {
  test('that takes new tasks can’t be archived', () => {
    const store = makeStore({
      lists: [inbox, home, { ...work, isCapture: true }],
      settings: {},
    });
    // The inbox and the list marked `isCapture` take new tasks, so only Home can be put to rest.
    for (const [list, canRest] of [
      [inbox, false],
      [work, false],
      [home, true],
    ] as const) {
      openSettings(store, 'list', list.id);
      // The name is compared along with the result, so a failure tells which list it was.
      expect([list.name, rows().includes('Status')]).toEqual([list.name, canRest]);
      openSettings(store, 'list', list.id, 'Manage');
      expect([list.name, rows().includes('Archive')]).toEqual([list.name, canRest]);
    }
  });

  test('that takes new tasks can’t be secluded, and whatever keeps a list out of sight can be taken back', () => {
    const lists = [
      inbox,
      makeList('Away', { secluded: true }),
      makeList('Dreams', { someday: true }),
      { ...work, isCapture: true as const },
    ];
    const store = makeStore({ lists, settings: { experimental: false } });
    const offered = (list: PlanList) => {
      openSettings(store, 'list', list.id, 'List');
      return ['Secluded list', 'Status'].filter((name) => rows().includes(name));
    };
    // In the order of `lists`: the inbox can be secluded but has no status, a secluded list offers
    // only the way back, a someday list offers both, and the capture list neither.
    expect(lists.map(offered)).toEqual([
      ['Secluded list'],
      ['Secluded list'],
      ['Secluded list', 'Status'],
      [],
    ]);
    // Set directly in the store, since the window doesn't offer it for this list. Once it is
    // secluded, the row appears so that it can be undone.
    store.setListSecluded(work.id, true);
    expect(offered(work)).toEqual(['Secluded list']);
  });

  test('sets defaults for its new tasks, and refuses keywords of other lists', async () => {
    const store = makeStore({
      lists: [inbox, home, { ...work, taskDefaults: { estimateMin: 45 } }],
      settings: { newTaskDay: 'tomorrow', smartKeywords: [{ word: 'report', kind: 'list', id: work.id }] },
    });
    openSettings(store, 'list', home.id, 'New tasks');
    expect(field<HTMLSelectElement>('Day').selectedOptions[0]?.text).toBe('Default (Tomorrow)');
    choose('Day', 'No date');
    choose('Duration', '1h');
    // Going back to the default removes the day from the stored defaults, so only the hour
    // remains, as 60 minutes.
    choose('Day', 'Default (Tomorrow)');
    expect(store.data.lists[1]?.taskDefaults).toEqual({ estimateMin: 60 });

    // Holds three cases at once: "garden" is accepted, "Report" is refused because Work has
    // "report", and the empty part after the last comma is ignored.
    write('Add a keyword', 'garden, Report , ');
    pressKey('Enter');
    expect(document.querySelector('.keyword-taken')?.textContent).toBe('“Report” already files to Work.');
    write('Add a keyword', 'roof');
    pressKey('Enter');
    // The focus has to return to the field, so that the next keyword can be typed without a click.
    await vi.waitFor(() => expect(document.activeElement).toBe(field('Add a keyword')));
    press('Remove garden');
    expect(store.smartKeywords).toEqual([
      { word: 'report', kind: 'list', id: work.id },
      { word: 'roof', kind: 'list', id: home.id },
    ]);

    openSettings(store, 'list', work.id, 'New tasks');
    expect(field<HTMLSelectElement>('Duration').selectedOptions[0]?.text).toBe('Default');
  });

  test('has its tasks scheduled in its zones first, or only there', () => {
    const store = makeStore({ lists: [inbox, home] });
    const evening = { date: '2026-03-02', start: '19:00', end: '21:00' };
    // The zone already belongs to another board. Linking must add to its boards, and unlinking
    // must take away only this list.
    store.addTimeBlock({ name: 'Evenings', boardIds: [work.id], ...evening });
    openSettings(store, 'list', home.id, 'New tasks');
    press('Link a dedicated zone');
    press('EveningsZone');
    press('Close');
    expect(store.data.timeBlocks).toMatchObject([{ boardIds: [work.id, home.id] }]);
    choose('Where its tasks go', 'Its zones only');
    // "Its zones only" is stored as false, because the field says whether tasks may go outside the
    // zones.
    expect(store.data.lists[1]?.outsideZones).toBe(false);
    press('Unlink Evenings');
    expect(store.data.timeBlocks).toMatchObject([{ boardIds: [work.id] }]);
  });

  test('can be copied with its open tasks, and deleting it can be undone', () => {
    const tasks = [
      makeTask('Paint the fence', { listId: home.id }),
      makeTask('Mow', { listId: home.id, status: 'done' }),
    ];
    const store = makeStore({ lists: [inbox, home], tasks });
    const bar = openSettings(store, 'list', home.id, 'Manage');
    press('Everything');
    const copy = store.data.lists.at(-1);
    expect(bar.at).toBe(`list?${copy?.id}`);
    // Home has one open and one done task, and only the open one is copied.
    expect(store.data.tasks.filter(({ listId }) => listId === copy?.id)).toHaveLength(1);
  });
});

describe('a goal', () => {
  const learn = makeGoal('Learn Dutch');

  test('has zones of its own, whatever lists serve it', () => {
    const lists = [inbox, makeList('Words', { servesGoalId: learn.id })];
    const store = makeStore({ lists, goals: [learn] });
    store.addTimeBlock({ name: 'Evenings', date: '2026-03-02', start: '19:00', end: '21:00' });
    openSettings(store, 'goal', learn.id, 'New tasks');
    press('Link a dedicated zone');
    press('EveningsZone');
    // Only the goal's id is linked; the list that serves it is not added.
    expect(store.data.timeBlocks).toMatchObject([{ boardIds: [learn.id] }]);
  });

  test('says what would be lost before it becomes a list', () => {
    const store = makeStore({ lists: [inbox], goals: [learn], settings: { experimental: false } });
    const bar = openSettings(store, 'goal', learn.id, 'Features');
    expect(panes()).not.toContain('Assistant');
    // No pane may appear twice.
    expect(new Set(panes()).size).toBe(panes().length);
    // Looks the checkbox up each time, because an element found earlier may have been replaced by
    // a redraw.
    const feature = (name: string) => field<HTMLInputElement>(name);

    feature('Task progress').click();
    expect(feature('Task progress').checked).toBe(true);
    feature('Deadline').click();
    feature('Goal progress').click();
    // Both features just switched on need Goal, so its box is locked until they are off again.
    expect(feature('Goal').disabled).toBe(true);
    expect(document.body.textContent).toContain(
      'Deadline and Goal progress need this, so it cannot come off yet. Take those off first.',
    );

    // Neither has a removal cost, so one click each is enough and no question appears.
    feature('Goal progress').click();
    feature('Deadline').click();
    feature('Goal').click();
    expect(document.body.textContent).toContain(
      'Its measure and where it started have nowhere to live on a plain list, so they go, and with them its milestones, target date, weekly rhythm, comments, history, photo and background for the Assistant.',
    );
    press('Keep it');
    // Keeping the feature closes the question, and the next click on Goal has to ask again.
    expect(buttonsNamed('Take it off')).toEqual([]);
    feature('Goal').click();
    press('Take it off');
    expect(store.data.goals).toEqual([]);
    expect(store.data.lists.at(-1)?.name).toBe('Learn Dutch');
    // The goal has become a list with an id of its own, and the page follows it there.
    expect(bar.at).toBe(`list?${store.data.lists.at(-1)?.id}`);
    expect(button('Learn Dutch Settings')).toBeDefined();
    press('Undo');
    expect(store.data.goals).toMatchObject([learn]);
    // Undo restores the goal and also leads back from the list, which no longer exists.
    expect(bar.at).toBe(`goal?${learn.id}`);
  });
});
