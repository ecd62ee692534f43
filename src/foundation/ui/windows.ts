import './windows.css';
import { giveFocusBack, holdTab, leaveField, leaveFieldFor, noteOpener } from './focus.ts';
import { type ControlIdentity, standInFor } from './focus-after-redraw.ts';
import { pushOverlayHistory } from './overlay-history.ts';
import { endPressHere, onPressBeside } from './pointer-press.ts';

/*
 * Everything that lies over the page is opened here: windows, sheets, menus and pickers. These rules hold for all:
 *
 * - What was opened last is in front. Only toasts and reminders are above it.
 * - Escape belongs to the focused control, if it has a use for it, and then to the front window. On a page without one,
 *   it leaves a text field, so that the next letters are shortcuts again.
 * - Back leaves the front window.
 * - A window with a backdrop covers the page: the focus can't go behind it, and a press beside it leaves it. Without a
 *   backdrop, a window floats beside a control. It closes when the person presses elsewhere, when another one opens
 *   that isn't opened from within it, and with the window that it was opened from.
 * - A closed window returns the focus to the text that the person was writing, or else to the control that opened it.
 * - What lies over a page closes when the page is left.
 */

/** How the person leaves a window without pressing a button in it. */
export type WayOut = 'escape' | 'back' | 'beside';

/** What is opened, and how it differs from other windows. */
export interface WindowOptions {
  /** The window itself. It holds the focus. */
  box: HTMLElement;
  /** The element around the window that covers the page. It is the window itself if that has no margin. */
  backdrop?: HTMLElement | undefined;
  /** The control that the window is opened from. By default, this is the focused one. */
  anchor?: HTMLElement | undefined;
  /** What gets the focus at first. By default, this is the window. With `null`, the focus stays where it is. */
  focus?: HTMLElement | null | undefined;
  /** Only one window of a kind can be open. A new one replaces the old one, which is then removed without `onClose`. */
  kind?: string | undefined;
  /** Whether a press beside a window with a backdrop leaves it open. */
  staysOpen?: boolean | undefined;
  /** Whether Escape only leaves a text field at first. */
  staysOnEscapeInField?: boolean | undefined;
  /** Called instead of closing when the person leaves the window. It may keep the window open. */
  onLeave?: ((way: WayOut) => void) | undefined;
  /** Called just before the window closes. Text in its fields can still be saved. */
  onClosing?: (() => void) | undefined;
  /** Called when a press elsewhere closes a window without a backdrop. */
  onPressElsewhere?: ((press: Event) => void) | undefined;
  /** Returns the focus, instead of giving it to the control that the window was opened from. */
  returnFocus?: ((opener: ControlIdentity | undefined) => void) | undefined;
  /** Called after the window has closed. */
  onClose?: (() => void) | undefined;
}

/** An open window. */
export interface OpenWindow {
  readonly isOpen: boolean;
  readonly isInFront: boolean;
  /** The anchor, or the control that has replaced it in a redraw. */
  readonly anchorNow: HTMLElement | undefined;
  readonly close: () => void;
}

interface Entry extends OpenWindow {
  readonly options: WindowOptions;
  /** What was added to the page: the backdrop, or the window itself. */
  readonly layer: HTMLElement;
  opener: ControlIdentity | undefined;
  /** The control in the window that had the focus last. */
  focused: HTMLElement | undefined;
  releaseBack: () => void;
  remove(isReplaced: boolean): void;
}

/** The open windows. The front one is last. */
const open: Entry[] = [];

/** The fields in which people write or choose. */
const writtenIn =
  'textarea, select, [contenteditable="true"], input:not([type="checkbox"], [type="radio"], [type="button"], [type="submit"], [type="range"])';

/** What covers the page, also when it wasn't opened here. */
const overlaySelectors = [
  '[aria-modal="true"]',
  '.overlay',
  '.key-sheet-back',
  '.newitem-back',
  '.tw-scrim',
  '.sw-scrim',
  '.panel-scrim',
  '.share-scrim',
  '.pbar-scrim',
  '.play-pop-scrim',
  '.note-backdrop',
  '.qa-back',
  '.pv-back',
  '.glyph-pop',
].join();

/** Whether anything is open over the page. Keys then belong to it. */
export function overlayOpen(): boolean {
  return open.length > 0 || document.querySelector(overlaySelectors) !== null;
}

const isCovering = ({ options }: Entry) => options.backdrop !== undefined;

/** The front one of the windows that cover the page. */
export function coveringWindow(): WindowOptions | undefined {
  return open.findLast(isCovering)?.options;
}

/** Whether an element is behind a window that covers the page. */
export function isBehindWindow(element: Element): boolean {
  const cover = open.findLastIndex(isCovering);
  if (cover < 0 || element.closest('[data-above-windows]')) return false;
  return !open.slice(cover).some(({ layer }) => layer.contains(element));
}

/** Whether something is open in front of an element, be it only a menu that covers a part of the page. */
export function isUnderWindow(element: Element): boolean {
  const front = open.at(-1);
  return front !== undefined && !front.layer.contains(element);
}

/** Closes the front window, and the next ones until one isn't to be closed. */
function closeFront(isToClose: (front: Entry) => boolean): void {
  for (let front = open.at(-1); front && isToClose(front); front = open.at(-1)) front.close();
}

/** Closes some of the windows, the front one first. */
export function closeWindows(isToClose: (options: WindowOptions) => boolean = () => true): void {
  for (const entry of open.filter(({ options }) => isToClose(options)).reverse()) entry.close();
}

/** Closes everything because the page is left. The focus then belongs to the next page. */
export function closeWithPage(): void {
  loading = undefined;
  for (const entry of [...open].reverse()) {
    entry.opener = undefined;
    entry.close();
  }
}

/** Removes some of the windows, as if others had replaced them: without `onClose`, and without returning the focus. */
export function removeWindows(isToGo: (options: WindowOptions) => boolean = () => true): void {
  for (const entry of open.filter(({ options }) => isToGo(options)).reverse()) entry.remove(true);
}

function leave(entry: Entry, way: WayOut): void {
  if (!entry.isOpen) return;
  if (entry.options.onLeave) entry.options.onLeave(way);
  else entry.close();
  // A press beside it has taken the focus away.
  if (entry.isOpen && document.activeElement === document.body) focusAgain(entry);
}

function leaveByPress(entry: Entry): void {
  const { activeElement } = document;
  // Blurring a field saves it.
  if (activeElement instanceof HTMLElement && entry.layer.contains(activeElement)) activeElement.blur();
  leave(entry, 'beside');
}

function focusAgain({ focused, options }: Entry): void {
  (focused?.isConnected ? focused : options.box).focus({ preventScroll: true });
}

/** Adds an entry to the browser's history. Whichever window has added it, Back leaves the front one. */
function holdBack(entry: Entry): void {
  const release = pushOverlayHistory(() => {
    const front = open.at(-1);
    const owner = open.find(({ releaseBack }) => releaseBack === release);
    if (!front || !owner) return;
    owner.releaseBack = front.releaseBack;
    front.releaseBack = () => {};
    leave(front, 'back');
    // It may have stayed open, for example to ask a question.
    if (front.isOpen) holdBack(front);
  });
  entry.releaseBack = release;
}

/** What the person has asked for last, if its code isn't there yet. */
let loading: Promise<() => void> | undefined;

/** Opens a window as soon as it is loaded, unless another one was opened or asked for since, or its page was left. */
export function openWhenLoaded(load: Promise<() => void>): void {
  loading = load;
  void load.then((open) => loading === load && open());
}

/** Opens a window in front of everything that is open. */
export function openWindow(options: WindowOptions): OpenWindow {
  loading = undefined;
  const { box, backdrop, anchor, focus = box, kind, onClosing, returnFocus, onClose } = options;
  const layer = backdrop ?? box;
  const replaced = kind === undefined ? undefined : open.find((other) => other.options.kind === kind);
  const opener = replaced?.opener ?? noteOpener(anchor);
  // Some buttons leave the focus in the text that the person is writing. They go on there after the window has closed.
  const written = !replaced && document.activeElement?.matches(writtenIn) ? noteOpener() : undefined;
  if (replaced) removeWindows((other) => other.kind === kind);
  if (!backdrop) {
    closeFront(({ options: { backdrop, box } }) => !backdrop && !(anchor && box.contains(anchor)));
  }

  const remove = (isReplaced: boolean) => {
    const at = open.indexOf(entry);
    if (at < 0) return;
    // What floats beside a control in this window closes with it.
    const next = open.findIndex((other, index) => index > at && other.options.backdrop);
    for (const inner of open.slice(at + 1, next < 0 ? undefined : next).reverse()) inner.close();
    open.splice(at, 1);
    entry.releaseBack();
    const { activeElement, body } = document;
    const hadFocus = layer.contains(activeElement) || (backdrop && activeElement === body);
    onClosing?.();
    // Leaving a field saves it, but only Chromium says that a removed one is left.
    if (activeElement instanceof HTMLElement && layer.contains(activeElement)) activeElement.blur();
    layer.remove();
    if (isReplaced) return;
    if (hadFocus) (returnFocus ?? giveFocusBack)(entry.opener && (written ?? entry.opener));
    onClose?.();
  };
  const entry: Entry = {
    options,
    layer,
    opener,
    focused: undefined,
    releaseBack: () => {},
    get isOpen() {
      return open.includes(entry);
    },
    get isInFront() {
      return open.at(-1) === entry;
    },
    get anchorNow() {
      return (entry.opener && standInFor(entry.opener)) ?? anchor;
    },
    close: () => remove(false),
    remove,
  };

  open.push(entry);
  // The page has drawn some windows itself, in their place.
  if (!layer.isConnected) {
    layer.classList.add('over-page');
    document.body.append(layer);
  }
  holdBack(entry);
  if (backdrop && !options.staysOpen) onPressBeside(backdrop, () => leaveByPress(entry));
  // A window that is taller than the page starts at its top.
  if (focus && !box.contains(document.activeElement)) focus.focus({ preventScroll: focus === box });
  return entry;
}

const escapeUses = new WeakMap<EventTarget, () => boolean>();

/**
 * Lets a control handle the Escape key before something around it closes. The handler returns whether it did something.
 */
export function takeEscape(element: HTMLElement, handler: () => boolean): void {
  escapeUses.set(element, handler);
}

function leaveByKey(front: Entry, event: KeyboardEvent): void {
  // Otherwise the same key would also clear a selection or end a mode behind the window.
  event.preventDefault();
  event.stopImmediatePropagation();
  const { box, staysOnEscapeInField } = front.options;
  const { activeElement } = document;
  if (staysOnEscapeInField && box.contains(activeElement) && activeElement?.matches(writtenIn)) {
    leaveFieldFor(box);
  } else leave(front, 'escape');
}

const isEscape = ({ key, isComposing }: KeyboardEvent) => key === 'Escape' && !isComposing;

/** Before any control gets the key. */
function onKeyFirst(event: KeyboardEvent): void {
  if (!isEscape(event)) return;
  const front = open.at(-1);
  if (event.composedPath().some((target) => escapeUses.get(target)?.())) {
    event.preventDefault();
    event.stopImmediatePropagation();
  } else if (front && !event.composedPath().includes(front.layer)) leaveByKey(front, event);
}

/** After the controls in the window have had the key. */
function onKey(event: KeyboardEvent): void {
  const front = open.at(-1);
  const leaves = !event.defaultPrevented && isEscape(event);
  if (!front) {
    if (leaves && document.activeElement?.matches(writtenIn)) leaveField();
    return;
  }
  if (leaves) leaveByKey(front, event);
  holdTab(front.options.box, event);
}

/** Closes the windows without a backdrop that a press is outside of, starting with the front one. */
function onPress(event: Event): void {
  const path = event.composedPath();
  closeFront(({ options, anchorNow }) => {
    const { box, backdrop, onPressElsewhere } = options;
    if (backdrop || path.includes(box) || (anchorNow && path.includes(anchorNow))) return false;
    endPressHere(event);
    onPressElsewhere?.(event);
    return true;
  });
}

let isSendingBack = false;

/**
 * Keeps the focus out of what is behind a window, whoever has moved it there. Neither side notices, because a field
 * that is left might end its edit.
 */
function onFocusMove(event: FocusEvent): void {
  const { type, target, relatedTarget } = event;
  const isLeaving = type === 'blur' || type === 'focusout';
  const next = isLeaving ? relatedTarget : target;
  if (isSendingBack) event.stopImmediatePropagation();
  if (isSendingBack || !(next instanceof HTMLElement)) return;
  if (!isBehindWindow(next)) {
    const around = isLeaving ? undefined : open.findLast(({ layer }) => layer.contains(next));
    if (around) around.focused = next;
    return;
  }
  event.stopImmediatePropagation();
  const cover = type === 'focusin' && open.findLast(isCovering);
  if (!cover) return;
  isSendingBack = true;
  if (relatedTarget instanceof HTMLElement && !isBehindWindow(relatedTarget)) relatedTarget.focus();
  else focusAgain(cover);
  isSendingBack = false;
}

if (typeof document !== 'undefined') {
  window.addEventListener('keydown', onKeyFirst, true);
  document.addEventListener('keydown', onKey);
  document.addEventListener('pointerdown', onPress, true);
  for (const type of ['blur', 'focusout', 'focus', 'focusin'] as const) {
    window.addEventListener(type, onFocusMove, true);
  }
}
