import type { ShellCore } from './shell-core.ts';

/** Syncs with the person's account and with Google, draws what came, and says how it went. */
export async function syncNow({ sync, google, toast }: ShellCore): Promise<void> {
  await sync?.run().catch(() => {});
  await google?.syncNow().catch(() => {});
  if (sync) toast(sync.status.detail);
}
