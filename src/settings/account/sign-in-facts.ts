import type { SignInMethods } from '#cloud/account/account-operations.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { Signal } from '#foundation/signals.ts';
import { onLeavePage } from '#shell/shell-state.ts';

/** How the person signs in. A missing value is still being requested, and null means that the request has failed. */
export interface SignInFacts {
  readonly methods?: SignInMethods | null;
  /** Whether a Google account can be linked. */
  readonly googleEnabled?: boolean;
  /** Whether two-step sign-in with an authenticator app is on. */
  readonly twoStep?: boolean | null;
  /** Why the password is still there, after an attempt to remove it. */
  readonly passwordTrouble?: string | undefined;
}

const nothing: SignInFacts = {};
/** The answers of the backend during this visit to the page. */
const known = new Signal(nothing);
/** Identifies the latest request. Answers to older ones are ignored. */
let asked: object | undefined;

function forget(): void {
  asked = undefined;
  known.value = nothing;
}

type Asked = Pick<AccountSync, 'signInMethods' | 'googleEnabled' | 'twoStepOn'>;

async function ask(sync: Asked): Promise<void> {
  const question = {};
  asked = question;
  const [methods, googleEnabled, twoStep] = await Promise.all([
    sync.signInMethods().catch(() => undefined),
    sync.googleEnabled(),
    sync.twoStepOn().catch(() => null),
  ]);
  // Meanwhile, the person may have left the page or changed something.
  if (asked !== question) return;
  known.value = { methods: methods ?? null, googleEnabled, twoStep };
  if (methods && twoStep !== null) return;
  // Failed requests are repeated once the device is online again.
  const askAgain = () => {
    if (asked === question) forget();
  };
  addEventListener('online', askAgain, { once: true });
}

/** How the person signs in, as far as that is known. The first call requests it from the backend. */
export function signInFacts(sync: Asked): SignInFacts {
  if (!asked) void ask(sync);
  return known.value;
}

/** Stores a change that the person has just made. */
export function noteSignInFacts(changed: SignInFacts): void {
  asked = {};
  known.value = { ...known.value, ...changed };
}

onLeavePage(forget);
