import { accountHeaders } from '#cloud/account/account-access.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { GoogleServerLink } from './server-sign-in.ts';

/**
 * The link for renewing the access to Google through the application's server. It is stored in the plan, so every
 * device with the plan can use it.
 */
export function googleLinkIn(store: PlanStore): GoogleServerLink {
  return {
    plan: () => store.nameOfPlan(),
    load: () => store.data.settings.googleLink || null,
    save(googleLink) {
      if (googleLink !== (store.data.settings.googleLink ?? null)) store.updateSettings({ googleLink });
    },
    headers: accountHeaders,
  };
}
