/*
 * Lets a person set a new password through the shared form sheet, which runs the checks, then the
 * request, and shows failures. The first request goes out without a code; if the backend wants
 * proof of identity, a code is emailed, the hidden code field appears and the form stays open for
 * a second request. Whether that field is hidden is also the state that the checks, the request
 * and the choice of focus go by. A password whose request got no answer is remembered, so that a
 * later refusal of the same password can be read as success.
 */
import { SupabaseError } from '#cloud/backend-error.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { failureMessage, outOfReach, tooManyTries, wordFailure } from '#cloud/failure-words.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { namedField } from '#foundation/ui/named-field.ts';
import { codeInput } from '#shell/gates/second-step-form.ts';
import { accountOfPassword } from '#shell/gates/sign-in-form.ts';
import { openFormSheet } from './form-sheet.ts';

const shortestPassword = 10;

/**
 * Used twice: to word the refusal, and to recognise that a lost request has worked after all.
 */
const samePassword = /same password|different from the old/i;

/**
 * Turns messages of the backend into sentences for the person. For example, "Nonce has expired or
 * is invalid" becomes the advice to send a new code.
 */
const failures = [
  {
    message: /token has expired|invalid.*(otp|token|nonce)|nonce.*(expired|invalid)/i,
    text: 'That code didn’t work. Send a new one.',
  },
  {
    message: samePassword,
    text: 'Pick a password you haven’t used here before.',
  },
  tooManyTries,
  outOfReach,
];

function passwordInput(name: string): HTMLInputElement {
  return buildElement('input', {
    type: 'password',
    placeholder: name,
    autocomplete: 'new-password',
    spellcheck: 'false',
  });
}

/** Whether the backend asks the person to confirm their identity first. */
function wantsProof(failure: unknown): boolean {
  // Some failures carry a code and others just a message, so either one is enough.
  const code = failure instanceof Error && 'code' in failure ? failure.code : undefined;
  return code === 'reauthentication_needed' || /reauthenticat/i.test(failureMessage(failure));
}

/** Opens the sheet in which the person changes their password, or sets the first one. */
export function openChangePassword(
  sync: Pick<AccountSync, 'email' | 'changePassword' | 'sendReauthCode'>,
  changed: () => void,
): void {
  const email = sync.email ?? '';
  const [password, again] = [passwordInput('New password'), passwordInput('New password again')];
  let code = '';
  const codeField = codeInput('', (typed) => {
    code = typed;
  });
  const resend = makeButton('link-btn form-sheet-link', () => void sendAgain(), 'Send a new code');
  const resendAnswer = buildElement('p', { role: 'status' });
  const proof = makeDiv(
    'form-sheet-more',
    buildElement('p', null, `For your safety we emailed a code to ${email || 'your email'}.`),
    namedField(codeField),
    resend,
    resendAnswer,
  );
  proof.hidden = true;
  /** The password of a request without an answer. The account may already have this password. */
  let unanswered = '';

  const sendAgain = async () => {
    resend.disabled = true;
    resendAnswer.textContent = '';
    // Both outcomes become a text, and an empty one means success. Nothing is thrown, so the
    // button is enabled again in either case.
    const failure = await sync.sendReauthCode().then(
      () => '',
      (reason: unknown) => wordFailure(reason, failures),
    );
    resendAnswer.className = failure && 'form-sheet-error';
    resendAnswer.textContent = failure || 'Code sent. Use the newest one.';
    resend.disabled = false;
    codeField.focus();
  };

  openFormSheet({
    kind: 'password-back',
    title: 'Change password',
    content: [
      accountOfPassword(email),
      buildElement('p', null, `At least ${shortestPassword} characters, with letters and a number.`),
      namedField(password),
      namedField(again),
      proof,
    ],
    focus: password,
    submit: 'Save',
    busy: 'Saving…',
    // Runs before each request, and the first mistake wins. The code is demanded only after its
    // field has been shown; until then an empty code is passed on.
    check() {
      const { value } = password;
      if (value.length < shortestPassword) return `Use at least ${shortestPassword} characters.`;
      if (!/[a-z]/i.test(value) || !/\d/.test(value)) return 'Use letters and at least one number.';
      if (value !== again.value) return 'The two passwords don’t match.';
      return proof.hidden || code ? undefined : 'Enter the code from the email.';
    },
    async send() {
      try {
        await sync.changePassword(password.value, code);
      } catch (failure) {
        // Applies to the first demand only, because the field is visible afterwards. The email is
        // sent before the field is shown: if sending fails, the failure leaves this function and
        // the field stays hidden, so the next try begins from the start.
        if (proof.hidden && wantsProof(failure)) {
          await sync.sendReauthCode();
          proof.hidden = false;
          return { isOver: false };
        }
        // Compared before the current failure can be remembered, so only an earlier lost request
        // counts. If "orchard7lane" got no answer and is then refused as the same password, it has
        // been set. After a different password was typed, the refusal is a real one.
        const isChanged = unanswered === password.value && samePassword.test(failureMessage(failure));
        if (failure instanceof SupabaseError && failure.offline) unanswered = password.value;
        if (!isChanged) throw failure;
      }
      changed();
      return { isOver: true, word: 'Your password is changed.' };
    },
    failureText: (failure) => wordFailure(failure, failures),
    // Focus goes to the field that needs work: a short password first, then the repetition, then
    // the code if it is asked for.
    goOnAt: () => {
      if (password.value.length < shortestPassword) return password;
      if (password.value !== again.value) return again;
      return proof.hidden ? password : codeField;
    },
  });
}
