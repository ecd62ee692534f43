import { accountHeaders } from '#cloud/account-access.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { GoogleServerLink } from './server-sign-in.ts';

/** The link to the application's server for Google that lies in a plan: every device with the plan can renew access. */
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
