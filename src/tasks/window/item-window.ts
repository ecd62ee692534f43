import './item-window.css';
import { buildElement, type Child, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { closeFloating } from '#foundation/ui/floating.ts';
import { giveFocusBack, holdTab, keepFocus, leaveFieldFor, noteOpener } from '#foundation/ui/focus.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';
import { afterPointerUp, onPressBeside } from '#foundation/ui/pointer-press.ts';
import { registerLayer } from '#shell/layers.ts';
import { isField } from '#shell/typing.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a window over one item of the plan shows, and how it ends. */
export interface ItemWindowOptions {
  store: Pick<PlanStore, 'revision'>;
  /** What the window is called for those who cannot see it. */
  label: () => string;
  /** Draws the item as it is now; nothing when it is gone. */
  draw: () => Child;
  /** Stores what is typed and not saved yet, without drawing anything. */
  flush: () => void;
  /** The person leaves by Back, Escape or a press beside the window; it may stay open all the same. */
  cancel: () => void;
  /** What a press beside the window and Back do instead, where leaving is not to cancel. */
  leave?: () => void;
  /** The item was gone when the window was to be drawn; the window has closed. */
  onGone: () => void;
  /** What stands for the item in the page, for the focus to go back to. */
  home?: () => HTMLElement | null;
  /** A class of its own, for another layout than main part and side. */
  className?: string | undefined;
}

/** An open window over one item. */
export interface ItemWindow {
  element: HTMLElement;
  /** Draws the item anew once the press that is going on has ended; what is being typed stays. */
  redraw: () => void;
  close: () => void;
}

// What scrolls by itself.
const columnSelector = '.tw-main-in, .tw-side-in > .tw-fields, .tw-side-in > .th-body';

/** A title that is pressed to be changed, and the field that it then is. */
const titleSelector = '.tw-title';

function isTextField(element: Element | null): element is HTMLInputElement | HTMLTextAreaElement {
  return (
    element instanceof HTMLTextAreaElement || (element instanceof HTMLInputElement && element.type === 'text')
  );
}

/** Puts the caret back to where it was before a drawing. */
function keepCaret(dialog: HTMLElement, replace: () => void): void {
  const field = document.activeElement;
  const isTyping = isTextField(field) && dialog.contains(field);
  const range = isTyping && ([field.selectionStart ?? 0, field.selectionEnd ?? 0] as const);
  const isTitle = isTyping && field.matches(titleSelector);
  keepFocus(dialog, replace);
  if (!range) return;
  queueMicrotask(() => {
    if (isTitle) dialog.querySelector<HTMLElement>(titleSelector)?.click();
    const next = document.activeElement;
    if (isTextField(next) && dialog.contains(next)) next.setSelectionRange(...range);
  });
}

// What keeps each open window up to date.
const followers = new Set<() => void>();

// The page is drawn anew also for what happened behind the window: a step taken back, a change from elsewhere.
registerLayer(() => {
  for (const follow of followers) follow();
});

/** Whether something was opened from the window and stands before it. */
function isCovered(): boolean {
  return document.querySelector('.floating, .key-sheet-back') !== null;
}

/** Opens a window over the page that shows one item with everything in it that can be changed. */
export function openItemWindow(options: ItemWindowOptions): ItemWindow {
  const { store, label, draw, flush, cancel, leave = cancel, onGone, home, className } = options;
  const dialog = buildElement('div', {
    class: className ? `tw ${className}` : 'tw',
    role: 'dialog',
    'aria-modal': 'true',
    tabIndex: -1,
  });
  const scrim = makeDiv('tw-scrim', dialog);
  const opener = noteOpener();
  let isOpen = true;
  let isDrawing = false;
  let shownRevision = store.revision;

  /** Another window may have been opened from this one, and lies over it. */
  const isInFront = () => [...document.querySelectorAll('.tw-scrim')].at(-1) === scrim;
  const onKey = (event: KeyboardEvent) => {
    // Questions and pickers over the window have taken their keys by now.
    if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented || !isInFront()) return;
    event.preventDefault();
    if (isField(event.target) && dialog.contains(event.target)) leaveFieldFor(dialog);
    else cancel();
  };
  const close = () => {
    if (!isOpen) return;
    isOpen = false;
    releaseBack();
    flush();
    stopWatching.abort();
    followers.delete(follow);
    scrim.remove();
    closeFloating();
    document.body.classList.toggle('tw-open', document.querySelector('.tw-scrim') !== null);
    // After the page was drawn anew.
    queueMicrotask(() => {
      if (document.activeElement !== document.body) return;
      if (!opener) home?.()?.focus({ preventScroll: true });
      giveFocusBack(opener);
    });
  };
  const drawNow = () => {
    // A field that is left because of the drawing saves, and would ask for another one.
    if (!isOpen || isDrawing) return;
    isDrawing = true;
    flush();
    shownRevision = store.revision;
    const content = draw();
    if (content) {
      dialog.ariaLabel = label();
      keepCaret(dialog, () => {
        const places = [...dialog.querySelectorAll(columnSelector)].map((column) => column.scrollTop);
        setChildren(dialog, content);
        // A new column begins at its top; told so, the browser would have to lay it out first.
        dialog.querySelectorAll(columnSelector).forEach((column, index) => {
          if (places[index]) column.scrollTop = places[index];
        });
      });
    }
    isDrawing = false;
    if (content) return;
    close();
    onGone();
  };

  // After the focus has moved on from the field whose leaving changed the plan.
  const follow = () =>
    setTimeout(() =>
      afterPointerUp(() => {
        if (store.revision !== shownRevision && !isCovered()) drawNow();
      }),
    );
  followers.add(follow);

  onPressBeside(scrim, leave);
  dialog.addEventListener('keydown', (event) => holdTab(dialog, event));
  const stopWatching = new AbortController();
  document.addEventListener('keydown', onKey, { signal: stopWatching.signal });
  // Leaving the page blurs no field. In front of the shell, which saves the plan then.
  const early = { signal: stopWatching.signal, capture: true };
  window.addEventListener('pagehide', flush, early);
  const onHide = () => {
    if (!document.hidden) return;
    flush();
    follow();
  };
  window.addEventListener('visibilitychange', onHide, early);

  document.body.classList.add('tw-open');
  document.body.append(scrim);
  const goBack = () => {
    leave();
    // It may stay for a question: then Back closes it the next time.
    if (isOpen) releaseBack = pushOverlayHistory(goBack);
  };
  let releaseBack = pushOverlayHistory(goBack);
  drawNow();
  requestAnimationFrame(() => scrim.classList.add('in'));
  if (isOpen && !dialog.contains(document.activeElement)) dialog.focus({ preventScroll: true });
  return { element: dialog, redraw: () => afterPointerUp(drawNow), close };
}

/** What was typed in a field since it was last asked; nothing when its text is still what it was. */
export function typedSince(field: HTMLInputElement | HTMLTextAreaElement): string | undefined {
  const { value } = field;
  if (value === field.defaultValue.replace(/\r\n?/g, '\n')) return undefined;
  field.defaultValue = value;
  return value;
}

/** The field for what an item is about. */
export function descriptionField(
  text: string | undefined,
  rows: number,
  onLeave: () => void,
): HTMLTextAreaElement {
  return buildElement('textarea', {
    class: 'cmp-input tw-note',
    rows,
    placeholder: 'Description…',
    spellcheck: true,
    'aria-label': 'Description',
    defaultValue: text ?? '',
    onBlur: onLeave,
  });
}

/** One field of an item: its name, and what changes it. */
export function windowRow(name: string, control: Child, isWide = false): HTMLDivElement {
  const row = makeDiv(
    isWide ? 'tw-row is-wide' : 'tw-row',
    makeSpan('tw-name', name),
    makeDiv('tw-value', control),
  );
  // What was chosen may bring rows or take them away; the focus stays in this one.
  row.dataset.record = `field:${name}`;
  return row;
}
