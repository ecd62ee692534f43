/*
 * Tests the help page and the feedback sheet in a browser, with `fetch` replaced so that nothing
 * leaves it. Each request is recorded in `sent` and answered by whatever `answer` returns at that
 * moment, so a test can let a send fail and the next one succeed. Both are reset before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { surroundings } from '#foundation/signals.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { removeWindows } from '#foundation/ui/windows.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, field, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerPages } from '#shell/page-builders.ts';
import { openFeedbackSheet } from './feedback-sheet.ts';
import { helpArticle, helpShelves } from './help-content.ts';
import { renderHelpPage } from './help-page.ts';

registerPages({ start: renderHelpPage });

const title = () => document.querySelector('h1')?.textContent;
const status = () => document.querySelector('.fb-status')?.textContent;
const sent: { headers: Headers; body: Record<string, unknown> }[] = [];
let answer = () => new Response('{}');

beforeEach(() => {
  sent.length = 0;
  answer = () => new Response('{}');
  // Wrapping the headers in `Headers` lets a test look them up by name, whatever the upper and
  // lower case they were sent in.
  vi.spyOn(window, 'fetch').mockImplementation(async (_address, { headers, body } = {}) => {
    sent.push({ headers: new Headers(headers), body: JSON.parse(String(body)) });
    return answer();
  });
});

test('an article has a button back, and its links open other articles or pages', () => {
  const page = openRoomPage(makeStore(), 'start', 'faq-export');
  expect(title()).toBe('How do I export my data?');
  press('‹ Help');
  expect([page.at, title()]).toEqual(['start?', 'Help']);
  page.go('start', 'gone');
  expect(title()).toBe('Help');
  if (isPhoneWidth()) press('Getting started');
  press('Smart add›');
  expect(page.at).toBe('start?smartadd');

  // Reads the shelves unfiltered, so links in unavailable articles are checked too, while their
  // targets have to be offered. The id is passed as the message, to name the broken link.
  const texts = helpShelves.flatMap(({ articles }) => articles.map(({ text }) => text)).join('\n');
  for (const [, id = ''] of texts.matchAll(/\(#start\?q=([^)]+)\)/g))
    expect(helpArticle(id), id).toBeDefined();
});

// The first answer brings a reason of its own, which is shown as it is. The second has an empty
// body, so the message is made from the status, 502.
test.each([
  ['{"error":"Too many messages today."}', 429, 'Too many messages today.'],
  ['', 502, 'Could not send (502)'],
])(
  "feedback that couldn't be sent stays in the form, and the person is told why: %s",
  async (body, status_, reason) => {
    openRoomPage(makeStore(), 'start');
    if (isPhoneWidth()) press('Contact');
    write('Message', '  ');
    press('Send');
    expect([status(), sent]).toEqual(['Write a message first.', []]);

    answer = () => new Response(body, { status: status_ });
    write('Message', 'The tap drips');
    press('Idea');
    press('Send');
    expect([status(), button('Send').matches(':disabled')]).toEqual(['Sending…', true]);
    // Forces a redraw while the request is under way. The page must keep the same form element, or
    // the reason would land in one that is no longer shown.
    surroundings.note();
    drawNow();
    await vi.waitFor(() => expect(status()).toBe(reason));
    expect(field<HTMLTextAreaElement>('Message').value).toBe('The tap drips');

    answer = () => new Response('{}');
    press('Send');
    await vi.waitFor(() => expect(document.activeElement).toBe(button('Send another')));
    press('Send another');
    expect(document.activeElement).toBe(field('Message'));
    // Host and browser are sent as well but differ between machines, so only these fields are
    // compared. "Idea" was chosen before the failed attempt and has survived it.
    expect(sent.at(-1)?.body).toMatchObject({
      kind: 'Idea',
      message: 'The tap drips',
      replyTo: '',
      page: '#',
    });
    expect(field<HTMLTextAreaElement>('Message').value).toBe('');
  },
);

test('feedback is sent with the address of the signed-in person, who is thanked for it', async () => {
  const options = { email: 'ann@example.org', token: async () => 'token', help: true, guide: vi.fn() };
  const hasSteps = () => document.querySelector('.how') !== null;
  openFeedbackSheet(options);
  expect(hasSteps()).toBe(false);
  // Needed because an open sheet makes the next call return at once, and the steps would never be
  // drawn.
  removeWindows();
  // The explanation is shown only if the pages that it mentions exist.
  const page = () => document.createElement('div');
  registerPages({ vision: page, planner: page, matrix: page });
  openFeedbackSheet(options);
  expect(hasSteps()).toBe(true);
  openFeedbackSheet(options);
  expect(buttonsNamed('Send')).toHaveLength(1);
  write('Message', 'Hello');
  // Closing the sheet discards the form, so the text found below can only come from the stored
  // draft.
  removeWindows();
  openFeedbackSheet(options);
  expect(field<HTMLTextAreaElement>('Message').value).toBe('Hello');
  pressKey('Enter', { ctrlKey: true });
  await vi.waitFor(() => expect(document.querySelector('.fb-back h2')?.textContent).toBe('Sent'));
  expect(sent.map(({ headers, body }) => [headers.get('authorization'), body.replyTo])).toEqual([
    ['Bearer token', 'ann@example.org'],
  ]);
  expect(localStorage.getItem('orvane.feedback.draft')).toBeNull();
  removeWindows();
});
