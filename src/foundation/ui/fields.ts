import './controls.css';
import { changesSoFar } from '#foundation/signals.ts';
import { buildElement, makeDiv, makeSpan } from './element.ts';
import { beforePageEnds } from './page-end.ts';
import { afterPointerUp } from './pointer-press.ts';
import { isPhoneWidth } from './screen-mode.ts';
import { takeEscape } from './windows.ts';

/** A single-line text field. */
export function textInput(placeholder: string, value = ''): HTMLInputElement {
  return buildElement('input', {
    class: 'cmp-input',
    type: 'text',
    placeholder,
    value,
    autocomplete: 'off',
    // As a text, because `buildElement` skips `false`.
    spellcheck: 'false',
  });
}

/**
 * Whether something was pressed with a finger or a pen. Whoever has a mouse or comes by keyboard types into a time
 * field, and an open picker would take the keys.
 */
export function isTouched(press: MouseEvent): boolean {
  return press instanceof PointerEvent && /^(touch|pen)$/.test(press.pointerType);
}

/** Opens the browser's own picker for a field or menu, if possible. The field can be used without it. */
export function openPicker(field: HTMLInputElement | HTMLSelectElement): void {
  // Safari opens none for a field that has just come to the page, until it has a size.
  field.getBoundingClientRect();
  try {
    field.showPicker();
  } catch {
    // Not every browser supports this, and none allows it without a press.
  }
}

/** A small checkbox. */
export function smallCheckbox(on: boolean, label: string): HTMLInputElement {
  return buildElement('input', { class: 'check-small', type: 'checkbox', checked: on, 'aria-label': label });
}

/** Whether a key is the shortcut for undo. */
export function isUndoKey({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  return (metaKey || ctrlKey) && !shiftKey && key.toLowerCase() === 'z';
}

/** Whether a key is a shortcut for redoing what was undone. */
export function isRedoKey({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  return (metaKey || ctrlKey) && key.toLowerCase() === (shiftKey ? 'z' : 'y');
}

/** Lets Ctrl+Z restore text that was cleared from a field, until something else is typed there. */
export function offerWordsBack(field: HTMLElement, bringBack: () => void): void {
  const over = new AbortController();
  const onKey = (event: KeyboardEvent) => {
    if (!isUndoKey(event)) return;
    event.preventDefault();
    event.stopPropagation();
    over.abort();
    bringBack();
  };
  field.addEventListener('keydown', onKey, over);
  field.addEventListener('input', () => over.abort(), over);
}

const pauseMs = 600;
/** How long somebody who doesn't pause can type before it is saved. Others may be reading along. */
const longestMs = 3_000;

/** Time for the last letter to appear, because saving a long text takes a moment. */
const drawnMs = 25;

/** In how many milliseconds a text has to be saved that has unsaved changes since a certain time. */
export const untilSave = (since: number): number =>
  Math.max(drawnMs, Math.min(pauseMs, since + longestMs - Date.now()));

/**
 * Saves the text of a field while it is being typed: whenever the person pauses, every few seconds if they don't, and
 * as soon as they leave the field or the page. `store` may also be called if nothing has changed.
 */
export function storeAsWritten(field: HTMLElement, store: () => void): void {
  let pause: ReturnType<typeof setTimeout> | undefined;
  let since: number | undefined;
  let writing: AbortController | undefined;
  const storeNow = () => {
    clearTimeout(pause);
    since = undefined;
    store();
  };
  field.addEventListener('input', () => {
    clearTimeout(pause);
    since ??= Date.now();
    pause = setTimeout(storeNow, untilSave(since));
    if (writing) return;
    writing = new AbortController();
    beforePageEnds(storeNow, writing.signal);
  });
  field.addEventListener('blur', () => {
    writing?.abort();
    writing = undefined;
    storeNow();
  });
}

// Ends the editing of a field that has lost the focus only because the person has switched to another window.
let endEditing: (() => void) | undefined;

/**
 * Calls `leave` when the person leaves a field. Switching to another window doesn't count, because they go on writing
 * when they return. If the page is hidden or closed in the meantime, `endLeftEditing` calls it.
 */
export function onFieldLeft(field: HTMLElement, leave: () => void): void {
  field.addEventListener('focus', () => {
    endEditing = undefined;
  });
  field.addEventListener('blur', () => {
    // Within the page, the field keeps the focus if it is the window that has lost it.
    endEditing = document.activeElement === field ? leave : undefined;
    if (!endEditing) leave();
  });
}

/** Ends the editing of a field that was left together with the window. */
export function endLeftEditing(): void {
  const end = endEditing;
  endEditing = undefined;
  end?.();
}

/** Shows an error below a field until the person types there again. */
export function showFieldError(input: HTMLInputElement, message: string): void {
  const next = input.nextElementSibling;
  const shown = next?.classList.contains('name-error') ? next : undefined;
  const block = shown ?? makeDiv('name-error');
  if (!shown) {
    block.setAttribute('role', 'alert');
    input.after(block);
    input.addEventListener(
      'input',
      () => {
        input.removeAttribute('aria-invalid');
        block.remove();
      },
      { once: true },
    );
  }
  block.textContent = message;
  input.setAttribute('aria-invalid', 'true');
  input.focus();
  input.select();
}

/** Lets the person go on with a name. A redraw may have replaced the label since. */
function renameAgain(label: HTMLElement, className: string, name: string): void {
  const labels = [...document.querySelectorAll<HTMLElement>('span[role="button"]')];
  const isSame = (each: HTMLElement) => each.className === className && each.textContent === name;
  (label.isConnected ? label : labels.find(isSame))?.click();
  const field = document.activeElement;
  if (field instanceof HTMLTextAreaElement) field.setSelectionRange(name.length, name.length);
}

/**
 * Lets the person go on with a name when the page becomes visible again. Otherwise the next letters would be shortcuts.
 */
function renameOnReturn(label: HTMLElement, className: string, name: string): void {
  const back = new AbortController();
  const goOn = () => {
    if (document.hidden) return;
    back.abort();
    if (document.activeElement === document.body) renameAgain(label, className, name);
  };
  document.addEventListener('visibilitychange', goOn, back);
}

/**
 * A name that turns into a field when it is pressed. If there is a placeholder, the name may be left empty and then
 * shows the placeholder. Enter returns the focus to the name.
 */
export function renameableLabel(
  name: string,
  className: string,
  onSave: (name: string) => void,
  placeholder?: string,
): HTMLSpanElement {
  const label = makeSpan(className);
  let text = name;
  const show = () => {
    const isBlank = text.trim() === '' && placeholder !== undefined;
    label.textContent = isBlank ? placeholder : text;
    label.classList.toggle('is-blank', isBlank);
  };
  show();
  label.title = 'Click to rename';
  label.style.cursor = 'text';
  label.tabIndex = 0;
  label.role = 'button';

  label.addEventListener('click', (press) => {
    press.stopPropagation();
    // Like the name, it can have several lines. Otherwise, what is below would move when it opens and closes.
    const field = buildElement('textarea', {
      class: `${className} inline-edit`,
      rows: 1,
      enterKeyHint: 'done',
      defaultValue: text,
      placeholder,
      'aria-label': 'Name',
    });
    const wasPhone = isPhoneWidth();
    // Removing the field blurs it, which would end the edit a second time.
    let isOver = false;
    const finish = (save: boolean, byKey: boolean) => {
      if (isOver) return;
      isOver = true;
      const close = () => field.replaceWith(label);
      if (byKey) {
        close();
        label.focus();
      } else afterPointerUp(close);
      const written = field.value.trim();
      // Names have no line breaks, also if some were pasted.
      const typed = text.includes('\n') ? written : written.replaceAll('\n', ' ');
      if (!save || typed === text || (typed === '' && placeholder === undefined)) return;
      const changes = changesSoFar();
      onSave(typed);
      if (changesSoFar() === changes) return;
      // The change isn't drawn while the person already writes in a field nearby.
      text = typed;
      show();
    };
    field.addEventListener('click', (event) => event.stopPropagation());
    onFieldLeft(field, () => {
      finish(true, false);
      const name = field.value.trim();
      if (document.hidden) renameOnReturn(label, className, name);
      // When a tablet is turned, the page is drawn anew, which removes the field.
      else if (isPhoneWidth() !== wasPhone) setTimeout(() => renameAgain(label, className, name));
    });
    field.addEventListener('keydown', (event) => {
      if (event.isComposing || event.key !== 'Enter') return;
      // Keeps the window around the field from handling the key, too.
      event.preventDefault();
      event.stopPropagation();
      finish(true, true);
    });
    takeEscape(field, () => {
      finish(false, true);
      return true;
    });
    label.replaceWith(field);
    field.focus();
    field.select();
  });
  label.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    event.stopPropagation();
    label.click();
    // Enter leaves the focus on the name, so whoever types on must not replace it.
    const field = document.activeElement as HTMLTextAreaElement;
    field.setSelectionRange(field.value.length, field.value.length);
  });
  return label;
}
