import './form-sheet.css';
import { buildElement, type Child, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';

/** A sheet with a form for something about the account, which the backend may refuse. */
export interface FormSheetOptions {
  /** Of each kind there is one sheet at most. */
  readonly kind: string;
  readonly title: string;
  /** What it is about, and its fields. */
  readonly content: Child;
  /** What has the focus at first. */
  readonly focus: HTMLElement;
  readonly submit: string;
  /** What the button says while an answer is awaited. */
  readonly busy: string;
  readonly isDangerous?: boolean;
  /** Whether it stays open while an answer is awaited, because nothing can be stopped any more. */
  readonly isHeldWhileBusy?: boolean;
  /** What is wrong with what was typed, if anything. */
  check(): string | undefined;
  /** Does it; fails with what the backend has against it. */
  send(): Promise<SheetOutcome>;
  failureText(failure: unknown): string;
  /** Where the person goes on after a mistake. */
  goOnAt(): HTMLElement;
}

/** What becomes of a form that was sent: it asks for more, or its sheet closes, perhaps with a last word. */
export interface SheetOutcome {
  readonly isOver: boolean;
  readonly word?: string;
}

/** Says in a sheet that something is done. */
export function openDoneSheet(kind: string, title: string, word: string): void {
  const button = makeButton('mini-btn', () => close(), 'Close');
  const close = openSheet({
    kind,
    head: buildElement('h2', null, title),
    body: [buildElement('p', { role: 'status' }, word), makeDiv('key-sheet-foot', button)],
    focus: button,
  });
}

/** Opens a sheet with a form. One that is closed while it waits for an answer says nothing more. */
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
    isHeld: () => isHeldWhileBusy && submit.disabled,
    staysOpen: true,
  });
}
