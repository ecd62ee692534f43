import './form-sheet.css';
import { buildElement, type Child, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';

/** A sheet with a form for a change to the account, which the backend may refuse. */
export interface FormSheetOptions {
  /** There is at most one open sheet of each kind. */
  readonly kind: string;
  readonly title: string;
  /** The explanation and the fields. */
  readonly content: Child;
  /** The element that is focused first. */
  readonly focus: HTMLElement;
  readonly submit: string;
  /** The label of the button while the request is running. */
  readonly busy: string;
  readonly isDangerous?: boolean;
  /** Whether the sheet can't be closed while the request is running, because the request can't be stopped any more. */
  readonly isHeldWhileBusy?: boolean;
  /** Returns a message about a mistake in the fields, or undefined. */
  check(): string | undefined;
  /** Sends the request. Throws if the backend refuses it. */
  send(): Promise<SheetOutcome>;
  failureText(failure: unknown): string;
  /** Returns the field to focus after a mistake. */
  goOnAt(): HTMLElement;
  /** Called when the person closes the form. */
  readonly onClose?: (() => void) | undefined;
}

/**
 * The result of a request. If `isOver` is false, the form stays open and asks for more. Otherwise, the sheet closes, or
 * shows `word`.
 */
export interface SheetOutcome {
  readonly isOver: boolean;
  readonly word?: string;
}

/** Opens a sheet with a message that something is done. */
export function openDoneSheet(kind: string, title: string, word: string): void {
  const button = makeButton('mini-btn', () => close(), 'Close');
  const close = openSheet({
    kind,
    head: buildElement('h2', null, title),
    body: [buildElement('p', { role: 'status' }, word), makeDiv('key-sheet-foot', button)],
    focus: button,
    staysOpen: true,
  });
}

/** Opens a sheet with a form. If it is closed while a request is running, the result isn't shown. */
export function openFormSheet(options: FormSheetOptions): void {
  const { kind, title, content, focus, submit: label, busy, isDangerous, isHeldWhileBusy = false } = options;
  const error = buildElement('p', { class: 'form-sheet-error', role: 'alert', hidden: true });
  const cancel = makeButton('mini-btn', () => close(), 'Cancel');
  const submit = buildElement(
    'button',
    { class: isDangerous ? 'mini-btn is-danger' : 'mini-btn is-main', type: 'submit' },
    label,
  );

  const showError = (text = '') => {
    error.textContent = text;
    error.hidden = text === '';
  };
  const setBusy = (isBusy: boolean) => {
    submit.disabled = isBusy;
    cancel.disabled = isBusy && isHeldWhileBusy;
    submit.textContent = isBusy ? busy : label;
  };
  const send = async () => {
    if (submit.disabled) return;
    const mistake = options.check();
    showError(mistake);
    if (mistake) {
      options.goOnAt().focus();
      return;
    }
    setBusy(true);
    try {
      const { isOver, word } = await options.send();
      if (!form.isConnected) return;
      if (isOver && word) openDoneSheet(kind, title, word);
      else if (isOver) close();
    } catch (failure) {
      showError(options.failureText(failure));
    }
    setBusy(false);
    if (form.isConnected) options.goOnAt().focus();
  };

  const form = buildElement('form', {
    class: 'form-sheet',
    noValidate: true,
    onSubmit: (event) => {
      event.preventDefault();
      void send();
    },
  });
  setChildren(form, content, error, makeDiv('key-sheet-foot', cancel, submit));
  const close = openSheet({
    kind,
    head: buildElement('h2', null, title),
    body: form,
    focus,
    onClose: options.onClose,
    isHeld: () => isHeldWhileBusy && submit.disabled,
    staysOpen: true,
  });
}
