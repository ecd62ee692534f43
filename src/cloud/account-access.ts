import { buildConfig, isDevBuild, setExperimentsHook } from '#foundation/build-settings.ts';

/** Tells who is signed in. */
interface Account {
  readonly email: string | null | undefined;
  accessToken(): Promise<string | null | undefined>;
}

let account: Account | undefined;

function isSignedInAs(emails: readonly string[]): boolean {
  const email = account?.email?.toLowerCase();
  return email !== undefined && emails.includes(email);
}

/** Sets who is asked for the signed-in account, which decides on test features from then on. */
export function setAccountForAccess(source: Account): void {
  account = source;
  setExperimentsHook(isTesterAccount);
}

/** Has the token of whoever is signed in renewed, if it is about to end and that can be done. */
export async function renewSession(): Promise<void> {
  await account?.accessToken();
}

/** What says to the application's own server who asks; nothing when nobody is signed in. */
export async function accountHeaders(): Promise<Record<string, string>> {
  const token = await account?.accessToken();
  return token ? { authorization: `Bearer ${token}` } : {};
}

/** Whether the signed-in account may use test features. */
export function isTesterAccount(): boolean {
  return isDevBuild() || isSignedInAs(buildConfig.testerEmails);
}

/** Whether the Assistant is offered to the signed-in account whatever the test features are. */
export function isOwnerAccount(): boolean {
  return isSignedInAs(buildConfig.ownerEmails);
}

/**
 * Whether an address is one of the administrators'. It only decides what is offered: the backend asks for itself who
 * may see anything.
 */
export function isAdminEmail(email: string | null | undefined): boolean {
  return buildConfig.adminAccounts.includes(email?.trim().toLowerCase() ?? '');
}
