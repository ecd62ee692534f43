import type { ShellCore } from './shell-core.ts';

/** Syncs with the account and with Google. */
export async function syncNow({ sync, google }: ShellCore): Promise<void> {
  await sync?.run().catch(() => {});
  await google?.syncNow().catch(() => {});
}
