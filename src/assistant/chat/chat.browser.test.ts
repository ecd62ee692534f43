import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { sessionKey } from '#cloud/account/session.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { surroundings } from '#foundation/signals.ts';
import '#foundation/theme.css';
import { afterTwoFrames } from '#foundation/ui/after-paint.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { meetAssistant, openStream, said } from '#kit/assistant.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { showLayers } from '#kit/layers.ts';
import { makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, field, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerPages } from '#shell/page-builders.ts';
import { askAssistantAbout } from './ask-about.ts';
import { renderChatPage } from './chat-page.ts';
import { renderComposer } from './composer.ts';
import { openDock } from './dock.ts';
import { dockUnread } from './dock-unread.ts';

registerPages({ chat: renderChatPage });

let service: ReturnType<typeof meetAssistant>;
beforeEach(async () => {
  await page.viewport(1200, 800);
  service = meetAssistant();
});

const answerWith = (...messages: ReturnType<typeof said>[]) =>
  service.mockResolvedValue(Response.json({ messages }));
const lines = (root: ParentNode = document) =>
  [...root.querySelectorAll('.coach-thread > *')].map(({ textContent }) => textContent);
const longAgo = '2020-01-01T10:00:00Z';

function openChatPage(store = makeStore()) {
  document.body.append(renderChatPage({ store }));
  onTestFinished(() => document.body.replaceChildren());
}

test('an empty conversation explains what to do', async () => {
  const coming = Promise.withResolvers<Response>();
  service.mockReturnValueOnce(coming.promise);
  openChatPage();
  await vi.waitFor(() => expect(lines()).toEqual(['Opening the conversation…']));
  coming.resolve(Response.json({}));
  await vi.waitFor(() =>
    expect(lines()).toEqual(['Nothing here yet.Say something and Assistant will answer.']),
  );
  answerWith(said('in', 'Hello'));
  await assistantChat.send('Hello');
  service.mockResolvedValue(new Response('', { status: 401 }));
  await assistantChat.send('Still there?');
  expect(lines()).toEqual(['Sign in to talk to Assistant.']);
});

test('the scroll position in an older part of the conversation survives a redraw', async () => {
  const store = makeStore();
  answerWith(...Array.from({ length: 60 }, (_, at) => said(at % 2 ? 'out' : 'in', `Line ${at}`)));
  const frame = makeDiv('');
  Object.assign(frame.style, { height: '500px', display: 'grid' });
  document.body.append(frame);
  onTestFinished(() => frame.remove());
  showInParts(frame, () => renderChatPage({ store }));
  const thread = () => frame.querySelector('.coach-thread') ?? frame;
  Object.assign((thread() as HTMLElement).style, { height: '300px', overflow: 'auto' });
  const draw = async () => {
    surroundings.note();
    await new Promise<void>(afterTwoFrames);
  };
  const isAtEnd = () => thread().scrollHeight - thread().scrollTop - thread().clientHeight < 2;
  await vi.waitFor(() => expect([lines().length, isAtEnd()]).toEqual([60, true]));
  await draw();
  expect(isAtEnd()).toBe(true);
  thread().scrollTop = 200;
  await draw();
  expect(thread().scrollTop).toBe(200);
});

test('an answer that arrives as a whole is typed out step by step, and lists what it is based on', async () => {
  openChatPage();
  await vi.waitFor(() => expect(assistantChat.state).toBe('idle'));
  const messages = [said('in', 'Hello'), said('out', 'Good morning to you, and to everybody else.')];
  service.mockResolvedValue(Response.json({ messages, looked: { notes: 1, tasks: 2, events: 0 } }));
  const sent = assistantChat.send('Hello');
  drawNow();
  expect(lines()).toEqual(['Hello', 'Assistant is typing']);
  await sent;
  drawNow();
  expect(lines().at(1)).toBe('');
  await vi.waitFor(() => expect(document.querySelector('.coach-writing')).toBeNull());
  expect(lines()).toEqual([
    'Hello',
    'Good morning to you, and to everybody else.',
    'Looked at: 1 note, 2 tasks',
  ]);
});

test('words selected in an answer stay selected while it goes on, and when it is complete', async () => {
  const stream = openStream();
  openChatPage();
  await vi.waitFor(() => expect(assistantChat.loaded).toBe(true));
  service.mockResolvedValue(stream.answer);
  const sent = assistantChat.send('Hello');
  stream.tell({ t: 'Good morning' });
  await vi.waitFor(() => expect(lines()).toEqual(['Hello', 'Good morning']));
  const text = document.querySelector('.coach-them')?.firstChild as Text;
  getSelection()?.setBaseAndExtent(text, 12, text, 5);
  stream.tell({ t: ' to you' });
  await vi.waitFor(() => expect(lines()).toContain('Good morning to you'));
  expect(String(getSelection())).toBe('morning');
  stream.tell({ messages: [said('in', 'Hello'), said('out', 'Good morning to you.')] });
  await sent;
  drawNow();
  expect([lines().at(-1), String(getSelection())]).toEqual(['Good morning to you.', 'morning']);
});

test('the typed text is kept while the person waits for an answer', async () => {
  const coming = Promise.withResolvers<Response>();
  openChatPage();
  await vi.waitFor(() => expect(assistantChat.loaded).toBe(true));
  service.mockReturnValue(coming.promise);
  write('Message Assistant', 'One');
  pressKey('Enter', { shiftKey: true });
  expect(service).toHaveBeenCalledOnce();
  pressKey('Enter');
  expect(field('Message Assistant').value).toBe('');
  write('Message Assistant', 'Two');
  press('Send');
  expect([lines(), field('Message Assistant').value]).toEqual([['One', 'Assistant is typing'], 'Two']);
  // A question that a button asks waits there, too.
  askAssistantAbout('goal', 'Run');
  expect(field('Message Assistant').value).toMatch(/^Two\nLet's work on my goal: "Run"/);
  // A window with a field of its own gives way to the conversation, where the text can be seen.
  const onSent = vi.fn();
  document.body.append(renderComposer({ placeholder: 'Ask…', onSent }));
  field('Ask').focus();
  await userEvent.keyboard('{Enter}');
  expect(onSent).toHaveBeenCalledOnce();
  expect(service).toHaveBeenCalledTimes(2);
  coming.resolve(Response.json({}));
});

test("a message that couldn't be sent returns to its field", async () => {
  openChatPage();
  await vi.waitFor(() => expect(assistantChat.state).toBe('idle'));
  service.mockResolvedValue(new Response('', { status: 500 }));
  write('Message Assistant', 'A long story');
  press('Send');
  await vi.waitFor(() => expect(field('Message Assistant').value).toBe('A long story'));
});

test('a reminder starts a message about its task once, unless there is already a draft', () => {
  const store = makeStore({ tasks: [makeTask('Call Ben', { id: 'a&b' })] });
  const drafts = ['a%26b', 'gone', 'a%26b'].map((id, at) => {
    location.hash = `#chat?followup=${id}&q=x`;
    if (at === 2) assistantChat.draft = 'My own';
    else assistantChat.draft = '';
    openChatPage(store);
    return [assistantChat.draft, location.hash];
  });
  expect(drafts).toEqual([
    ['I asked you to follow up with me on this: “Call Ben”. Where should I take it?', '#chat?q=x'],
    ['I asked you to follow up with me on something — it is no longer on my list, though.', '#chat?q=x'],
    ['My own', '#chat?q=x'],
  ]);
  location.hash = '';
});

test("the panel in the corner shows today's messages, and marks answers that arrive while it is closed", async () => {
  const store = makeStore();
  const layers = showLayers(store);
  const dock = document.querySelector('.coach-dock') as HTMLElement;
  answerWith(said('out', 'Long ago', longAgo), said('in', 'Hello'), said('out', 'Hi'));
  openDock(true);
  await vi.waitFor(() => expect(lines(dock)).toEqual(['Earlier conversations ›', 'Hello', 'Hi']));
  await vi.waitFor(() => expect(document.activeElement).toBe(field('Message Assistant')));
  // The conversation went on in another tab.
  answerWith(said('out', 'Hi'), said('in', 'Bye'));
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(() => expect(lines(dock)).toEqual(['Hi', 'Bye']));

  press('Minimize');
  expect(dockUnread()).toBe(false);
  answerWith(said('in', 'And?'), said('out', 'Well'));
  await assistantChat.send('And?');
  await vi.waitFor(() => expect(dockUnread()).toBe(true));
  const opener = makeButton('', () => openDock(true), 'Open');
  document.body.append(opener);
  opener.focus();
  press('Open');
  expect(dockUnread()).toBe(false);
  await vi.waitFor(() => expect(document.activeElement).toBe(field('Message Assistant')));
  await userEvent.keyboard('{Escape}');
  expect([dock.dataset.open, document.activeElement]).toEqual(['false', opener]);
  openDock(true);
  press('Full screen');
  expect([layers.at, dock.dataset.open]).toEqual(['chat?', 'false']);
  expect(buttonsNamed('Minimize')).toContain(button('Minimize'));
});

test('the next person who signs in sees nothing of the previous conversation', async () => {
  showLayers(makeStore());
  openChatPage();
  answerWith(said('in', 'A secret'));
  await assistantChat.send('A secret');
  write('Message Assistant', 'And another');
  answerWith(said('out', 'Hello, Ben'));
  localStorage.setItem(sessionKey, JSON.stringify({ accessToken: 'other', userId: 'ben' }));
  surroundings.note();
  drawNow();
  expect(document.body.textContent).not.toContain('secret');
  expect(field('Message Assistant').value).toBe('');
  await vi.waitFor(() => expect(lines()).toEqual(['Hello, Ben']));
});
