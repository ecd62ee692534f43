import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { MemoryRepository } from '#kit/memory-repository.ts';
import { makeEvent, makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { button, toastText } from '#kit/screen.ts';
import { startShell } from '#kit/started-shell.ts';
import { renderRichView } from '#notes/rich-view.ts';
import { noteHtml } from '#plan/notes/markup.ts';
import type { AppShell } from '#shell/app-shell.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPagePieces } from '#shell/page-builders.ts';
import { PlanStore } from '#store/plan-store.ts';
import { flushRichSave } from './drafts.ts';
import { createRichEditor } from './rich-editor.ts';
import './task-event-links.ts';

const openTaskWindow = vi.fn();
registerOpeners({ openTaskWindow });
registerPagePieces({
  renderNoteComposer(store) {
    const [note = makeNote('Gone')] = store.data.notes;
    return createRichEditor({
      key: `note:${note.id}`,
      html: noteHtml(note),
      save: (html, text) => store.updateNote(note.id, { html, body: text }),
    });
  },
});

const kept = vi.fn();
let shell: AppShell;

afterEach(() => flushRichSave('note:n-trip'));

beforeEach(() => {
  document.body.replaceChildren();
  setClock('2026-03-03T10:00:00Z');
  const plan = makePlan({
    notes: [makeNote('Trip', { body: 'See' })],
    lists: [makeList('Inbox', { isInbox: true }), makeList('Board', { secluded: true })],
    tasks: [
      makeTask('Book the ferry'),
      makeTask('Pack', { status: 'done' }),
      makeTask('Secret', { listId: 'l-board' }),
    ],
    events: [
      makeEvent('Concert', '2026-08-30'),
      makeEvent('Dentist', '2026-02-01'),
      makeEvent('Old', '2026-01-31'),
      makeEvent('Far', '2026-08-31'),
    ],
  });
  const repository = new MemoryRepository();
  vi.spyOn(repository, 'saveSync').mockImplementation((_, whole) => {
    kept(JSON.parse(whole()).notes[0]?.html);
    return { kind: 'saved', mark: 'last' };
  });
  shell = startShell('notes', new PlanStore(plan, repository));
  document.querySelector<HTMLElement>('.rich-body')?.focus();
});

// This must be the first test, because a shell of an earlier one would undo a step as well.
test('after leaving the text, undo still works there if nothing else was changed since', async () => {
  const undo = () => userEvent.keyboard('{Control>}z{/Control}');
  const { store } = shell;
  const leave = () => (document.activeElement as HTMLElement).blur();
  store.toggleTaskDone('t-book-the-ferry');
  await userEvent.keyboard('{End}!');
  leave();
  await undo();
  expect(document.activeElement?.textContent).toBe('See');
  expect(store.data.tasks[0]?.status).toBe('done');

  await userEvent.keyboard('?');
  leave();
  store.toggleTaskDone('t-pack');
  await undo();
  expect(store.data.tasks.map(({ status }) => status)).toEqual(['done', 'done', 'open']);
  expect(document.querySelector('.rich-body')?.textContent).toBe('See?');
});

test('the last words are saved when the page is closed while typing', async () => {
  await userEvent.keyboard('{End}!');
  dispatchEvent(new PageTransitionEvent('pagehide'));
  expect(kept).toHaveBeenLastCalledWith('<p>See!</p>');
  await userEvent.keyboard('!');
  expect(document.activeElement?.textContent).toBe('See!!');
});

test('text can be linked to open tasks and to events of the coming days', async () => {
  await userEvent.keyboard('{End} ');
  await userEvent.click(button('Link'));
  await userEvent.click(button('Task or event…'));
  const offered = [...document.querySelectorAll('.link-option')].map((option) => option.textContent);
  expect(offered).toEqual(['Book the ferryTask', 'DentistEvent · 2026-02-01', 'ConcertEvent · 2026-08-30']);
  // Another change redraws the page while the person is choosing.
  const { store } = shell;
  store.updateNote('n-trip', { title: 'Journey' });
  await userEvent.keyboard('ferry{Enter}');
  await userEvent.keyboard('soon');
  dispatchEvent(new PageTransitionEvent('pagehide'));
  const link = '<a data-k="task" data-id="t-book-the-ferry">Book the ferry</a>';
  expect(kept).toHaveBeenLastCalledWith(`<p>See ${link}&nbsp;soon</p>`);

  const pressLink = () => document.querySelector<HTMLElement>('.rich-body a')?.click();
  pressLink();
  expect(openTaskWindow).toHaveBeenCalledWith(shell.store, 't-book-the-ferry');
  shell.store.data.tasks = [];
  pressLink();
  expect(toastText()).toBe('That task is gone');
});

test('links to tasks and events can be opened by keyboard in text that isn’t being edited', async () => {
  document.body.append(renderRichView('<a data-k="task" data-id="t-book-the-ferry">Ferry</a>'));
  openTaskWindow.mockClear();
  document.querySelector<HTMLElement>('a[role="link"]')?.focus();
  await userEvent.keyboard('{Enter}');
  expect(openTaskWindow).toHaveBeenCalledTimes(1);
});
