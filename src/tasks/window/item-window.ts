import './item-window.css';
import { buildElement, type Child, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { storeAsWritten } from '#foundation/ui/fields.ts';
import { closeFloating } from '#foundation/ui/floating.ts';
import { giveFocusBack, holdTab, leaveFieldFor, noteOpener } from '#foundation/ui/focus.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';
import { keepFilled } from '#foundation/ui/parts.ts';
import { onPressBeside } from '#foundation/ui/pointer-press.ts';
import { mergePlainTexts } from '#plan/sync/merge-texts.ts';
import { isField } from '#shell/typing.ts';

/** What a window over one item of the plan shows, and how it ends. */
export interface ItemWindowOptions {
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
  close: () => void;
}

// What scrolls by itself.
const columnSelector = '.tw-main-in, .tw-side-in > .tw-fields, .tw-side-in > .th-body';

/** Opens a window over the page that shows one item with everything in it that can be changed. */
export function openItemWindow(options: ItemWindowOptions): ItemWindow {
  const { label, draw, flush, cancel, leave = cancel, onGone, home, className } = options;
  const dialog = buildElement('div', {
    class: className ? `tw ${className}` : 'tw',
    role: 'dialog',
    'aria-modal': 'true',
    tabIndex: -1,
  });
  const scrim = makeDiv('tw-scrim', dialog);
  const opener = noteOpener();
  let isOpen = true;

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
  const fill = () => {
    if (!isOpen) return;
    const content = draw();
    if (!content) {
      close();
      onGone();
      return;
    }
    dialog.ariaLabel = label();
    const places = [...dialog.querySelectorAll(columnSelector)].map((column) => column.scrollTop);
    setChildren(dialog, content);
    // A new column begins at its top; told so, the browser would have to lay it out first.
    dialog.querySelectorAll(columnSelector).forEach((column, index) => {
      if (places[index]) column.scrollTop = places[index];
    });
  };

  onPressBeside(scrim, leave);
  dialog.addEventListener('keydown', (event) => holdTab(dialog, event));
  const stopWatching = new AbortController();
  document.addEventListener('keydown', onKey, { signal: stopWatching.signal });
  // Leaving the page blurs no field. In front of the shell, which saves the plan then.
  const early = { signal: stopWatching.signal, capture: true };
  window.addEventListener('pagehide', flush, early);
  const onHide = () => {
    if (document.hidden) flush();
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
  keepFilled(dialog, fill);
  requestAnimationFrame(() => scrim.classList.add('in'));
  if (isOpen && !dialog.contains(document.activeElement)) dialog.focus({ preventScroll: true });
  return { element: dialog, close };
}

/** What was typed in a field since it was last asked; nothing when its text is still what it was. */
export function typedSince(field: HTMLInputElement | HTMLTextAreaElement): string | undefined {
  const { value } = field;
  if (value === field.defaultValue.replace(/\r\n?/g, '\n')) return undefined;
  field.defaultValue = value;
  return value;
}

/** What becomes of a stored text by what was typed in its field: what came in from elsewhere meanwhile stays. */
export function withTyped(stored: string | undefined, field: HTMLTextAreaElement): string | undefined {
  const before = field.defaultValue;
  const typed = typedSince(field);
  return typed === undefined ? undefined : mergePlainTexts(before, typed, stored ?? '');
}

/** The field for what an item is about. */
export function descriptionField(
  text: string | undefined,
  rows: number,
  store: () => void,
): HTMLTextAreaElement {
  const field = buildElement('textarea', {
    class: 'cmp-input tw-note',
    rows,
    placeholder: 'Description…',
    spellcheck: true,
    'aria-label': 'Description',
    defaultValue: text ?? '',
  });
  storeAsWritten(field, store);
  return field;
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
