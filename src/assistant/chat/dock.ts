import './dock.css';
import './forget-on-sign-in.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import { giveFocusBack, noteOpener } from '#foundation/ui/focus.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { assistantName, assistantOffered } from '#shell/assistant-offered.ts';
import { registerLayer } from '#shell/layers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderComposer } from './composer.ts';
import { markDockUnread } from './dock-unread.ts';
import { beginAtEnd, keepThread } from './thread.ts';

const stateKey = 'orvane.coach.dock';
/** A question from just before midnight is shown together with its answer. */
const beforeTodayMs = 60_000;

/** The small panel in the corner of wide screens. It shows today's part of the conversation. */
interface Dock {
  readonly element: HTMLElement;
  readonly thread: HTMLElement;
  readonly name: HTMLElement;
  /** The id of the last message that was visible. */
  seen: string | undefined;
  opener: ReturnType<typeof noteOpener>;
}

let dock: Dock | undefined;
const isOpen = new Signal(false);
/** Whether the panel is hidden, because the current page shows the conversation or the Assistant is turned off. */
const isHidden = new Signal(false);
let goTo = (_page: string): void => {};

function startOfToday(): Date {
  return new Date(new Date().setHours(0, 0, 0, 0) - beforeTodayMs);
}

function showWholeConversation(): void {
  openDock(false);
  goTo('chat');
}

/** Updates the mark for unread answers. */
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
  // The Assistant may have sent a message by itself.
  void assistantChat.refresh();
}

/** Whether the panel is visible. */
export function isDockOpen(): boolean {
  return isOpen.value && !isHidden.value;
}

/** Opens the panel and focuses its text field, or closes the panel. */
export function openDock(open: boolean): void {
  if (!dock) return;
  const { element, opener } = dock;
  const hadFocus = element.contains(document.activeElement);
  if (open && !hadFocus) dock.opener = noteOpener();
  show(dock, open);
  if (open) element.querySelector<HTMLElement>('.coach-input')?.focus();
  else if (hadFocus) {
    // A hidden element can keep the focus for a moment, so the focus is removed explicitly.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    giveFocusBack(opener);
  }
}

/** Shows the conversation: in the panel, or on its own page on a phone. */
export function showConversation(): void {
  // This code may have just been loaded by the press that calls it. The redraw adds the panel to the page.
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

/** How far a control has to extend beyond the panel to count as visible, in pixels. */
const leastSeen = 4;

/** Fades the panel while the keyboard focus is on a control behind it. */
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

/** Adds the panel to the page. It is closed, unless the person has left it open last time. */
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
  // The panel doesn't take the focus here, because the person may be doing something else.
  if (readStoredText(stateKey) === 'open' && !isPhoneWidth()) show(dock, true);
}

// The conversation may have gone on elsewhere, for example in another tab.
document.addEventListener('visibilitychange', () => {
  if (document.visibilityState === 'visible' && isDockOpen()) void assistantChat.refresh();
});

/** Hides the panel where it isn't needed, whether it is open or not. */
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
