import type { SignInMethods } from '#cloud/account-operations.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { Remembered } from '#foundation/reads.ts';
import { onLeavePage } from '#shell/cells.ts';

/** How the person signs in. What is missing is being asked for; `null` stands for what could not be found out. */
export interface SignInFacts {
  readonly methods?: SignInMethods | null;
  /** Whether an account at Google can be linked. */
  readonly googleEnabled?: boolean;
  /** Whether a code of an authenticator app is asked for. */
  readonly twoStep?: boolean | null;
}

const nothing: SignInFacts = {};
/** What the backend has said since the person came to the page. */
const known = new Remembered(nothing);
/** The question that this answers, or will. */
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
  // The person may have gone elsewhere, or changed it, meanwhile.
  if (asked !== question) return;
  known.value = { methods: methods ?? null, googleEnabled, twoStep };
  if (methods && twoStep !== null) return;
  // What could not be found out is asked again once there is a network.
  const askAgain = () => {
    if (asked === question) forget();
  };
  addEventListener('online', askAgain, { once: true });
}

/** What is known of how the person signs in. The first to ask brings it about that it is found out. */
export function signInFacts(sync: Asked): SignInFacts {
  if (!asked) void ask(sync);
  return known.value;
}

/** Notes what the person has changed about how they sign in. */
export function noteSignInFacts(changed: SignInFacts): void {
  asked = {};
  known.value = { ...known.value, ...changed };
}

onLeavePage(forget);
