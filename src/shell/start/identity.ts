import type { AccountSync } from '#cloud/engines.ts';
import type { ActorRef } from '#plan/document/history-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The person who uses the application, for history and comments. */
function personHere({ data }: Pick<PlanStore, 'data'>, sync: AccountSync | undefined): ActorRef {
  const email = sync?.email ?? sync?.storedEmail;
  const name = data.settings.displayName?.trim() || email?.split('@', 1)[0] || 'You';
  return { name, ...(email && { email }), ...(sync?.userId && { uid: sync.userId }) };
}

/** Tells the store who uses the application, now and whenever that changes. */
export function keepIdentity(store: PlanStore, sync: AccountSync | undefined): void {
  const tell = () => {
    store.me = personHere(store, sync);
  };
  store.subscribe(tell);
  tell();
}
