import { afterEach, expect, test, vi } from 'vitest';
import { makeButton, setChildren } from '#foundation/ui/element.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { type ArcPick, attachCaptureArc } from './create-arc.ts';
import { addFromArc } from './create-button.ts';
import { openShortcut } from './find/open-shortcut.ts';
import { drawLayers } from './layers.ts';
import { newOrder, openNewItem } from './new-items.ts';
import { registerOpeners } from './openers.ts';
import { routeTap } from './route-taps.ts';
import { ShellCore } from './shell-core.ts';
import type { ModeId } from './tables/modes.ts';
import { modeOfPage } from './tables/pages.ts';
import { undoNewest } from './undo.ts';

/** A shell that only records which pages it opens. */
class Shell extends ShellCore {
  readonly went: string[] = [];
  override readonly go = (page: string, query = '') => {
    this.went.push([page, query].filter(Boolean).join(' '));
  };
  override get mode(): ModeId {
    return modeOfPage(this.current) ?? 'do';
  }
}

const makeShell = (records: Parameters<typeof makeStore>[0] = {}) =>
  new Shell(makeStore(records), document.createElement('div'));
const nextTurn = () => new Promise((done) => setTimeout(done));

afterEach(() => {
  document.documentElement.classList.remove('is-gated');
  setChildren(document.body);
  location.hash = '';
});

test.for([
  ['today', '', 'task event note habit list view'],
  ['calendar', '', 'event task habit note'],
  ['notes', '', 'note notebook link task event habit'],
  ['notepads', '', 'notebook note link task event habit'],
  ['pillars', '', 'pillar goal note task event habit'],
  ['planner', '', 'task event habit note'],
  ['goals', '', 'goal pillar habit note task event'],
  ['habits', '', 'habit task note event'],
  ['list', 'l-home', 'task habit note event'],
  ['list', 'gone', 'task event note habit list view'],
])('on the page “%s” %s the Create sheet offers %s', ([page = '', query = '', kinds]) => {
  const shell = makeShell({ lists: [makeList('Home')] });
  Object.assign(shell, { current: page, query });
  expect(newOrder(shell).join(' ')).toBe(kinds);
  const openNew = vi.fn();
  registerOpeners({ openNew });
  openNewItem(shell);
  expect(openNew.mock.calls[0]?.[1]).toMatchObject({
    kind: kinds?.split(' ')[0],
    board: query === 'l-home' ? { kind: 'list', id: 'l-home' } : undefined,
  });
});

test('a tap on a notification or widget opens its target after the page was drawn', async () => {
  const shell = makeShell();
  const { went } = shell;
  registerOpeners({
    openNew: (_store, { kind }) => void went.push(`new ${kind}`),
    openNote: (_store, id) => void went.push(`note ${id}`),
    openTaskWindow: (_store, id) => void went.push(`task ${id}`),
    openSharedTask: (share, id) => void went.push(`task ${id} of ${share}`),
    setCalendarCursor: (day) => void went.push(`day ${day}`),
  });
  const tap = async (text: string) => {
    went.length = 0;
    routeTap(shell, text);
    went.push('…');
    await nextTurn();
    return went.join(' ');
  };
  expect(await tap('#new:note')).toBe('new note …');
  expect(await tap('new:task:l-home')).toBe('list l-home … new task');
  expect(await tap('note:n-1')).toBe('notes … note n-1');
  expect(await tap('task:t-1')).toBe('… task t-1');
  expect(await tap('#shared?q=s-1&task=t-1')).toBe('shared s-1 … task t-1 of s-1');
  expect(await tap('calendar?q=2026-03-02')).toBe('day 2026-03-02 calendar …');
  await tap('calendar?q=2026-3-2');
  expect(location.hash).toBe('#calendar?q=2026-3-2');
});

test('while a gate is shown nothing opens, and the last tap is followed after that', async () => {
  const openTaskWindow = vi.fn();
  registerOpeners({ openTaskWindow });
  const shell = makeShell();
  document.documentElement.classList.add('is-gated');
  routeTap(shell, 'task:t-1');
  routeTap(shell, 'task:t-2');
  await nextTurn();
  expect(openTaskWindow).not.toHaveBeenCalled();
  document.documentElement.classList.remove('is-gated');
  drawLayers(shell);
  await nextTurn();
  await nextTurn();
  expect(openTaskWindow.mock.calls.map(([, id]) => id)).toEqual(['t-2']);
});

test('a sidebar link opens its page, and an external one must be a web address', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const shell = makeShell({
    filters: [{ id: 'f-1', name: 'Late', query: 'is:left', order: 0, createdAt: '' }],
  });
  const follow = (targetType: string, targetId: string) => openShortcut(shell, { targetType, targetId });
  follow('filter', 'f-1');
  follow('notepad', 'gone');
  follow('view', 'week');
  follow('link', 'javascript:alert(1)');
  follow('link', 'https://example.org/a');
  expect(shell.went).toEqual(['tasks is:left', 'notepad gone', 'week']);
  expect(open.mock.calls).toEqual([['https://example.org/a', '_blank', 'noopener,noreferrer']]);
  open.mockRestore();
});

test('Undo says what was undone', async () => {
  const shell = makeShell({ tasks: [makeTask('Call')] });
  shell.store.deleteTask('t-call');
  const said = () => {
    undoNewest(shell);
    return document.querySelector('.toast')?.textContent;
  };
  expect([said(), shell.store.data.tasks.length]).toEqual(['Undone — deleted the task.', 1]);
  expect(said()).toBe('Nothing to undo.');
  shell.store.moveToDay(['t-call'], '2026-03-27', 'Moved to Friday');
  expect(said()).toBe('Undone — moved to Friday.');

  // The page of a list is closed if Undo removes the list.
  const { id } = shell.store.batch('Added a list', () => shell.store.addList('Home'));
  Object.assign(shell, { current: 'list', query: id });
  expect(said()).toBe('Undone — added a list.Put it back');
  expect(shell.went).toEqual(['today']);

  // What a person has added can be put back, with what was written in it since.
  const note = shell.store.batch('Added a note', () => shell.store.addNote({ title: 'Meeting' }));
  await nextTurn();
  shell.store.updateNote(note.id, { body: 'All that was said' });
  expect([said(), shell.store.data.notes]).toEqual(['Undone — added a note.Put it back', []]);
  press('Put it back');
  expect(shell.store.data.notes).toMatchObject([{ title: 'Meeting', body: 'All that was said' }]);
});

test('holding the button opens an arc, and a short press works as usual', async () => {
  const picks: ArcPick[] = [];
  const onClick = vi.fn();
  const button = makeButton('', onClick, '+');
  Object.assign(button.style, { position: 'fixed', left: '200px', top: '300px' });
  attachCaptureArc(button, (pick) => picks.push(pick));
  document.body.append(button);
  const pointer = (type: string, at = button.getBoundingClientRect()) =>
    button.dispatchEvent(
      new PointerEvent(type, { clientX: at.x + 2, clientY: at.y + 2, bubbles: true, pointerId: 1 }),
    );
  const choice = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`);
  const hold = async () => {
    pointer('pointerdown');
    await vi.waitFor(() => expect(choice('Choose what to add')).not.toBeNull());
  };
  const release = (at?: DOMRect) => {
    pointer('pointerup', at);
    button.click();
  };

  await hold();
  const event = choice('New event');
  pointer('pointermove', event?.getBoundingClientRect());
  expect(event?.classList.contains('is-active')).toBe(true);
  release(event?.getBoundingClientRect());
  expect([picks, onClick.mock.calls.length, choice('Choose what to add')]).toEqual([['event'], 0, null]);

  await hold();
  release(new DOMRect(1, 1));
  choice('New note')?.click();
  expect([picks, onClick.mock.calls.length]).toEqual([['event', 'note'], 0]);

  pointer('pointerdown');
  release();
  expect([onClick.mock.calls.length, choice('Choose what to add')]).toEqual([1, null]);
});

test('after picking the Assistant, its text field gets the focus as soon as its page has loaded', async () => {
  const shell = makeShell();
  addFromArc(shell, 'coach');
  expect(shell.went).toEqual(['chat']);
  shell.current = 'chat';
  await new Promise((done) => setTimeout(done, 200));
  const field = document.createElement('textarea');
  field.className = 'coach-input';
  document.body.append(field);
  await expect.poll(() => document.activeElement).toBe(field);
});
