import { expect, vi } from 'vitest';
import { SupabaseError } from '#cloud/backend-error.ts';
import { ShareEngine } from '#cloud/sharing/share-engine.ts';
import type { ShareAccount } from '#cloud/sharing/shares-on-device.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { RunningStandIn } from '../../backend/local/start.ts';
import { makeStore } from './stores.ts';
import { Visitor } from './visitor.ts';

/** The account of somebody who uses the stand-in. Their plan always counts as synced. */
function accountOf(visitor: Visitor): ShareAccount {
  return {
    configured: true,
    storedUserId: visitor.id,
    storedEmail: visitor.email,
    status: { state: 'synced' },
    run: async () => {},
    accessToken: async () => undefined,
    async rest(method, path, body, prefer) {
      const request = visitor.ask(method, `/rest/v1/${path}`, body, { ...(prefer && { prefer }) });
      const { status, body: answer } = await request.catch(() => {
        throw new SupabaseError('Failed to fetch', 0);
      });
      if (status >= 400) throw new SupabaseError(answer?.message ?? 'refused', status);
      return answer || null;
    },
  };
}

/** Somebody at a device who shares with others. */
export interface Sharer {
  readonly visitor: Visitor;
  readonly store: PlanStore;
  readonly account: ShareAccount;
  readonly engine: ShareEngine;
}

/** Opens the application on a device that doesn't know of any shares yet. */
export function openSharer(visitor: Visitor, store = makeStore()): Sharer {
  const account = accountOf(visitor);
  return { visitor, store, account, engine: new ShareEngine(store, account) };
}

let people = 0;

/** A new person with a device. */
export async function newSharer(standIn: RunningStandIn, name: string, store?: PlanStore): Promise<Sharer> {
  return openSharer(await Visitor.arrive(standIn, `${name}-${++people}@example.com`), store);
}

/** Syncs the shares of these people, one after the other. */
export async function passes(...people: Sharer[]): Promise<void> {
  for (const { engine } of people) {
    // Creating a share starts a sync by itself.
    await vi.waitFor(async () => {
      await engine.run();
      expect(engine.isRunning).toBe(false);
    });
  }
}
