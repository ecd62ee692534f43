import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import type { ShellCore } from './shell-core.ts';

/** Syncs with the account, then with Google and with what is shared between people. */
export async function syncNow({ sync, google }: Pick<ShellCore, 'sync' | 'google'>): Promise<void> {
  await sync?.run().catch(() => {});
  await Promise.all([google?.syncNow().catch(() => {}), getShareEngine()?.run()]);
}
