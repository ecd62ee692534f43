import { renewSession } from '#cloud/account/account-access.ts';
import { isFresh, storedSession } from '#cloud/account/session.ts';
import { type BackendSettings, backendSettings } from '#cloud/backend-settings.ts';
import { outOfReach, wordFailure } from '#cloud/failure-words.ts';
import { isDemoHost } from '#foundation/build-settings.ts';
import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { reactive, Trigger } from '#foundation/signals.ts';
import { visibleStreamText } from '#plan/assistant/proposal-block.ts';
import {
  type AssistantMessage,
  type Conversation,
  type LookedAt,
  readConversation,
  readStreamRecord,
} from './chat-answers.ts';

/** The state of the conversation. */
export type ChatState = 'idle' | 'loading' | 'sending' | 'error' | 'signed-out';

const notAnswering = 'Assistant is not answering right now. Try again in a minute.';
/**
 * When a page is closed, its requests fail shortly before. After this time, in milliseconds, the page is still open, so
 * the request has really failed.
 */
const leavingMs = 250;
/** For how long pieces of an answer are collected before they are shown, in milliseconds. */
const piecesMs = 60;
/** The longest time to wait for recent changes of the plan to be synced, and for a new token, in milliseconds. */
const newsMs = 3_000;
/** If nothing arrives for this long, the request is cancelled. */
const silenceMs = 60_000;

const draftKey = 'orvane.assistant.draft';

/** The user whose unfinished text is stored. Undefined in the demo, which stores nothing. */
function writer(): string | undefined {
  return isDemoHost() ? undefined : storedSession()?.userId;
}

/** The text that the person had started when the page was closed. */
function keptDraft(): string {
  const userId = writer();
  const kept = userId ? readStoredJson<{ userId?: unknown; text?: unknown }>(draftKey) : undefined;
  return typeof kept?.text === 'string' && kept.userId === userId ? kept.text : '';
}

const after = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms));

/** The time zone of the device, regardless of that of the plan. Empty if it is unknown. */
function deviceZone(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().timeZone ?? '';
  } catch {
    return '';
  }
}

/** Cancels a request if nothing has arrived for a while. */
class Patience {
  readonly #request = new AbortController();
  #timer: ReturnType<typeof setTimeout> | undefined;

  get signal(): AbortSignal {
    return this.#request.signal;
  }

  /** Restarts the waiting time. */
  renew(): void {
    this.end();
    this.#timer = setTimeout(() => this.#request.abort(), silenceMs);
  }

  end(): void {
    clearTimeout(this.#timer);
  }
}

/** Sends a request to the Assistant's service. Some deployments have it under its old name. */
async function ask(
  { url, anonKey }: BackendSettings,
  token: string,
  message: string,
  signal: AbortSignal,
): Promise<Response> {
  const request = {
    signal,
    method: 'POST',
    headers: { 'Content-Type': 'application/json', apikey: anonKey, Authorization: `Bearer ${token}` },
    body: JSON.stringify({ message, tz: deviceZone(), ...(message && { stream: true }) }),
  };
  // If the request failed because the page is being closed, it must not be sent a second time.
  const answer = await fetch(`${url}/functions/v1/assistant-chat`, request).catch(() => after(leavingMs));
  return answer && answer.status !== 404 ? answer : fetch(`${url}/functions/v1/coach-chat`, request);
}

/** The message for the person if the service refuses a request. */
async function refusalText(answer: Response): Promise<string> {
  if (answer.status === 429) {
    const { error } = Object(await answer.json().catch(() => undefined)) as { error?: unknown };
    if (typeof error === 'string' && error) return error;
  }
  return answer.status >= 500 ? notAnswering : 'Assistant could not read that. Try again.';
}

async function* linesOf(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let unfinished = '';
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return;
      const lines = (unfinished + decoder.decode(value, { stream: true })).split('\n');
      unfinished = lines.pop() ?? '';
      yield* lines;
    }
  } finally {
    // Cancels the rest of the answer if the caller has stopped early.
    reader.cancel().catch(() => {});
  }
}

/** The conversation as far as it is known here. */
interface Known {
  messages: readonly AssistantMessage[];
  state: ChatState;
  error: string;
  loaded: boolean;
  looked: LookedAt;
  fresh: string | undefined;
}

const nothing: Omit<Known, 'state'> = {
  messages: [],
  error: '',
  loaded: false,
  looked: {},
  fresh: undefined,
};

/** How often the person has said something, not counting messages that haven't arrived. */
const timesSaid = (messages: readonly AssistantMessage[], text: string): number =>
  messages.filter(
    ({ id, direction, body }) => direction === 'in' && body === text && !id.startsWith('pending-'),
  ).length;

/**
 * The conversation with the Assistant. It is only kept in memory and loaded again on every start. Screens that show it
 * follow its changes.
 */
export class AssistantChat {
  readonly #known = reactive<Known>({ ...nothing, state: 'idle' });
  /** Syncs recent changes of the plan to the account, where the Assistant reads it. */
  sendNews: (() => Promise<unknown>) | undefined;

  #draft = keptDraft();
  /** Signals changes of the draft that don't come from typing in its field. */
  readonly #draftChanges = new Trigger();
  #inFlight: Promise<void> | undefined;
  /** The message that has failed last, and how often the same had been said before. It may have arrived anyway. */
  #failed: { body: string; timesBefore: number } | undefined;
  /** Increased whenever an answer that is still being loaded would be outdated. */
  #turn = 0;

  /** The messages, oldest first. Those that are still being sent or received are at the end and have temporary ids. */
  get messages(): readonly AssistantMessage[] {
    return this.#known.messages;
  }

  get state(): ChatState {
    return this.#known.state;
  }

  /** The error message in the state "error". */
  get error(): string {
    return this.#known.error;
  }

  /** Whether the conversation has been loaded at least once. */
  get loaded(): boolean {
    return this.#known.loaded;
  }

  /** How many records the Assistant has looked at for its last answer. */
  get looked(): LookedAt {
    return this.#known.looked;
  }

  /** The text of an answer that arrived all at once, and is still to be shown letter by letter. */
  get fresh(): string | undefined {
    return this.#known.fresh;
  }

  /** To be called when the new answer has been shown completely. */
  endTypingOut(): void {
    this.#known.fresh = undefined;
  }

  /**
   * The text that the person has typed but not sent. It is shared by all places with a chat field, and stored on the
   * device.
   */
  get draft(): string {
    return this.#draft;
  }

  set draft(text: string) {
    this.#draft = text;
    const userId = writer();
    if (userId && text) writeStoredJson(draftKey, { userId, text });
    else if (userId) removeStoredKey(draftKey);
  }

  /** Whether this build has a backend. */
  get available(): boolean {
    return backendSettings() !== undefined;
  }

  get signedIn(): boolean {
    return this.#token !== undefined;
  }

  // Read from the stored session, because another part of the application renews the token. In the demo, nobody is
  // signed in.
  get #token(): string | undefined {
    if (isDemoHost()) return undefined;
    const token = storedSession()?.accessToken;
    return typeof token === 'string' && token ? token : undefined;
  }

  #set(state: ChatState, error = ''): void {
    Object.assign(this.#known, { state, error });
  }

  /** Forgets the conversation, because another person may use this device next. */
  forget(): void {
    this.#turn += 1;
    this.#inFlight = undefined;
    this.#draft = keptDraft();
    this.#draftChanges.note();
    Object.assign(this.#known, nothing, { state: 'idle' });
  }

  /** Loads the conversation. */
  refresh(): Promise<void> {
    if (this.#inFlight) return this.#inFlight;
    if (!this.signedIn) {
      this.#set('signed-out');
      return Promise.resolve();
    }
    this.#set('loading');
    return this.#run('');
  }

  /** Sends a message. Does nothing if it is empty, or if another one is being answered. */
  send(text: string): Promise<void> {
    const body = text.trim();
    if (!body || this.state === 'sending') return Promise.resolve();
    const now = new Date();
    const timesBefore = timesSaid(this.messages, body);
    this.#failed = undefined;
    this.#known.messages = [
      // If the same message is sent again, it replaces the failed one.
      ...this.messages.filter((message) => message.body !== body || !message.id.startsWith('pending-')),
      { id: `pending-${now.getTime()}`, direction: 'in', body, created_at: now.toISOString() },
    ];
    // The text remains stored on the device until the service has received it, because the page may be closed before.
    if (this.#draft.trim() === body) this.#draft = '';
    this.#known.looked = {};
    this.#turn += 1;
    this.#set('sending');
    const turn = this.#turn;
    return this.#run(body).finally(() => {
      const isUnanswered = this.state === 'signed-out' || this.state === 'error';
      if (!isUnanswered || turn !== this.#turn || this.messages.at(-1)?.direction !== 'in') return;
      // The text returns to the field, together with anything typed since, so that the person can send it again.
      this.draft = [body, this.draft.trim()].filter(Boolean).join('\n');
      this.#failed = { body, timesBefore };
      this.#draftChanges.note();
    });
  }

  #run(message: string): Promise<void> {
    const turn = this.#turn;
    const patience = new Patience();
    const running = this.#call(message, turn, patience)
      .catch((failure) => {
        const isSilent = patience.signal.aborted;
        this.#end(turn, 'error', isSilent ? notAnswering : wordFailure(failure, [outOfReach]));
      })
      .finally(() => {
        patience.end();
        if (this.#inFlight === running) this.#inFlight = undefined;
      });
    this.#inFlight = running;
    return running;
  }

  /** Sets the state after a request, unless the conversation has changed in the meantime. */
  #end(turn: number, state: ChatState, error?: string): void {
    if (turn === this.#turn) this.#set(state, error);
  }

  async #call(message: string, turn: number, patience: Patience): Promise<void> {
    const settings = backendSettings();
    if (!settings) return this.#end(turn, 'error', 'Sync is not switched on in this build.');
    const news = message && this.sendNews?.();
    await Promise.race([Promise.all([news, renewSession()]), after(newsMs)]);
    // Another person may have signed in by now.
    if (turn !== this.#turn) return;
    const token = this.#token;
    if (!token) return this.#end(turn, 'signed-out');
    patience.renew();
    const answer = await ask(settings, token, message, patience.signal);
    if (answer.status === 401) return this.#endRefused(turn);
    if (!answer.ok) return this.#end(turn, 'error', await refusalText(answer));
    if (message && turn === this.#turn) this.draft = this.#draft;
    const isStreamed = answer.headers.get('content-type')?.includes('ndjson');
    if (message && answer.body && isStreamed) return this.#readStream(answer.body, turn, patience);
    const conversation = readConversation(await answer.json());
    if (turn === this.#turn) {
      this.#take(conversation);
      const last = this.messages.at(-1);
      if (message && last?.direction === 'out') this.#known.fresh = last.id;
      this.#set('idle');
    } else if (this.state === 'sending') this.#known.loaded = true;
  }

  /** If the token couldn't be renewed for now, the person still counts as signed in. */
  #endRefused(turn: number): void {
    const session = storedSession();
    if (session && !isFresh(session)) this.#end(turn, 'error', notAnswering);
    else this.#end(turn, 'signed-out');
  }

  #take({ messages, looked }: Conversation): void {
    const lastSaid = messages.findLast(({ direction }) => direction === 'in')?.body;
    // The draft had already been received when the page was closed.
    if (!this.loaded && lastSaid === this.#draft.trim()) this.draft = '';
    this.#dropArrived(messages);
    Object.assign(this.#known, { messages, looked: looked ?? this.looked, loaded: true });
  }

  /** Removes a message from the draft that had arrived, although there was no answer. */
  #dropArrived(messages: readonly AssistantMessage[]): void {
    if (!this.#failed) return;
    const { body, timesBefore } = this.#failed;
    const draft = this.#draft.trim();
    if (`${draft}\n`.startsWith(`${body}\n`) && timesSaid(messages, body) > timesBefore) {
      this.draft = draft.slice(body.length).trim();
      this.#draftChanges.note();
    }
    this.#failed = undefined;
  }

  async #readStream(body: ReadableStream<Uint8Array>, turn: number, patience: Patience): Promise<void> {
    const id = `stream-${Date.now()}`;
    let text = '';
    let isDue = false;
    const withoutIt = () => this.messages.filter((message) => message.id !== id);
    const repaint = () => {
      const shown = visibleStreamText(text);
      isDue = false;
      if (!shown || turn !== this.#turn) return;
      const created_at = new Date().toISOString();
      this.#known.messages = [...withoutIt(), { id, direction: 'out', body: shown, created_at }];
    };
    // The pieces arrive faster than anybody can read, so they are shown in groups.
    const repaintSoon = () => {
      if (isDue) return;
      isDue = true;
      setTimeout(() => isDue && repaint(), piecesMs);
    };
    try {
      for await (const line of linesOf(body)) {
        if (turn !== this.#turn) return;
        patience.renew();
        const record = readStreamRecord(line);
        if (record?.kind === 'text') {
          text += record.text;
          repaintSoon();
        } else if (record) {
          isDue = false;
          if (record.kind === 'error') {
            this.#known.messages = withoutIt();
            return this.#end(turn, 'error', notAnswering);
          }
          this.#take(record.conversation);
          this.#known.fresh = undefined;
          return this.#end(turn, 'idle');
        }
      }
    } finally {
      // If the connection breaks, the text that has arrived is kept.
      if (isDue) repaint();
    }
    if (!text) return this.#end(turn, 'error', notAnswering);
    this.#known.loaded = true;
    this.#end(turn, 'idle');
  }
}

/** The only instance, shared by all places that show the conversation. */
export const assistantChat: AssistantChat = new AssistantChat();
