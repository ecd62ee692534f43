import './item-window.css';
import { buildElement, type Child, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { storeAsWritten } from '#foundation/ui/fields.ts';
import { giveFocusBack } from '#foundation/ui/focus.ts';
import { beforePageEnds } from '#foundation/ui/page-end.ts';
import { effect } from '#foundation/ui/parts.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { openWindow } from '#foundation/ui/windows.ts';
import { isRemoval, missingFrom } from '#plan/changes/trash.ts';
import { mergePlainTexts } from '#plan/sync/merge-texts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { showOthersWords } from '#tasks/shared-words.ts';

/** The content of a window for an item, and what happens when it is closed. */
export interface ItemWindowOptions {
  /** The accessible name of the window. */
  label: () => string;
  /** Draws the item in its current state. Returns nothing if the item was deleted. */
  draw: () => Child;
  /** Saves text that is still being typed in the window, without a redraw. */
  flush: (window: HTMLElement) => void;
  /** Called when the person leaves by Back, Escape or a press outside. It may decide to keep the window open. */
  cancel: () => void;
  /** If given, Back and a press outside call this instead of `cancel`. */
  leave?: () => void;
  /** Called after the window has closed for any reason, such as that the item was deleted. */
  onClose: () => void;
  /** Selects the item on the page, which gets the focus if the window was not opened from a control there. */
  home?: string;
  /** An additional CSS class, for a layout other than a main part with a side. */
  className?: string | undefined;
}

/** An open window for an item. */
export interface ItemWindow {
  element: HTMLElement;
  close: () => void;
}

// The parts of the window that scroll.
const columnSelector = '.tw-main-in, .tw-side-in > .tw-fields, .tw-side-in > .th-body';

/** Focuses an item on the page. If it is shown in several places, one that is in sight is preferred. */
function focusItem(selector: string): void {
  const places = [...document.querySelectorAll<HTMLElement>(selector)].filter((each) =>
    each.checkVisibility(),
  );
  const isInSight = (place: HTMLElement) => {
    const { top, bottom } = place.getBoundingClientRect();
    return top >= 0 && bottom <= window.innerHeight;
  };
  const place = places.find(isInSight) ?? places[0];
  place?.focus();
}

/** Opens a window over the page that shows an item with all its settings. */
export function openItemWindow(options: ItemWindowOptions): ItemWindow {
  const { label, draw, flush, cancel, leave = cancel, onClose, home, className } = options;
  const dialog = buildElement('div', {
    class: className ? `tw ${className}` : 'tw',
    role: 'dialog',
    'aria-modal': 'true',
    tabIndex: -1,
  });
  const scrim = makeDiv('tw-scrim', dialog);
  const stopWatching = new AbortController();
  const opened = openWindow({
    box: dialog,
    backdrop: scrim,
    staysOnEscapeInField: true,
    onLeave: (way) => (way === 'escape' ? cancel() : leave()),
    onClosing: () => {
      flush(dialog);
      stopWatching.abort();
    },
    // After the page has been redrawn.
    returnFocus: (opener) =>
      queueMicrotask(() => {
        if (document.activeElement !== document.body) return;
        if (!opener && home) focusItem(home);
        giveFocusBack(opener);
      }),
    onClose: () => {
      document.body.classList.toggle('tw-open', document.querySelector('.tw-scrim') !== null);
      onClose();
    },
  });
  const { close } = opened;
  const fill = () => {
    if (!opened.isOpen) return;
    const content = draw();
    if (!content) {
      close();
      return;
    }
    dialog.ariaLabel = label();
    const places = [...dialog.querySelectorAll(columnSelector)].map((column) => column.scrollTop);
    setChildren(dialog, content);
    // A new column already starts at the top. Setting the position anyway would force a layout.
    dialog.querySelectorAll(columnSelector).forEach((column, index) => {
      if (places[index]) column.scrollTop = places[index];
    });
  };

  // Hiding the page doesn't blur a field.
  beforePageEnds(() => flush(dialog), stopWatching.signal);

  document.body.classList.add('tw-open');
  effect(dialog, fill);
  requestAnimationFrame(() => scrim.classList.add('in'));
  return { element: dialog, close };
}

/** Whether something was typed in a field since `typedSince` was called. Fields turn all line breaks into `\n`. */
const isEdited = ({ value, defaultValue }: HTMLInputElement | HTMLTextAreaElement) =>
  value !== defaultValue.replace(/\r\n?/g, '\n');

/** The text that was typed in a field since the last call. Undefined if the text is unchanged. */
export function typedSince(field: HTMLInputElement | HTMLTextAreaElement): string | undefined {
  if (!isEdited(field)) return undefined;
  field.defaultValue = field.value;
  return field.value;
}

/**
 * Merges the typed text of a field into the stored text, so that changes from other devices are kept. Undefined if
 * nothing was typed.
 */
export function withTyped(stored: string | undefined, field: HTMLTextAreaElement): string | undefined {
  const before = field.defaultValue;
  const typed = typedSince(field);
  return typed === undefined ? undefined : mergePlainTexts(before, typed, stored ?? '');
}

/** Saves a name that is still being typed in a window. */
export function flushName(root: ParentNode, rename: (typed: string) => void): void {
  const field = root.querySelector<HTMLInputElement>('input.tw-title');
  const typed = field && typedSince(field)?.trim();
  if (typed) rename(typed);
}

/**
 * Restores an item that was deleted elsewhere while the person was still writing its description, because this text
 * would be lost otherwise.
 */
export function restoreForText(store: PlanStore, id: string, field: HTMLTextAreaElement): void {
  if (field.value.trim() === '' || !isEdited(field)) return;
  const isGone = missingFrom(store.data);
  const entry = store.trash.find(({ changes }) =>
    changes.some((change) => isRemoval(change) && change.id === id && isGone(change)),
  );
  if (!entry) return;
  // Of several things that were deleted together, only this one is needed. A list comes back with its tasks.
  const isOne = entry.count === 1;
  store.restoreFromTrash(entry.id, isOne ? undefined : id);
  const what = isOne ? `“${entry.title}”` : 'This';
  undoToast(store, `${what} was deleted elsewhere. It is back, with what you wrote`);
}

/** The field for the description of an item. `latest` returns the stored text, or undefined if the item is gone. */
export function descriptionField(latest: () => string | undefined, store: () => void): HTMLTextAreaElement {
  const field = buildElement('textarea', {
    class: 'cmp-input tw-note',
    placeholder: 'Description…',
    spellcheck: true,
    'aria-label': 'Description',
    defaultValue: latest() ?? '',
  });
  storeAsWritten(field, store);
  showOthersWords(field, latest);
  return field;
}

/** A row with the name of a field and its control. */
export function windowRow(name: string, control: Child, isWide = false): HTMLDivElement {
  const row = makeDiv(
    isWide ? 'tw-row is-wide' : 'tw-row',
    makeSpan('tw-name', name),
    makeDiv('tw-value', control),
  );
  // A choice can add or remove rows, and the focus must stay in this one.
  row.dataset.record = `field:${name}`;
  return row;
}
