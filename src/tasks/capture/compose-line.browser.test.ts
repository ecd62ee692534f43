import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeList } from '#kit/plans.ts';
import { field, press, pressKey, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { shellToast } from '#shell/toast.ts';
import { leaveFieldWithPage } from '#shell/typing.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type ComposeLineOptions, renderTaskComposeLine } from './compose-line.ts';
import { closeCreateSheet } from './create-frame.ts';
import { readCaptureDraft, saveCaptureDraft } from './drafts.ts';

const main = buildElement('main');
beforeEach(() => {
  localStorage.clear();
  document.body.append(main);
});
afterEach(() => {
  removeToasts();
  closeCreateSheet();
  document.body.replaceChildren();
});

/** Shows the line on a page, which redraws it together with the tasks. */
function showLine(store: PlanStore, options: Partial<ComposeLineOptions> = {}): void {
  showInParts(main, () => {
    const elsewhere = renderTaskComposeLine(store, { key: 'other', toast: () => {} });
    const line = renderTaskComposeLine(store, {
      key: 'this',
      toast: shellToast(store),
      ...options,
    });
    return makeDiv('', elsewhere, line, `${store.data.tasks.length} tasks`);
  });
  line().focus();
}

const line = () => field('Add a task', main);
const titles = (store: PlanStore) => store.data.tasks.map(({ title }) => title);
const turn = () => new Promise((resolve) => setTimeout(resolve));

test('Tasks are added one after the other to the list of the page, each as one step to undo', async () => {
  setClock('2026-03-03T10:00:00Z');
  const store = makeStore({ lists: [makeList('Inbox', { isInbox: true }), makeList('Home')] });
  const after = vi.fn((id: string) => store.setStarred('task', id, true));
  showLine(store, { board: { kind: 'list', id: 'l-home' }, after });
  await userEvent.keyboard('Sweep tomorrow{Enter}');
  await vi.waitFor(() => expect(toastText()).toBe('Task added'));
  expect(document.activeElement).toBe(line());
  await userEvent.keyboard('t Iron{Enter}');
  await vi.waitFor(() => expect(titles(store)).toEqual(['Iron', 'Sweep']));
  expect(store.data.tasks[1]).toMatchObject({ listId: 'l-home', scheduledFor: '2026-03-04', starred: true });
  store.undo();
  expect(titles(store)).toEqual(['Sweep']);
});

test('In a space without lists, the person is told where the task went', async () => {
  const store = makeStore({ lists: [makeList('Inbox', { isInbox: true })] });
  setCurrentSpace(store.data, store.addSpace('University')?.id);
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  showLine(store);
  await userEvent.keyboard('Pay fees{Enter}');
  await vi.waitFor(() => expect(toastText()).toBe('Task added to Inbox, outside this space'));
});

test('Where a page leaves out the list of a new task, the person is told', async () => {
  const store = makeStore({
    lists: [makeList('Work', { isCapture: true, secluded: true }), makeList('Home')],
  });
  showLine(store);
  await userEvent.keyboard('Pay fees{Enter}');
  await vi.waitFor(() => expect(toastText()).toBe('Task added to Work, which isn’t shown here'));
  showLine(store, { board: { kind: 'list', id: 'l-work' } });
  await userEvent.keyboard('Call Ben{Enter}');
  await vi.waitFor(() => expect(toastText()).toBe('Task added'));
});

test('The message goes with its task, but stays if the task was merged into an equal one', async () => {
  const store = makeStore();
  showLine(store);
  await userEvent.keyboard('Sweep{Enter}');
  await vi.waitFor(() => expect(toastText()).toBe('Task added'));
  store.addTask('Iron');
  store.deleteTask(store.data.tasks.find(({ title }) => title === 'Sweep')?.id ?? '');
  await vi.waitFor(() => expect(document.querySelector('.toast')).toBeNull());
  await userEvent.keyboard('Iron{Enter}');
  await vi.waitFor(() => expect(toastText()).toBe('Task added'));
  expect(store.mergeTwinTasks()).toBe(1);
  await turn();
  expect(toastText()).toBe('Task added');
});

test('Leaving the line adds its text once, and Escape clears it until Ctrl+Z', async () => {
  const store = makeStore();
  showLine(store);
  await userEvent.keyboard('Sweep');
  line().blur();
  await turn();
  await userEvent.type(line(), 'Iron{Enter}');
  line().blur();
  await turn();
  expect(titles(store)).toEqual(['Iron', 'Sweep']);
  await userEvent.type(line(), 'Wash{Escape}');
  line().blur();
  await turn();
  expect(titles(store)).toHaveLength(2);
  expect(line().value).toBe('');
  line().focus();
  await userEvent.keyboard('{Control>}z{/Control} up{Enter}');
  expect(titles(store)[0]).toBe('Wash up');
});

test('A half line stays in the field when the page is drawn anew around it, as when a tablet is turned', async () => {
  const store = makeStore();
  showLine(store);
  await userEvent.keyboard('Buy cough dr');
  const field = line();
  document.addEventListener('change', () => store.addTask('Elsewhere'), { once: true });
  document.dispatchEvent(new Event('change'));
  await turn();
  expect(line()).not.toBe(field);
  await userEvent.keyboard('ops{Enter}');
  expect(titles(store)).toEqual(['Buy cough drops', 'Elsewhere']);
});

test.each(['beforeunload', 'pagehide'])(
  'Switching to another window or tab adds no half line, unless the page is closed there (%s)',
  async (closing) => {
    const store = makeStore();
    showLine(store);
    await userEvent.keyboard('Call');
    // The window has lost the focus, but the field keeps it within the page.
    line().dispatchEvent(new FocusEvent('blur'));
    await turn();
    const look = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    leaveFieldWithPage();
    await turn();
    expect([titles(store), readCaptureDraft()?.title]).toEqual([[], 'Call']);
    look.mockRestore();
    document.dispatchEvent(new Event('visibilitychange'));
    expect([document.activeElement, line().value, readCaptureDraft()]).toEqual([line(), 'Call', undefined]);
    await userEvent.keyboard(' Ann{Enter}');
    expect(titles(store)).toEqual(['Call Ann']);

    await userEvent.keyboard('Sweep');
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    leaveFieldWithPage();
    // Firefox can stop all scripts after the first of these events.
    dispatchEvent(new Event(closing));
    vi.restoreAllMocks();
    dispatchEvent(new Event('pageshow'));
    expect([titles(store), readCaptureDraft()]).toEqual([['Sweep', 'Call Ann'], undefined]);
  },
);

test('A line that was left for the night still means the same day', async () => {
  setClock('2026-03-03T22:00:00Z');
  const store = makeStore();
  showLine(store);
  await userEvent.keyboard('Call Ann tomorrow');
  setClock('2026-03-04T07:00:00Z');
  await userEvent.keyboard('{Enter}');
  expect(store.data.tasks).toMatchObject([{ title: 'Call Ann', scheduledFor: '2026-03-04' }]);
});

test('Switching to another tab adds no half line either while there is an older draft', async () => {
  const store = makeStore();
  showLine(store);
  saveCaptureDraft({ kind: 'task', title: 'Older', noteHtml: '', noteText: '', description: '' });
  await userEvent.keyboard('Call');
  const look = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  leaveFieldWithPage();
  // The browser may end the page without another event.
  expect([titles(store), readCaptureDraft()?.title]).toEqual([[], 'Call']);
  look.mockRestore();
  document.dispatchEvent(new Event('visibilitychange'));
  expect([titles(store), line().value, readCaptureDraft()?.title]).toEqual([[], 'Call', 'Older']);
});

test('The Create sheet takes over the line for more details or for another kind', async () => {
  const store = makeStore();
  const after = vi.fn();
  showLine(store, { after });
  await userEvent.keyboard('Sweep{Shift>}{Enter}{/Shift}');
  expect(field('Title').value).toBe('Sweep');
  press('High');
  press('Save');
  expect(store.data.tasks).toEqual([expect.objectContaining({ title: 'Sweep', impact: 'high' })]);
  expect(after).toHaveBeenCalledExactlyOnceWith(store.data.tasks[0]?.id);

  await userEvent.type(line(), 'n Ideas{Enter}');
  await vi.waitFor(() => expect(field('Title').value).toBe('Ideas'));
  press('Save');
  await turn();
  expect(store.data.notes).toEqual([expect.objectContaining({ title: 'Ideas' })]);
  expect(titles(store)).toEqual(['Sweep']);
});

test('A line that was handed to the sheet but not added is the draft, also after an older one', async () => {
  const store = makeStore();
  localStorage.setItem('orvane.capture.draft', JSON.stringify({ kind: 'task', title: 'Call Ann' }));
  showLine(store);
  await userEvent.keyboard('Sweep');
  press('Add with more details', line().parentElement ?? main);
  pressKey('Escape');
  expect([titles(store), line().value]).toEqual([[], '']);
  expect(readCaptureDraft()?.title).toBe('Sweep');
});
