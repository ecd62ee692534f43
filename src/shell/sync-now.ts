import type { ShellCore } from './shell-core.ts';

/** Syncs with the account and with Google, and shows a toast with the result. */
export async function syncNow({ sync, google, toast }: ShellCore): Promise<void> {
  await sync?.run().catch(() => {});
  await google?.syncNow().catch(() => {});
  if (sync) toast(sync.status.detail);
}
