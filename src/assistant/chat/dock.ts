import './dock.css';
import './whose-chat.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { Remembered } from '#foundation/reads.ts';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import { giveFocusBack, noteOpener } from '#foundation/ui/focus.ts';
import { drawNow } from '#foundation/ui/following.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { assistantName, assistantOffered } from '#shell/assistant-offered.ts';
import { registerLayer } from '#shell/layers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderComposer } from './composer.ts';
import { markDockUnread } from './dock-unread.ts';
import { beginAtEnd, keepThread } from './thread.ts';
import { typeOnIn } from './type-on.ts';

const stateKey = 'orvane.coach.dock';
/** The panel has come in by then. */
const focusAfterMs = 120;
/** What was sent just before midnight belongs to the answer. */
const beforeTodayMs = 60_000;

/** A small panel in the corner of wide screens, with today's part of the conversation. */
interface Dock {
  readonly element: HTMLElement;
  readonly thread: HTMLElement;
  readonly name: HTMLElement;
  /** The last message that was on the screen. */
  seen: string | undefined;
  opener: ReturnType<typeof noteOpener>;
}

let dock: Dock | undefined;
const isOpen = new Remembered(false);
/** The page itself shows the conversation, or the person has none. */
const isHidden = new Remembered(false);
let goTo = (_page: string): void => {};

function startOfToday(): Date {
  return new Date(new Date().setHours(0, 0, 0, 0) - beforeTodayMs);
}

function showWholeConversation(): void {
  openDock(false);
  goTo('chat');
}

/** Tells the frame around the page when an answer has come that nobody sees, and when it was seen. */
function noteUnread(current: Dock): void {
  const last = assistantChat.messages.at(-1);
  if (isOpen.value || isHidden.value) current.seen = last?.id;
  markDockUnread(last?.direction === 'out' && last.id !== current.seen);
}

function show({ element, thread }: Dock, open: boolean): void {
  isOpen.value = open;
  element.dataset.open = String(open);
  writeStoredText(stateKey, open ? 'open' : 'shut');
  if (!open) return;
  beginAtEnd(thread);
  // The Assistant may have said something by itself.
  void assistantChat.refresh();
}

/** Whether the panel lies over the page. */
export function isDockOpen(): boolean {
  return isOpen.value && !isHidden.value;
}

/** Opens the panel of the conversation, ready to type, or closes it. */
export function openDock(open: boolean): void {
  if (!dock) return;
  const { element, opener } = dock;
  const hadFocus = element.contains(document.activeElement);
  if (open && !hadFocus) dock.opener = noteOpener();
  show(dock, open);
  if (open) setTimeout(() => element.querySelector<HTMLElement>('.coach-input')?.focus(), focusAfterMs);
  else if (hadFocus) {
    // What is only hidden keeps the focus for a while.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    giveFocusBack(opener);
  }
}

/** Brings the conversation before the eyes of the person; a phone has a page for it. */
export function showConversation(): void {
  // What is pressed first may be what has brought this code, and the panel with it.
  drawNow();
  if (isPhoneWidth()) goTo('chat');
  else openDock(true);
}

function headButton(label: string, icon: IconName, press: () => void): HTMLButtonElement {
  const button = makeButton('icon-btn', press, buildIcon(iconPaths[icon], 16));
  button.title = label;
  button.ariaLabel = label;
  return button;
}

/** How much of a control has to stand out from under the panel to be seen there, in pixels. */
const leastSeen = 4;

/** Has the panel fade away while the keys have led to something that lies under it. */
function fadeOverFocus(element: HTMLElement): void {
  document.addEventListener('focusout', () => element.classList.remove('is-faded'));
  document.addEventListener('focusin', ({ target }) => {
    if (!isDockOpen() || !(target instanceof Element)) return;
    const panel = element.getBoundingClientRect();
    const { left, right, top, bottom } = target.getBoundingClientRect();
    const out = Math.max(panel.left - left, right - panel.right, panel.top - top, bottom - panel.bottom);
    element.classList.toggle('is-faded', out < leastSeen && !element.contains(target));
  });
}

/** Puts the panel on the page, closed unless the person has left it open. */
export function mountDock(store: PlanStore, go: (page: string) => void): void {
  goTo = go;
  if (dock || !assistantChat.available) return;
  const name = buildElement('h2', null, assistantName(store.data));
  const thread = buildElement('div', { class: 'coach-thread', role: 'log', tabIndex: 0 });
  thread.ariaLabel = 'Conversation with Assistant';
  const element = buildElement(
    'section',
    { class: 'coach-dock', 'aria-label': 'Assistant', dataset: { open: 'false' } },
    buildElement(
      'header',
      { class: 'coach-dock-head' },
      buildIcon(iconPaths.assistant, 16),
      name,
      headButton('Full screen', 'expand', showWholeConversation),
      headButton('Minimize', 'shrink', () => openDock(false)),
    ),
    thread,
    renderComposer(),
  );
  typeOnIn(element);
  fadeOverFocus(element);
  element.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.isComposing) return;
    event.stopPropagation();
    openDock(false);
  });
  document.body.append(element);
  keepThread(thread, store, {
    isShown: isDockOpen,
    since: startOfToday,
    earlier: showWholeConversation,
  });
  dock = { element, thread, name, seen: undefined, opener: undefined };
  // The person may be in the middle of something else: they keep the focus there.
  if (readStoredText(stateKey) === 'open' && !isPhoneWidth()) show(dock, true);
}

/** Hides the panel, open or not, where the conversation has no place or is shown already. */
export function setDockHidden(hidden: boolean): void {
  isHidden.value = hidden;
  dock?.element.classList.toggle('coach-hidden', hidden);
}

registerLayer(({ store, current, go }) => {
  const isOffered = assistantOffered(store.data);
  if (isOffered) mountDock(store, go);
  if (!dock) return;
  setDockHidden(current === 'chat' || !isOffered);
  dock.name.textContent = assistantName(store.data);
  noteUnread(dock);
});
