import type { ShellCore } from './shell-core.ts';

/** Syncs with the person's account and with Google, and draws what came. A failure shows in how syncing stands. */
export async function syncNow({ sync, google, rerender }: ShellCore): Promise<void> {
  await sync?.run().catch(() => {});
  await google?.syncNow().catch(() => {});
  rerender();
}
