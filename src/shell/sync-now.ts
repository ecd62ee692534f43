import type { ShellCore } from './shell-core.ts';

/** Syncs with the person's account and with Google, draws what came, and says how it went. */
export async function syncNow({ sync, google, rerender, toast }: ShellCore): Promise<void> {
  await sync?.run().catch(() => {});
  await google?.syncNow().catch(() => {});
  rerender();
  if (sync) toast(sync.status.detail);
}
