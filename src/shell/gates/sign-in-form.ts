import type { AccountSync } from '#cloud/engines.ts';
import { failureMessage, outOfReach, tooManyTries, wordFailure } from '#cloud/failure-words.ts';
import { readSessionJson, removeSessionKey, writeSessionJson } from '#foundation/device-storage.ts';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { namedField } from '#foundation/ui/named-field.ts';
import { codeInput } from './second-step-form.ts';

type SignInSync = Pick<
  AccountSync,
  | 'signInWithPassword'
  | 'signUp'
  | 'confirmSignUp'
  | 'resendSignUp'
  | 'sendPasswordCode'
  | 'resetPassword'
  | 'emailEnabled'
>;

type StepName = 'signin' | 'create' | 'confirm' | 'forgot' | 'reset';
type FieldName = 'email' | 'code' | 'password';

// While the person looks up the code in their mail, a phone may unload this page. So the step is stored.
const codeSentKey = 'orvane-code-sent';
const codeHoldsMs = 3_600_000;

/** The step that waits for a code, with the address and the time of the email. */
interface CodeSent {
  step: 'confirm' | 'reset';
  email: string;
  at: number;
}

function codeSentBefore(): CodeSent | undefined {
  const sent = readSessionJson<CodeSent>(codeSentKey);
  return sent && Date.now() - sent.at < codeHoldsMs ? sent : undefined;
}

/** The typed text, the address to which a code was sent, and the password of the account that it confirms. */
interface Typed extends Record<FieldName, string> {
  sentTo: string;
  chosen: string;
}

interface Step {
  readonly title: string;
  readonly submit: string;
  readonly fields: readonly FieldName[];
  readonly send: (sync: SignInSync, typed: Typed) => Promise<unknown>;
  /** The step after a success. Without it, the person is signed in. */
  readonly next?: StepName;
  readonly links: readonly { readonly label: string; readonly to: StepName }[];
  /** Sends a new code. Present if the step waits for one. */
  readonly sendAgain?: (sync: SignInSync, typed: Typed) => Promise<unknown>;
}

const back = { label: 'Back', to: 'signin' } as const;

const steps: Readonly<Record<StepName, Step>> = {
  signin: {
    title: 'Sign in',
    submit: 'Sign in',
    fields: ['email', 'password'],
    send: (sync, { email, password }) => sync.signInWithPassword(email, password),
    links: [
      { label: 'Create account', to: 'create' },
      { label: 'Forgot password', to: 'forgot' },
    ],
  },
  create: {
    title: 'Create account',
    submit: 'Create account',
    fields: ['email', 'password'],
    send: (sync, { email, password }) => sync.signUp(email, password),
    next: 'confirm',
    links: [{ label: 'Sign in', to: 'signin' }],
  },
  confirm: {
    title: 'Confirm your email',
    submit: 'Confirm',
    fields: ['code'],
    send: (sync, { sentTo, code, chosen, password }) => sync.confirmSignUp(sentTo, code, chosen || password),
    links: [back],
    sendAgain: (sync, { sentTo }) => sync.resendSignUp(sentTo),
  },
  forgot: {
    title: 'Reset your password',
    submit: 'Send code',
    fields: ['email'],
    send: (sync, { email }) => sync.sendPasswordCode(email),
    next: 'reset',
    links: [back],
  },
  reset: {
    title: 'Reset your password',
    submit: 'Set password',
    fields: ['code', 'password'],
    send: (sync, { sentTo, code, password }) => sync.resetPassword(sentTo, code, password),
    links: [back],
    sendAgain: (sync, { sentTo }) => sync.sendPasswordCode(sentTo),
  },
};

const notConfirmed = { message: /email not confirmed/i, text: 'Confirm your email first.' };
const wrongPassword = { message: /invalid login credentials/i, text: 'Wrong email or password.' };
const failures = [
  wrongPassword,
  notConfirmed,
  {
    message: /token has expired|invalid.*(otp|token)|otp.*(expired|invalid)/i,
    text: 'That code didn’t work.',
  },
  tooManyTries,
  outOfReach,
  {
    message: /(email|signup|login).*(disabled|not enabled)/i,
    text: 'Email sign-in isn’t switched on yet.',
  },
];

function makeField(name: FieldName, step: StepName, typed: Typed): HTMLInputElement {
  const keep = ({ target }: Event) => {
    const { value } = target as HTMLInputElement;
    typed[name] = name === 'email' ? value.trim() : value;
  };
  if (name === 'code') {
    return codeInput(typed.code, (code) => {
      typed.code = code;
    });
  }
  if (name === 'email') {
    return buildElement('input', {
      type: 'email',
      value: typed.email,
      placeholder: 'Email',
      autocomplete: 'email',
      inputMode: 'email',
      autocapitalize: 'none',
      spellcheck: 'false',
      onInput: keep,
    });
  }
  return buildElement('input', {
    type: 'password',
    value: typed.password,
    placeholder: step === 'reset' ? 'New password' : 'Password',
    autocomplete: step === 'signin' ? 'current-password' : 'new-password',
    spellcheck: 'false',
    onInput: keep,
  });
}

/** A hidden field that tells password managers to which account the new password belongs. */
export function accountOfPassword(email: string): HTMLInputElement {
  return buildElement('input', { type: 'email', autocomplete: 'username', value: email, hidden: true });
}

/**
 * The form for signing in by email: with a password, as a new account, or after a forgotten password. The same form is
 * used for all steps.
 */
export function renderEmailSignInForm(sync: SignInSync): HTMLElement {
  const container = makeDiv('gate-pw');
  const before = codeSentBefore();
  const typed: Typed = { email: '', code: '', password: '', sentTo: before?.email ?? '', chosen: '' };
  let stepName: StepName = before?.step ?? 'signin';
  let fields = new Map<FieldName, HTMLInputElement>();
  let isBusy = false;
  let turn = 0;
  const submit = buildElement('button', { class: 'gate-go', type: 'submit' });
  const error = buildElement('p', { class: 'gate-err', role: 'alert' });

  const focusField = () => {
    // The focus stays if the person is already in a field.
    if (isBusy || document.activeElement instanceof HTMLInputElement) return;
    const name = fields.has('code') ? 'code' : typed.email && fields.has('password') ? 'password' : 'email';
    fields.get(name)?.focus();
  };
  const show = (errorText = '') => {
    const { submit: label } = steps[stepName];
    submit.disabled = isBusy;
    submit.textContent = isBusy ? '…' : label;
    submit.ariaLabel = label;
    error.textContent = errorText;
    error.hidden = errorText === '';
    setTimeout(focusField);
  };

  const moveTo = (next: StepName) => {
    turn += 1;
    isBusy = false;
    typed.chosen = typed.password;
    // Somebody who has typed it before they noticed that they need the other form goes on there.
    const isSamePassword = [stepName, next].every((name) => name === 'signin' || name === 'create');
    if (!isSamePassword) typed.password = '';
    stepName = next;
    typed.code = '';
    if (next === 'confirm' || next === 'reset') {
      const sent: CodeSent = { step: next, email: typed.sentTo, at: Date.now() };
      writeSessionJson(codeSentKey, sent);
    } else removeSessionKey(codeSentKey);
    draw();
  };

  const showFailure = (failure: unknown, email: string) => {
    if (notConfirmed.message.test(failureMessage(failure))) {
      typed.sentTo = email;
      moveTo('confirm');
      sync.resendSignUp(email).catch(() => {});
    } else if (stepName === 'confirm' && wrongPassword.message.test(failureMessage(failure))) {
      // There already is an account with this address, and it has another password.
      typed.email = typed.sentTo;
      moveTo('forgot');
    }
    show(wordFailure(failure, failures));
  };

  const run = async (action: Step['send'], success: (email: string) => void) => {
    if (isBusy) return;
    isBusy = true;
    turn += 1;
    const [mine, { email }] = [turn, typed];
    show();
    const failed = await action(sync, typed).then(
      () => undefined,
      (reason: unknown) => ({ reason }),
    );
    // Meanwhile, the person has moved to another step.
    if (mine !== turn) return;
    isBusy = false;
    if (failed) showFailure(failed.reason, email);
    else {
      show();
      success(email);
    }
  };

  const send = () => {
    for (const [name, field] of fields) {
      // Some password managers fill in fields without an event.
      if (field.value && name !== 'code') typed[name] = name === 'email' ? field.value.trim() : field.value;
      if (typed[name]) continue;
      field.ariaInvalid = 'true';
      field.addEventListener('input', () => field.removeAttribute('aria-invalid'), { once: true });
      field.focus();
      return;
    }
    const { send: action, next } = steps[stepName];
    void run(action, (email) => {
      if (!next) {
        removeSessionKey(codeSentKey);
        return;
      }
      typed.sentTo = email;
      moveTo(next);
    });
  };

  const nameCard = () => {
    const title = container.closest('.gate-card')?.querySelector('.gate-title');
    if (title) title.textContent = steps[stepName].title;
  };
  const sent = buildElement('p', { class: 'gate-note', role: 'status' });
  const sayNewCode = () => {
    // Within a minute after the last code, there is no other one.
    sent.textContent = `Code sent to ${typed.sentTo}. Use the newest one.`;
    // What is typed next replaces the code in the field.
    const field = fields.get('code');
    field?.focus();
    field?.select();
  };
  const draw = () => {
    const step = steps[stepName];
    const { sendAgain } = step;
    sent.textContent = `Code sent to ${typed.sentTo}`;
    // The password of a new account is never stored, so it has to be typed again after a reload.
    const names = stepName === 'confirm' && !typed.chosen ? (['code', 'password'] as const) : step.fields;
    fields = new Map(names.map((name) => [name, makeField(name, stepName, typed)]));
    const code = fields.get('code');
    if (sendAgain && code) code.ariaDescription = sent.textContent;
    container.dataset.step = stepName;
    nameCard();
    setChildren(
      container,
      buildElement(
        'form',
        {
          class: 'gate-form',
          'aria-label': step.title,
          noValidate: true,
          onSubmit: (event) => {
            event.preventDefault();
            send();
          },
        },
        sendAgain && sent,
        sendAgain && fields.has('password') && accountOfPassword(typed.sentTo),
        [...fields.values()].map(namedField),
        submit,
        error,
        makeDiv(
          'gate-links',
          sendAgain && makeButton('link-btn', () => void run(sendAgain, sayNewCode), 'Send a new code'),
          step.links.map(({ label, to }) => makeButton('link-btn', () => moveTo(to), label)),
        ),
      ),
    );
    show();
  };
  draw();
  // By then, the form is on the card.
  queueMicrotask(nameCard);
  return container;
}

/** The place for the email form on the sign-in card. It stays empty if the backend doesn't support email sign-in. */
export function emailSignInSlot(sync: SignInSync): HTMLElement {
  const slot = makeDiv('gate-pw-slot');
  const fill = (isOn: boolean) => {
    if (isOn) slot.append(makeDiv('gate-or', 'or'), renderEmailSignInForm(sync));
  };
  sync.emailEnabled().then(fill, () => {});
  return slot;
}
