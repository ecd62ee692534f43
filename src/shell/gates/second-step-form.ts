import type { AccountSync } from '#cloud/engines.ts';
import { outOfReach, tooManyTries, wordFailure } from '#cloud/failure-words.ts';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import { namedField } from '#foundation/ui/named-field.ts';

/** A field for a numeric code. `onInput` gets the code without spaces. */
export function codeInput(value: string, onInput: (code: string) => void): HTMLInputElement {
  return buildElement('input', {
    type: 'text',
    value,
    placeholder: 'Code',
    autocomplete: 'one-time-code',
    inputMode: 'numeric',
    maxLength: 8,
    spellcheck: 'false',
    onInput: ({ target }) => onInput((target as HTMLInputElement).value.replace(/\s/g, '')),
  });
}

/** The message for a person whose code from the authenticator app wasn't accepted. */
export function twoStepErrorText(failure: unknown): string {
  return wordFailure(failure, [
    {
      message: /invalid.*(totp|code)|mfa_verification_failed|expired/i,
      status: 422,
      text: 'That code didn’t work. Use the newest code from the app.',
    },
    tooManyTries,
    outOfReach,
  ]);
}

/**
 * The form for the code that the account requires besides the password. It is designed for the card of a sign-in
 * screen.
 */
export function renderSecondStepForm(
  sync: Pick<AccountSync, 'verifySecondStep'>,
  signOut: () => void,
): HTMLFormElement {
  let code = '';
  const field = codeInput('', (typed) => {
    code = typed;
  });
  const submit = buildElement('button', { class: 'gate-go', type: 'submit' }, 'Verify');
  const error = buildElement('p', { class: 'gate-err', role: 'alert', hidden: true });

  const showError = (text: string) => {
    error.textContent = text;
    error.hidden = text === '';
    if (text) field.focus();
  };
  const verify = async () => {
    if (submit.disabled) return;
    if (!/^\d{6}$/.test(code)) {
      showError('Enter the 6 digits from the app.');
      return;
    }
    showError('');
    submit.disabled = true;
    submit.textContent = 'Checking…';
    const sent = field.value;
    try {
      await sync.verifySecondStep(code);
    } catch (failure) {
      // The field isn't cleared if the person is already typing the next code.
      if (field.value === sent) {
        field.value = '';
        code = '';
      }
      showError(twoStepErrorText(failure));
    } finally {
      submit.disabled = false;
      submit.textContent = 'Verify';
    }
  };

  // In a new task, when the field is on the page.
  setTimeout(() => field.focus());
  return buildElement(
    'form',
    {
      class: 'gate-form',
      noValidate: true,
      onSubmit: (event) => {
        event.preventDefault();
        void verify();
      },
    },
    buildElement('p', { class: 'gate-note' }, 'Open your authenticator app and enter the code for Orvane.'),
    namedField(field),
    error,
    submit,
    makeButton('link-btn', signOut, 'Sign out'),
  );
}
