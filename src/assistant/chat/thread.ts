import './thread.css';
import { renderOfferCards } from '#assistant/proposals/offer-cards.ts';
import { readProposals } from '#assistant/proposals/read-proposals.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { type AssistantMessage, lookedKinds } from '#cloud/assistant/chat-answers.ts';
import { todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeGroup, makeSpan } from '#foundation/ui/element.ts';
import { effect, memo, placeChildren } from '#foundation/ui/parts.ts';
import { type SplitAnswer, splitProposals } from '#plan/assistant/proposal-block.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { keepingSelection } from './kept-selection.ts';
import { isBeingTyped, typeOut } from './typing-out.ts';

/** If the reader is this close to the end of the conversation, new messages scroll into view. */
const nearEndPx = 60;
/** How many frames to wait until a new thread is on the page and can be scrolled. */
const framesToWait = 4;

export interface ThreadOptions {
  /** Whether the thread is visible. A hidden one isn't updated. */
  isShown?: () => boolean;
  /** Older messages are left out. */
  since?: () => Date;
  /** Opens the messages that are left out. */
  earlier?: () => void;
}

const isArriving = (id: string): boolean => id.startsWith('stream-');

// Cached, because the whole conversation is redrawn for each part of an answer that arrives.
const known = new WeakMap<AssistantMessage, SplitAnswer>();

/** The text of a message, separate from the proposals that an answer may contain. */
function partsOf(message: AssistantMessage): SplitAnswer {
  const { direction, body } = message;
  const parts = known.get(message) ?? (direction === 'out' ? splitProposals(body) : { text: body, raw: [] });
  known.set(message, parts);
  return parts;
}

const renderBubble = memo(
  ({ id }: AssistantMessage, _isWriting: boolean) => id,
  (message: AssistantMessage, isWriting: boolean) => {
    const { text } = partsOf(message);
    if (!text.trim()) return undefined;
    const isMine = message.direction === 'in';
    const bubble = makeGroup(
      `coach-msg ${isMine ? 'coach-me' : 'coach-them'}`,
      isMine ? 'You' : 'Assistant',
      text,
    );
    // Only answers are announced by screen readers, not the person's own messages.
    if (isMine) bubble.ariaLive = 'off';
    bubble.classList.toggle('coach-pending', message.id.startsWith('pending-'));
    bubble.classList.toggle('coach-writing', isWriting);
    return bubble;
  },
);

// The proposals depend on the plan and on the current day.
const renderOffers = memo(
  (_store: PlanStore, { id }: AssistantMessage, _today: string) => id,
  (store: PlanStore, message: AssistantMessage, _today: string) => {
    return renderOfferCards(store, readProposals(store, partsOf(message).raw), message);
  },
);

function renderMessage(store: PlanStore, message: AssistantMessage): (HTMLElement | undefined)[] {
  const { text, raw } = partsOf(message);
  if (message.direction === 'out' && isBeingTyped(message.id, text)) {
    const bubble = makeGroup('coach-msg coach-them', 'Assistant');
    typeOut(bubble, message.id, text);
    return [bubble];
  }
  // An answer that was interrupted stays incomplete.
  const isWriting = isArriving(message.id) && assistantChat.state === 'sending';
  return [
    renderBubble(message, isWriting),
    raw.length > 0 ? renderOffers(store, message, todayKey()) : undefined,
  ];
}

function lookedLine(): HTMLElement | undefined {
  const counts = lookedKinds.flatMap((kind) => {
    const count = assistantChat.looked[kind];
    return count ? plural(count, kind.slice(0, -1)) : [];
  });
  return counts.length > 0 ? makeDiv('coach-looked', `Looked at: ${counts.join(', ')}`) : undefined;
}

function typingSign(): HTMLElement {
  const dots = makeSpan('coach-dots', makeSpan(''), makeSpan(''), makeSpan(''));
  dots.ariaHidden = 'true';
  return buildElement('div', { class: 'coach-typing', role: 'status' }, dots, 'Assistant is typing');
}

/** The text for an empty conversation. */
function emptyNote(hasEarlier: boolean): HTMLElement {
  const isNew = !hasEarlier && assistantChat.state !== 'loading';
  const text =
    assistantChat.state === 'loading'
      ? 'Opening the conversation…'
      : hasEarlier
        ? 'Ask Assistant anything.'
        : 'Nothing here yet.';
  return makeDiv(
    'coach-note',
    buildElement('b', null, text),
    isNew && makeDiv('', 'Say something and Assistant will answer.'),
  );
}

function renderParts(store: PlanStore, { since, earlier }: ThreadOptions): HTMLElement[] {
  const { state, error, messages } = assistantChat;
  if (state === 'signed-out') return [makeDiv('coach-note', 'Sign in to talk to Assistant.')];
  const first = since?.().getTime() ?? Number.NEGATIVE_INFINITY;
  const shown = messages.filter(({ created_at }) => !(Date.parse(created_at) < first));
  const hasEarlier = shown.length < messages.length;
  const last = shown.at(-1);
  const isAnswered = last?.direction === 'out' && !isArriving(last.id) && state !== 'sending';
  const isThinking = state === 'sending' && !isArriving(messages.at(-1)?.id ?? '');
  const parts = [
    hasEarlier && earlier && makeButton('text-btn coach-earlier', earlier, 'Earlier conversations ›'),
    ...(last ? shown.flatMap((message) => renderMessage(store, message)) : [emptyNote(hasEarlier)]),
    isAnswered && lookedLine(),
    isThinking && typingSign(),
    state === 'error' && error && buildElement('div', { class: 'coach-error', role: 'alert' }, error),
  ];
  return parts.filter((part) => part instanceof HTMLElement);
}

/** Threads that have already been scrolled to their end. From then on, the scroll position is up to the reader. */
const settled = new WeakSet<HTMLElement>();

function scrollToEnd(thread: HTMLElement, framesLeft = framesToWait): void {
  if (thread.isConnected && thread.clientHeight > 0) {
    thread.scrollTop = thread.scrollHeight;
    if (thread.querySelector('.coach-msg')) settled.add(thread);
  } else if (framesLeft > 0) requestAnimationFrame(() => scrollToEnd(thread, framesLeft - 1));
}

const isNearEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement): boolean =>
  scrollHeight - scrollTop - clientHeight < nearEndPx;

/** Makes a thread scroll to its end when it is drawn next. */
export function beginAtEnd(thread: HTMLElement): void {
  settled.delete(thread);
}

/** Draws the conversation in an element, and keeps it up to date while the element is on the page. */
export function keepThread(thread: HTMLElement, store: PlanStore, options: ThreadOptions = {}): void {
  const { isShown = () => true } = options;
  effect(thread, () => {
    if (!isShown()) return;
    const wasNearEnd = isNearEnd(thread);
    keepingSelection(thread, () => placeChildren(thread, renderParts(store, options)));
    // Screen readers announce an answer only once it is complete.
    thread.ariaBusy = String(thread.querySelector('.coach-writing') !== null);
    const { state, messages, loaded } = assistantChat;
    const hasJustSent = state === 'sending' && messages.at(-1)?.id.startsWith('pending-');
    if (!settled.has(thread) || wasNearEnd || hasJustSent) scrollToEnd(thread);
    // Another person may have signed in.
    if (!loaded && state === 'idle') queueMicrotask(() => void assistantChat.refresh());
  });
}
