import { renewSession } from '#cloud/account-access.ts';
import { type BackendSettings, backendSettings } from '#cloud/backend-settings.ts';
import { outOfReach, wordFailure } from '#cloud/failure-words.ts';
import { isFresh, storedSession } from '#cloud/session.ts';
import { isDemoHost } from '#foundation/build-settings.ts';
import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { ChangeSignal, remembered } from '#foundation/reads.ts';
import { visibleStreamText } from '#plan/assistant/proposal-block.ts';
import {
  type AssistantMessage,
  type Conversation,
  type LookedAt,
  readConversation,
  readStreamRecord,
} from './chat-answers.ts';

/** How the conversation stands. */
export type ChatState = 'idle' | 'loading' | 'sending' | 'error' | 'signed-out';

const notAnswering = 'Assistant is not answering right now. Try again in a minute.';
/** A page that is left has its requests cut off, and lasts no longer than that. */
const leavingMs = 250;
/** How long the pieces of an answer are gathered before they are shown. */
const piecesMs = 60;
/** How long the Assistant is kept waiting for what has just changed in the plan, and for a new token. */
const newsMs = 3_000;
/** Whoever says nothing for so long will not answer any more. */
const silenceMs = 60_000;

const draftKey = 'orvane.assistant.draft';

/** Whose words are kept; nothing is in the demo. */
function writer(): string | undefined {
  return isDemoHost() ? undefined : storedSession()?.userId;
}

/** What the person had begun to write when the page was closed. */
function keptDraft(): string {
  const userId = writer();
  const kept = userId ? readStoredJson<{ userId?: unknown; text?: unknown }>(draftKey) : undefined;
  return typeof kept?.text === 'string' && kept.userId === userId ? kept.text : '';
}

const after = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms));

/** The zone of the device, whatever zone the plan goes by; empty when it can't tell. */
function deviceZone(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().timeZone ?? '';
  } catch {
    return '';
  }
}

/** Breaks a request off when nothing of its answer has come for a while. */
class Patience {
  readonly #request = new AbortController();
  #timer: ReturnType<typeof setTimeout> | undefined;

  get signal(): AbortSignal {
    return this.#request.signal;
  }

  /** Begins to wait anew. */
  renew(): void {
    this.end();
    this.#timer = setTimeout(() => this.#request.abort(), silenceMs);
  }

  end(): void {
    clearTimeout(this.#timer);
  }
}

/** Asks the Assistant's service, which a deployment may have under an older name. */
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
  // Whoever leaves the page in the middle of it has not asked twice.
  const answer = await fetch(`${url}/functions/v1/assistant-chat`, request).catch(() => after(leavingMs));
  return answer && answer.status !== 404 ? answer : fetch(`${url}/functions/v1/coach-chat`, request);
}

/** What a refusal says to the person. */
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
    // Whoever stops early wants no more of it.
    reader.cancel().catch(() => {});
  }
}

/** What is known of a conversation. */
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

/**
 * The conversation with the Assistant, as far as it is known here. It is kept in memory alone, and each run loads it
 * anew. Whatever shows it follows its changes.
 */
export class AssistantChat {
  readonly #known = remembered<Known>({ ...nothing, state: 'idle' });
  /** Brings what has changed in the plan to the account, where the Assistant reads it. */
  sendNews: (() => Promise<unknown>) | undefined;

  #draft = keptDraft();
  /** The draft was changed by something else than the field that it is typed in. */
  readonly #draftChanges = new ChangeSignal();
  #inFlight: Promise<void> | undefined;
  /** Counts what makes a conversation out of date that is still on its way. */
  #turn = 0;

  /** The oldest first. What is on its way, there and back, stands at the end with an id of its own. */
  get messages(): readonly AssistantMessage[] {
    return this.#known.messages;
  }

  get state(): ChatState {
    return this.#known.state;
  }

  /** What went wrong, in the state "error". */
  get error(): string {
    return this.#known.error;
  }

  /** Whether the conversation has ever come. */
  get loaded(): boolean {
    return this.#known.loaded;
  }

  /** What the Assistant has looked at for its last answer. */
  get looked(): LookedAt {
    return this.#known.looked;
  }

  /** The answer that came whole and is still to be typed out. */
  get fresh(): string | undefined {
    return this.#known.fresh;
  }

  /** Notes that the fresh answer was typed out. */
  endTypingOut(): void {
    this.#known.fresh = undefined;
  }

  /** What the person has typed and not yet sent, wherever that was. It outlasts the page. */
  get draft(): string {
    return this.#draft;
  }

  set draft(text: string) {
    this.#draft = text;
    const userId = writer();
    if (userId && text) writeStoredJson(draftKey, { userId, text });
    else if (userId) removeStoredKey(draftKey);
  }

  /** Whether there is a backend to talk to. */
  get available(): boolean {
    return backendSettings() !== undefined;
  }

  get signedIn(): boolean {
    return this.#token !== undefined;
  }

  // Whoever keeps the session renews the token, and others only read it. The plan of the demo is nobody's.
  get #token(): string | undefined {
    if (isDemoHost()) return undefined;
    const token = storedSession()?.accessToken;
    return typeof token === 'string' && token ? token : undefined;
  }

  #set(state: ChatState, error = ''): void {
    Object.assign(this.#known, { state, error });
  }

  /** Leaves nothing of the conversation behind: somebody else may sit here now. */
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

  /** Sends a message; nothing comes of an empty one, nor of one more while another is being answered. */
  send(text: string): Promise<void> {
    const body = text.trim();
    if (!body || this.state === 'sending') return Promise.resolve();
    const now = new Date();
    this.#known.messages = [
      // What is sent once more does not stand here twice.
      ...this.messages.filter((message) => message.body !== body || !message.id.startsWith('pending-')),
      { id: `pending-${now.getTime()}`, direction: 'in', body, created_at: now.toISOString() },
    ];
    // The device keeps it until the service has it: the page may be closed before.
    if (this.#draft.trim() === body) this.#draft = '';
    this.#known.looked = {};
    this.#turn += 1;
    this.#set('sending');
    const turn = this.#turn;
    return this.#run(body).finally(() => {
      const isUnanswered = this.state === 'signed-out' || this.state === 'error';
      if (!isUnanswered || turn !== this.#turn || this.messages.at(-1)?.direction !== 'in') return;
      // The person can send it again, with what they have written since.
      this.draft = [body, this.draft.trim()].filter(Boolean).join('\n');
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

  /** Says how a request has ended, unless the conversation has gone on without it. */
  #end(turn: number, state: ChatState, error?: string): void {
    if (turn === this.#turn) this.#set(state, error);
  }

  async #call(message: string, turn: number, patience: Patience): Promise<void> {
    const settings = backendSettings();
    if (!settings) return this.#end(turn, 'error', 'Sync is not switched on in this build.');
    const news = message && this.sendNews?.();
    await Promise.race([Promise.all([news, renewSession()]), after(newsMs)]);
    // Somebody else may sit here by now.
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

  /** Whoever could not get a new token for now is signed in all the same. */
  #endRefused(turn: number): void {
    const session = storedSession();
    if (session && !isFresh(session)) this.#end(turn, 'error', notAnswering);
    else this.#end(turn, 'signed-out');
  }

  #take({ messages, looked }: Conversation): void {
    const lastSaid = messages.findLast(({ direction }) => direction === 'in')?.body;
    // It had come through when the page was closed.
    if (!this.loaded && lastSaid === this.#draft.trim()) this.draft = '';
    Object.assign(this.#known, { messages, looked: looked ?? this.looked, loaded: true });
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
    // Pieces come faster than anybody reads them.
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
      // What has arrived stays, however the rest was lost.
      if (isDue) repaint();
    }
    if (!text) return this.#end(turn, 'error', notAnswering);
    this.#known.loaded = true;
    this.#end(turn, 'idle');
  }
}

/** The one conversation with the Assistant, wherever it is shown. */
export const assistantChat: AssistantChat = new AssistantChat();
