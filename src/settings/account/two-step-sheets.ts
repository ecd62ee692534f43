/*
 * Runs the sheets that turn two-step sign-in on and off. Turning it on first shows a waiting sheet
 * while the backend makes a factor, then a sheet with the QR code and the key, where a code from
 * the app confirms it. Turning it off needs just a current code. Both end in `openCodeSheet`,
 * which checks, sends and clears the code, while the callers supply the request through `use`.
 */
import type { NewTotpFactor } from '#cloud/backend-client.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { namedField } from '#foundation/ui/named-field.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { codeInput, twoStepErrorText } from '#shell/gates/second-step-form.ts';
import { type FormSheetOptions, openFormSheet } from './form-sheet.ts';

const kind = 'two-step-back';

type CodeSheet = Pick<FormSheetOptions, 'title' | 'submit' | 'isDangerous' | 'onClose'> & {
  readonly content: Child;
  /** Sends the six-digit code. Resolves to a message about the success, if there is one. */
  use(code: string): Promise<string | undefined>;
};

/** Opens a sheet that asks for a code from the authenticator app. */
function openCodeSheet({ title, submit, isDangerous = false, content, use, onClose }: CodeSheet): void {
  // Holds what the input last reported, and is what gets checked and sent. It has to be kept in
  // step with the field by hand when the field is cleared below.
  let code = '';
  const field = codeInput('', (typed) => {
    code = typed;
  });
  openFormSheet({
    kind,
    title,
    content: [content, namedField(field)],
    focus: field,
    submit,
    busy: 'Checking…',
    isDangerous,
    // Exactly six digits pass: "12345" and "1234567" are both turned down before anything is sent.
    check: () => (/^\d{6}$/.test(code) ? undefined : 'Enter the 6 digits from the app.'),
    async send() {
      // Remembered so that the end of the request can tell whether the field was changed
      // meanwhile.
      const sent = field.value;
      try {
        const word = await use(code);
        // `word` is left out when `use` resolves to nothing, as it does after turning two-step
        // sign-in off.
        return { isOver: true, ...(word && { word }) };
      } finally {
        // The person may already be typing the next code.
        if (field.value === sent) {
          // This happens after success and failure alike. Setting the value from a script fires no
          // input event, so `code` must be emptied too, or the old code would still pass the
          // check.
          field.value = '';
          code = '';
        }
      }
    },
    failureText: twoStepErrorText,
    goOnAt: () => field,
    onClose,
  });
}

/**
 * The lookahead asks for one more character after each group, so no space is left at the end:
 * "ABCDEFGHIJ" becomes "ABCD EFGH IJ", and "ABCD" stays as it is.
 */
const inFours = (key: string): string => key.replace(/(.{4})(?=.)/g, '$1 ');

function howToAdd({ qr, secret }: NewTotpFactor): Child {
  return [
    buildElement(
      'p',
      null,
      '1. In Google Authenticator (or any authenticator app), tap + and scan this code.',
    ),
    buildElement('img', { class: 'two-step-qr', src: qr, alt: 'QR code for your authenticator app' }),
    buildElement('p', null, 'Can’t scan? Enter this key instead:'),
    buildElement('p', { class: 'two-step-key' }, inFours(secret)),
    buildElement('p', null, '2. Enter the 6-digit code the app shows.'),
  ];
}

/** Opens the sheet that turns on two-step sign-in. `done` is called after that. */
export async function openTurnOnTwoStep(
  sync: Pick<AccountSync, 'startTwoStep' | 'confirmTwoStep' | 'cancelTwoStep'>,
  done: () => void,
): Promise<void> {
  const title = 'Turn on two-step sign-in';
  const status = buildElement('p', { role: 'status' }, 'Getting your code…');
  // Cancel calls `close` through an arrow function, because the constant has no value until
  // `openSheet` has returned.
  const close = openSheet({
    kind,
    head: buildElement('h2', null, title),
    body: [
      status,
      makeDiv(
        'key-sheet-foot',
        makeButton('mini-btn', () => close(), 'Cancel'),
      ),
    ],
    staysOpen: true,
  });
  let factor: NewTotpFactor;
  try {
    factor = await sync.startTwoStep();
  } catch (failure) {
    // The failure replaces the waiting text in the same sheet, which stays open so that it can be
    // read.
    status.textContent = twoStepErrorText(failure);
    return;
  }
  // If the waiting sheet was closed before the factor arrived, its status line is no longer in the
  // document, and no second sheet should pop up.
  if (!status.isConnected) return;
  openCodeSheet({
    title,
    submit: 'Turn on',
    content: howToAdd(factor),
    async use(code) {
      // A rejected code throws here, so `done` runs only once the backend has confirmed the
      // factor.
      await sync.confirmTwoStep(factor.id, code);
      done();
      return 'Two-step sign-in is on. Each time you sign in on a new device, Orvane will ask for the code from your app.';
    },
    onClose: () => void sync.cancelTwoStep(factor.id),
  });
}

/** Opens the sheet that turns off two-step sign-in. `done` is called after that. */
export function openTurnOffTwoStep(sync: Pick<AccountSync, 'stopTwoStep'>, done: () => void): void {
  openCodeSheet({
    title: 'Turn off two-step sign-in',
    submit: 'Turn off',
    isDangerous: true,
    content: buildElement(
      'p',
      null,
      'Your password alone will sign you in again. Enter the current code from your authenticator app to turn it off.',
    ),
    async use(code) {
      await sync.stopTwoStep(code);
      done();
      return undefined;
    },
  });
}
