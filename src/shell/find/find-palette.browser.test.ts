import '#foundation/theme.css';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { setChildren } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeGoal, makeList, makeProject, makeTask } from '#kit/plans.ts';
import { pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { ToastHook } from '#shell/hooks.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openFindPalette } from './find-palette.ts';

afterEach(() => {
  // Escape discards the text, so that the next test begins with an empty palette.
  if (field()) pressKey('Escape');
  setChildren(document.body);
});

/** Opens the palette for a plan, and records which pages it opens. */
function open(store: PlanStore, pages: readonly string[] = ['today', 'tasks', 'list', 'settings']) {
  const went: string[] = [];
  const toasts: Parameters<ToastHook>[] = [];
  const shell = {
    store,
    pages,
    allowed(page: string) {
      return this.pages.includes(page);
    },
    go: (page: string, query = '') => void went.push([page, query].filter(Boolean).join(' ')),
    goRaw: (route: string) => void went.push(route),
    toast: (...toast: Parameters<ToastHook>) => void toasts.push(toast),
  };
  const reopen = () => openFindPalette(shell);
  reopen();
  return { went, toasts, shell, reopen };
}

const overlays = () => document.querySelectorAll('.overlay').length;
const field = () => document.querySelector<HTMLInputElement>('.overlay input');
const titles = () => [...document.querySelectorAll('.capture-title')].map((title) => title.textContent);
const hint = () => document.querySelector('.capture-hint')?.textContent;

test('an empty palette offers the available places, Enter alone opens none of them, and Ctrl+Z undoes nothing', async () => {
  const lists = [makeList('Inbox', { isInbox: true, isDefault: true }), makeList('Home')];
  const { went, reopen } = open(makeStore({ lists }));
  expect(titles()).toEqual(['Today', 'All tasks', 'Home', 'Global Settings']);
  const onPage = vi.fn<(event: KeyboardEvent) => void>();
  document.addEventListener('keydown', onPage);
  await userEvent.keyboard('{Control>}z{/Control}');
  document.removeEventListener('keydown', onPage);
  expect(onPage.mock.calls.filter(([{ key }]) => key === 'z')).toEqual([]);
  await userEvent.keyboard('{Enter}');
  expect([overlays(), went]).toEqual([0, []]);

  reopen();
  reopen();
  expect(overlays()).toBe(1);
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}{Enter}');
  expect([overlays(), went]).toEqual([0, ['list?q=l-home']]);
});

test('a typed word finds results, and Enter opens the first or the selected one', async () => {
  const openTaskWindow = vi.fn();
  registerOpeners({ openTaskWindow });
  const store = makeStore({ tasks: [makeTask('Buy milk'), makeTask('Call about the milk bill')] });
  const { went, reopen } = open(store);
  await userEvent.keyboard('milk');
  await expect
    .poll(() => document.querySelector('.spoken')?.textContent)
    .toBe(`${titles().length} found: Task ${titles()[0]}`);
  await userEvent.keyboard('{Enter}');
  expect([went, openTaskWindow.mock.calls[0]?.[1]]).toEqual([['tasks'], 't-buy-milk']);
  reopen();
  await userEvent.keyboard('milk{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}{ArrowDown}{Enter}');
  expect(openTaskWindow.mock.calls[1]?.[1]).toBe('t-call-about-the-milk-bill');
  reopen();
  await userEvent.keyboard('xyz');
  expect([titles(), hint()]).toEqual([[], 'nothing matchesEsc to cancel']);
});

test('Enter also opens a first result that only has the typed letters scattered over its title', async () => {
  const { went } = open(makeStore({ tasks: [makeTask('Sort the photos from spring')] }));
  await userEvent.keyboard('shop');
  expect(hint()).toBe('Enter to open the first↑↓ to chooseEsc to cancel');
  await userEvent.keyboard('{Enter}');
  expect(went).toEqual(['tasks']);
});

test('if there are more results than rows, the number of the others is below them', async () => {
  const tasks = Array.from({ length: 30 }, (_, index) => makeTask(`Invoice ${index} plumber`));
  open(makeStore({ tasks }));
  await userEvent.keyboard('plumber');
  expect(titles()).toHaveLength(12);
  expect(hint()).toMatch(/^and 18 more/);
  await expect.poll(() => document.querySelector('.spoken')?.textContent).toMatch(/^30 found/);
});

test('what others share is found like one’s own, and opens on its shared page', async () => {
  const openSharedTask = vi.fn();
  registerOpeners({ openSharedTask });
  const record = (share: string, id: string, kind: string, data: object) => ({
    ...{ share_id: share, record_id: id, kind, data: { body: '', ...data } },
  });
  const records = [
    record('sh-list', 't-1', 'task', { title: 'Descale the kettle', note: '', status: 'open' }),
    record('sh-view', 't-1', 'task', { title: 'Descale the kettle', note: '', status: 'open' }),
    record('sh-book', 'n-1', 'note', { title: 'Packing', body: 'Snorkel and towels' }),
    record('sh-gone', 't-2', 'task', { title: 'Old kettle', note: '', status: 'open' }),
  ];
  const share = (id: string, board_kind: string, name: string, meta = {}) => ({
    ...{ id, board_kind, name, meta, owner_id: 'ann' },
  });
  setShareEngine({
    incoming: () => [
      share('sh-list', 'list', 'Kitchen'),
      share('sh-view', 'view', 'Evening'),
      share('sh-book', 'notebook', 'Holidays'),
      share('sh-gone', 'list', 'Kitchen of old', { gone: true }),
    ],
    recordsOf: (id: string) => records.filter(({ share_id }) => share_id === id),
  } as never);
  onTestFinished(() => setShareEngine(undefined));
  const { went } = open(makeStore(), ['shared', 'tasks']);
  for (const [typed, title] of [
    ['kitchen', 'Kitchen'],
    ['holidays', 'Holidays'],
    ['snorkel', 'Packing'],
    ['kettle', 'Descale the kettle'],
  ]) {
    await userEvent.fill(field() as HTMLElement, typed ?? '');
    expect(titles()).toEqual([title]);
  }
  await userEvent.keyboard('{Enter}');
  expect(went).toEqual(['shared sh-list']);
  await expect.poll(() => openSharedTask.mock.calls).toEqual([['sh-list', 't-1']]);
});

test('a project opens its goal', async () => {
  const projects = [makeProject('Training plan', { goalId: 'g-marathon' })];
  const { went } = open(makeStore({ goals: [makeGoal('Marathon')], projects }), ['goal', 'project']);
  await userEvent.keyboard('training{Enter}');
  expect(went).toEqual(['goal?q=g-marathon']);
});

test('every page that an empty palette offers is also found by its name', async () => {
  const pages = ['planner', 'reviewnow', 'habitreview', 'belt', 'balance', 'vision', 'matrix', 'today'];
  const { reopen, went } = open(makeStore(), pages);
  const offered = titles();
  expect(offered.length).toBeGreaterThan(pages.length);
  for (const title of offered) {
    await userEvent.fill(field() as HTMLElement, title ?? '');
    expect(titles()[0]).toBe(title);
  }
  await userEvent.fill(field() as HTMLElement, 'planner');
  expect(titles()).toEqual(['Plan today', 'Plan tomorrow', 'Plan the week', 'Plan the month']);
  await userEvent.fill(field() as HTMLElement, 'plan the w');
  await userEvent.keyboard('{Enter}');
  expect(went).toEqual(['planner week']);
  reopen();
});

test('the text is kept for the next time, unless Escape discards it or a result was opened', async () => {
  const { reopen } = open(makeStore());
  await userEvent.keyboard('mil');
  history.back();
  await vi.waitFor(() => expect(overlays()).toBe(0));
  reopen();
  expect([field()?.value, field()?.selectionEnd]).toEqual(['mil', 3]);
  await userEvent.keyboard('{Escape}');
  reopen();
  expect(field()?.value).toBe('');
});

test('filter tokens are suggested with the number of their matches, and an unknown value is pointed out', async () => {
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Garage', { secluded: true })],
    tasks: [
      makeTask('Buy milk'),
      makeTask('Pay rent', { status: 'done' }),
      makeTask('Oil the chain', { listId: 'l-garage' }),
    ],
  });
  open(store);
  await userEvent.fill(field() ?? document.body, 'in:gar');
  expect(document.querySelector('.capture-chip')?.textContent).toBe('in:Garage0');
  await userEvent.fill(field() ?? document.body, 'is:o');
  const [chip] = document.querySelectorAll<HTMLElement>('.capture-chip');
  expect(chip?.textContent).toBe('is:open1');
  await userEvent.click(chip ?? document.body);
  expect([field()?.value, document.activeElement, titles()]).toEqual(['is:open ', field(), ['Buy milk']]);
  await userEvent.keyboard('g:moon');
  expect(document.querySelector('.is-warn')?.textContent).toBe('no “g:moon” — nothing matches');
  await userEvent.fill(field() ?? document.body, 'is:waiting');
  expect(hint()).toBe('nothing is in that stateEsc to cancel');
});

test('a task can be marked done in the palette, and Undo reopens it', async () => {
  const store = makeStore({ tasks: [makeTask('Buy milk')] });
  const { toasts } = open(store);
  await userEvent.keyboard('milk');
  const box = () => document.querySelector<HTMLElement>('.capture-tick');
  expect(box()?.ariaLabel).toBe('Mark done: Buy milk');
  await userEvent.click(box() ?? document.body);
  expect([store.data.tasks[0]?.status, box()?.textContent, document.activeElement]).toEqual([
    'done',
    '✓',
    field(),
  ]);
  const [text, label, undo] = toasts[0] ?? [];
  expect([text, label]).toEqual(['Marked done', 'Undo']);
  undo?.();
  drawNow();
  expect([store.data.tasks[0]?.status, box()?.textContent]).toEqual(['open', '']);
});

test('a task that was marked done keeps its place in the palette until something else is typed', async () => {
  open(makeStore({ tasks: [makeTask('Buy milk'), makeTask('Milk the cow'), makeTask('Warm milk')] }));
  await userEvent.keyboard('milk');
  const titles = () => [...document.querySelectorAll('.capture-title')].map(({ textContent }) => textContent);
  const before = titles();
  await userEvent.click(document.querySelector('.capture-tick') ?? document.body);
  expect(titles()).toEqual(before);
  await userEvent.fill(field() ?? document.body, 'mil');
  expect(titles()).toEqual([...before.slice(1), before[0]]);
});
