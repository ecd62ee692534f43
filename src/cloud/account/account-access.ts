import { buildConfig, isDevBuild, setExperimentsHook } from '#foundation/build-settings.ts';

/** Provides the signed-in account. */
interface Account {
  readonly email: string | null | undefined;
  accessToken(): Promise<string | null | undefined>;
}

let account: Account | undefined;

/** The address of the signed-in account, in small letters. */
const accountEmail = (): string | undefined => account?.email?.toLowerCase();

function isSignedInAs(emails: readonly string[]): boolean {
  const email = accountEmail();
  return email !== undefined && emails.includes(email);
}

/** Sets the source of the signed-in account. From then on, it decides whether test features can be used. */
export function setAccountForAccess(source: Account): void {
  account = source;
  setExperimentsHook(isTesterAccount);
}

/** Renews the access token if it is about to expire. Does nothing if that isn't possible. */
export async function renewSession(): Promise<void> {
  await account?.accessToken();
}

/** The headers that identify the person to the application's own server. Empty if nobody is signed in. */
export async function accountHeaders(): Promise<Record<string, string>> {
  const token = await account?.accessToken();
  return token ? { authorization: `Bearer ${token}` } : {};
}

/** Whether the signed-in account may use test features. */
export function isTesterAccount(): boolean {
  return isDevBuild() || isSignedInAs(buildConfig.testerEmails);
}

/** Whether the signed-in account is always offered the Assistant, independently of test features. */
export function isOwnerAccount(): boolean {
  return isSignedInAs(buildConfig.ownerEmails);
}

/**
 * Whether an address belongs to an administrator. This only decides what is offered in the interface. The backend makes
 * its own checks before it returns anything.
 */
export function isAdminEmail(email: string | null | undefined): boolean {
  return buildConfig.adminAccounts.includes(email?.trim().toLowerCase() ?? '');
}
