import type { AccountSync } from '#cloud/engines.ts';
import type { ActorRef } from '#plan/document/history-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Who uses the application, as history and comments name them. */
export function personHere({ data }: Pick<PlanStore, 'data'>, sync: AccountSync | undefined): ActorRef {
  const email = sync?.email ?? sync?.storedEmail;
  const name = data.settings.displayName?.trim() || email?.split('@', 1)[0] || 'You';
  return { name, ...(email && { email }), ...(sync?.userId && { uid: sync.userId }) };
}

/** Keeps the store told who uses the application, also after they sign in or change their name. */
export function keepIdentity(store: PlanStore, sync: AccountSync | undefined): void {
  const tell = () => {
    store.me = personHere(store, sync);
  };
  store.subscribe(tell);
  tell();
}
