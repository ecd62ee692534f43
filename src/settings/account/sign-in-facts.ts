import type { SignInMethods } from '#cloud/account-operations.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { Changes, noteRead } from '#foundation/reads.ts';
import { onLeavePage } from '#shell/cells.ts';

/** How the person signs in. What is missing is being asked for; `null` stands for what could not be found out. */
export interface SignInFacts {
  readonly methods?: SignInMethods | null;
  /** Whether a code of an authenticator app is asked for. */
  readonly twoStep?: boolean | null;
}

const changes = new Changes();
/** What the backend has said since the person came to the page. */
let known: SignInFacts | undefined;

/** Finds out what could not be asked once there is a network again. */
function askAgainOnline(): void {
  const unsure = known;
  const ask = () => {
    if (known !== unsure) return;
    known = undefined;
    changes.note();
  };
  addEventListener('online', ask, { once: true });
}

/** What is known of how the person signs in. The first to ask brings it about that it is found out; `redraw` follows. */
export function signInFacts(sync: Pick<AccountSync, 'signInMethods' | 'twoStepOn'>): SignInFacts {
  noteRead(changes);
  if (known) return known;
  const asked: SignInFacts = {};
  known = asked;
  const find = async () => {
    const [methods, twoStep] = await Promise.all([
      sync.signInMethods().catch(() => undefined),
      sync.twoStepOn().catch(() => null),
    ]);
    // The person may have gone elsewhere, or changed it, meanwhile.
    if (known !== asked) return;
    noteSignInFacts({ methods: methods ?? null, twoStep });
    if (!methods || twoStep === null) askAgainOnline();
  };
  void find();
  return known;
}

/** Notes what the person has changed about how they sign in. */
export function noteSignInFacts(changed: SignInFacts): void {
  known = { ...known, ...changed };
  changes.note();
}

onLeavePage(() => {
  known = undefined;
  changes.note();
});
