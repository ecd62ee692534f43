/*
 * Runs the shared `assistantChat` against a mocked service and checks what the person sees: the
 * messages, the state, the error and the draft. A test usually queues an answer, calls `send` or
 * `refresh`, and looks both before and after the answer is complete. Streams and promises that are
 * resolved by hand fix the order of events, so that late, broken or overlapping answers can be
 * tried. Most of the rules concern text that must not be lost, shown twice or shown to somebody
 * else.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setAccountForAccess } from '#cloud/account/account-access.ts';
import { sessionKey } from '#cloud/account/session.ts';
import { meetAssistant, openStream, said } from '#kit/assistant.ts';
import { AssistantChat, assistantChat } from './assistant-chat.ts';

let service: ReturnType<typeof meetAssistant>;
beforeEach(() => {
  // The exact lists of texts and the call counts below rely on a new mock and an empty
  // conversation for each test.
  service = meetAssistant();
});

const bodies = () => assistantChat.messages.map(({ body }) => body);
const isDown = 'Assistant is not answering right now. Try again in a minute.';
const isOdd = 'Assistant could not read that. Try again.';

test('an answer is shown while it arrives, without its proposals, and is then replaced by the stored conversation', async () => {
  const stream = openStream();
  service.mockResolvedValue(stream.answer);
  const sent = assistantChat.send(' Help me \n');
  // Checked before anything is awaited: the trimmed message is shown at once, not only when the
  // service answers.
  expect([bodies(), assistantChat.state]).toEqual([['Help me'], 'sending']);
  // This is ignored because the first message is still being sent. The single call at the end
  // proves it.
  await assistantChat.send('Once more');
  stream.tell({ t: 'Gla' });
  // A line can arrive in two pieces, and an invalid one is skipped.
  stream.write('{"t":"dly.');
  // The text so far is "Gladly. <<<OR". The beginning of the marker is already held back, so that
  // it doesn't flash up before the rest arrives.
  stream.write(' <<<OR"}\nnonsense\n');
  await vi.waitFor(() => expect(bodies()).toEqual(['Help me', 'Gladly.']));
  stream.tell({ t: 'VANE{"propose":[' });
  // The last line carries the stored conversation, which replaces the streamed text, here
  // "Gladly." by "Gladly, Ann."
  stream.tell({ messages: [said('in', 'Help me'), said('out', 'Gladly, Ann.')], looked: { tasks: 2 } });
  await sent;
  expect(bodies()).toEqual(['Help me', 'Gladly, Ann.']);
  expect(assistantChat).toMatchObject({ state: 'idle', looked: { tasks: 2 }, fresh: undefined });
  expect(service).toHaveBeenCalledOnce();
  const [address, request] = service.mock.lastCall ?? [];
  expect(address).toBe('https://backend.example/functions/v1/assistant-chat');
  expect(JSON.parse(String(request?.body))).toMatchObject({ message: 'Help me', stream: true });
});

// Each answer is made by a function, so that its body is unread when the chat gets it. The number
// of answers is also the number of requests expected: only the 404 leads to a second one.
test.each<[what: string, answers: (() => Response)[], state: string, error: string]>([
  ['the session has expired', [() => new Response('', { status: 401 })], 'signed-out', ''],
  [
    'the limit for today is reached',
    [() => Response.json({ error: 'Tomorrow.' }, { status: 429 })],
    'error',
    'Tomorrow.',
  ],
  ['a limit is reached, without a message', [() => new Response('', { status: 429 })], 'error', isOdd],
  ['the service fails', [() => new Response('', { status: 500 })], 'error', isDown],
  [
    'the service fails under its old name, too',
    [() => new Response('', { status: 404 }), () => new Response('', { status: 503 })],
    'error',
    isDown,
  ],
])('the person is told what went wrong, and their text is kept: %s', async (_what, answers, state, error) => {
  for (const answer of answers) service.mockResolvedValueOnce(answer());
  await assistantChat.send('Hello');
  expect([assistantChat.state, assistantChat.error, bodies()]).toEqual([state, error, ['Hello']]);
  expect(service).toHaveBeenCalledTimes(answers.length);
  // The text is back in the field, and sending it again doesn’t show it twice.
  expect(assistantChat.draft).toBe('Hello');
  service.mockResolvedValue(openStream().answer);
  // This stream stays open, so the call isn't awaited. The failed "Hello" is still in the list,
  // and sending it again reuses it.
  void assistantChat.send('Hello');
  expect([assistantChat.draft, bodies()]).toEqual(['', ['Hello']]);
});

// Text that has arrived survives a broken or unfinished stream, but not an error that the service
// itself reports. A stream that just ends isn't treated as a failure.
test.each<[what: string, end: (stream: ReturnType<typeof openStream>) => void, after: object]>([
  ['is interrupted', ({ breakOff }) => breakOff(), { state: 'error', error: 'The line is dead', kept: true }],
  ['ends without a last line', ({ end }) => end(), { state: 'idle', error: '', kept: true }],
  ['contains an error', ({ tell }) => tell({ error: 'x' }), { state: 'error', error: isDown, kept: false }],
])('what is kept of an answer that %s', async (_what, end, after) => {
  const stream = openStream();
  service.mockResolvedValue(stream.answer);
  const sent = assistantChat.send('Hello');
  stream.tell({ t: 'Well, ' });
  // The piece has to be on show before the stream ends, or the test couldn't tell kept text from
  // text that never arrived.
  await vi.waitFor(() => expect(bodies()).toEqual(['Hello', 'Well,']));
  end(stream);
  await sent;
  const { state, error } = assistantChat;
  expect({ state, error, kept: bodies().includes('Well,') }).toEqual(after);
});

test('text that is typed while a message fails to send is kept together with the message', async () => {
  service.mockRejectedValue(new TypeError('Failed to fetch'));
  const sent = assistantChat.send('Hello');
  // `send` has emptied the field, so this is new text. On failure the message goes back in front
  // of it, on a line of its own.
  assistantChat.draft = 'And one more thing';
  await sent;
  expect(assistantChat.error).toBe('Can’t reach Orvane. Check your connection.');
  expect(assistantChat.draft).toBe('Hello\nAnd one more thing');
});

test('a message that had arrived although its answer was lost isn’t offered again', async () => {
  service.mockResolvedValue(Response.json({ messages: [said('in', 'Yes'), said('out', 'Good.')] }));
  // The chat has to know of the earlier "Yes" before the same word is sent again.
  await assistantChat.refresh();
  const failing = async () => {
    service.mockRejectedValue(new TypeError('Failed to fetch'));
    const sent = assistantChat.send('Yes');
    assistantChat.draft = 'And tomorrow?';
    await sent;
    expect(assistantChat.draft).toBe('Yes\nAnd tomorrow?');
  };
  const answer = (...messages: unknown[]) => service.mockResolvedValue(Response.json({ messages }));
  await failing();
  // The only "Yes" here is the one from before, so it doesn't prove that the new one arrived, and
  // the draft stays.
  answer(said('in', 'Yes'), said('out', 'Good.'));
  await assistantChat.refresh();
  expect(assistantChat.draft).toBe('Yes\nAnd tomorrow?');
  assistantChat.draft = '';
  await failing();
  // Now there are two, one more than before sending, so the message has arrived. Only its line
  // leaves the draft, and "And tomorrow?" stays.
  answer(said('in', 'Yes'), said('out', 'Good.'), said('in', 'Yes'), said('out', 'Fine.'));
  await assistantChat.refresh();
  expect(assistantChat.draft).toBe('And tomorrow?');
});

test('after an hour the token is renewed first, and the person still counts as signed in if that isn’t possible now', async () => {
  const session = { accessToken: 'old', userId: 'ann', expiresAt: 1 };
  // Both sessions belong to the same person; only the token and its end differ. An end of 1 second
  // after 1970 has long passed.
  const keep = (accessToken: string, expiresAt: number) =>
    localStorage.setItem(sessionKey, JSON.stringify({ ...session, accessToken, expiresAt }));
  keep('old', 1);
  service.mockImplementation(async (_address, request) =>
    new Headers(request?.headers).get('authorization') === 'Bearer new'
      ? Response.json({ messages: [said('out', 'Hi')] })
      : new Response('', { status: 401 }),
  );
  let isReachable = false;
  setAccountForAccess({
    email: 'ann@example.com',
    // The renewed token is put in storage and the returned text is empty, so the request can only
    // get "new" by reading the session again.
    accessToken: async () => {
      if (isReachable) keep('new', Date.now());
      return '';
    },
  });
  onTestFinished(() => setAccountForAccess({ email: undefined, accessToken: async () => '' }));
  await assistantChat.refresh();
  // The 401 doesn't lead to "signed-out" here, because the token was known to be old and couldn't
  // be renewed.
  expect([assistantChat.state, assistantChat.error]).toEqual(['error', isDown]);
  isReachable = true;
  await assistantChat.refresh();
  expect([assistantChat.state, bodies()]).toEqual(['idle', ['Hi']]);
});

test('an unanswered question can be sent again after a while, and an answer that is still arriving isn’t interrupted', async () => {
  // Only the timeouts are faked; `Date` goes on with the real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  // Behaves like a `fetch` that never gets an answer: it only ends, by rejecting, when its signal
  // is aborted.
  service.mockImplementation(async (_address, request) => {
    request?.signal?.throwIfAborted();
    await new Promise((_, reject) => request?.signal?.addEventListener('abort', reject));
    return new Response();
  });
  const sent = assistantChat.send('Hello');
  assistantChat.draft = 'And this';
  await vi.advanceTimersByTimeAsync(50_000);
  expect(assistantChat.state).toBe('sending');
  // 70 seconds have passed without an answer. At 50 the chat was still waiting, so it gives up
  // somewhere in between.
  await vi.advanceTimersByTimeAsync(20_000);
  await sent;
  expect([assistantChat.state, assistantChat.error, assistantChat.draft]).toEqual([
    'error',
    isDown,
    'Hello\nAnd this',
  ]);

  const stream = openStream();
  service.mockResolvedValue(stream.answer);
  const again = assistantChat.send('Hello');
  // The pieces take 150 seconds in all, far more than the wait above. As no single pause is longer
  // than 50, the answer isn't cut off.
  for (const piece of ['Well', ', ', 'hi']) {
    await vi.advanceTimersByTimeAsync(50_000);
    stream.tell({ t: piece });
  }
  await vi.advanceTimersByTimeAsync(1_000);
  stream.end();
  await again;
  expect([assistantChat.state, bodies().at(-1)]).toEqual(['idle', 'Well, hi']);
});

test('a conversation that was requested earlier doesn’t replace a newer one', async () => {
  const late = Promise.withResolvers<Response>();
  service.mockReturnValueOnce(late.promise);
  const loading = assistantChat.refresh();
  // The refresh has to take the late answer first. Otherwise `send` would get it.
  await vi.waitFor(() => expect(service).toHaveBeenCalledOnce());
  service.mockResolvedValueOnce(Response.json({ messages: [said('in', 'Hello'), said('out', 'Hi')] }));
  await assistantChat.send('Hello');
  late.resolve(Response.json({ messages: [said('in', 'Yesterday')] }));
  await loading;
  // The older answer came last and was dropped. `fresh` holds the reply that came in one piece,
  // whereas it is undefined after the streamed one in the first test.
  expect([bodies(), assistantChat.fresh]).toEqual([['Hello', 'Hi'], 'Hi']);
});

test('a message is only sent after recent changes of the plan have reached the account', async () => {
  const news = Promise.withResolvers<void>();
  // `send` waits for this promise, so the request can't go out until the test resolves it.
  assistantChat.sendNews = () => news.promise;
  onTestFinished(() => {
    assistantChat.sendNews = undefined;
  });
  const sent = assistantChat.send('What is on today?');
  await Promise.resolve();
  expect(service).not.toHaveBeenCalled();
  news.resolve();
  await sent;
  expect(service).toHaveBeenCalledOnce();

  // It isn't sent if somebody else signs in before.
  const late = assistantChat.send('A secret');
  // `send` is still waiting for `sendNews` here, so it has to notice afterwards that the
  // conversation was forgotten.
  assistantChat.forget();
  await late;
  expect(service).toHaveBeenCalledOnce();
});

test('unfinished text is there on the same person’s next visit, until the Assistant has received it', async () => {
  // A new instance has nothing in memory, so its draft can only come from the device's storage, as
  // after a reload.
  const nextVisit = () => new AssistantChat();
  assistantChat.draft = 'Half a thought';
  expect(nextVisit().draft).toBe('Half a thought');
  const coming = Promise.withResolvers<Response>();
  service.mockReturnValueOnce(coming.promise);
  const sent = assistantChat.send('Half a thought');
  // The field is emptied at once, but the stored copy stays until the message is known to have
  // arrived. Closing the page in between loses nothing.
  expect([assistantChat.draft, nextVisit().draft]).toEqual(['', 'Half a thought']);

  // The message had arrived, although the page was closed before the answer.
  const next = nextVisit();
  service.mockResolvedValue(Response.json({ messages: [said('in', 'Half a thought')] }));
  await next.refresh();
  expect(next.draft).toBe('');

  coming.resolve(Response.json({ messages: [] }));
  await sent;
  assistantChat.draft = 'Another';
  // The draft is still stored, but it was written by another user, so it isn't offered to "ben".
  localStorage.setItem(sessionKey, JSON.stringify({ accessToken: 'other', userId: 'ben' }));
  expect(nextVisit().draft).toBe('');
});

test('an answer that arrives after signing out isn’t shown to the next person', async () => {
  const late = Promise.withResolvers<Response>();
  service.mockReturnValueOnce(late.promise);
  const sent = assistantChat.send('A secret');
  // The request has to be on its way before `forget`, so that it is the answer, not the sending,
  // that is dropped.
  await vi.waitFor(() => expect(service).toHaveBeenCalledOnce());
  assistantChat.forget();
  late.resolve(Response.json({ messages: [said('in', 'A secret')] }));
  await sent;
  expect([bodies(), assistantChat.state, assistantChat.loaded]).toEqual([[], 'idle', false]);
});

test('only valid parts of an answer are used', async () => {
  // Only the last entry has a text as its body. Its number becomes the text "7", and the missing
  // time becomes empty. Of `looked`, "many" is dropped for not being a number, and `html` although
  // it is one.
  const odd = [null, 'x', { body: 3, direction: 'out' }, { id: 7, direction: 'out', body: 'Hi' }];
  service.mockResolvedValue(Response.json({ messages: odd, looked: { tasks: 'many', notes: 1, html: 5 } }));
  await assistantChat.refresh();
  expect(assistantChat.messages).toEqual([{ id: '7', direction: 'out', body: 'Hi', created_at: '' }]);
  expect(assistantChat.looked).toEqual({ notes: 1 });
});
