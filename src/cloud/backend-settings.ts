import { buildConfig } from '#foundation/build-settings.ts';

/** Where the hosted backend answers, and the public key that every request names. */
export interface BackendSettings {
  readonly url: string;
  readonly anonKey: string;
}

/** A signed token, whose first part is a JSON object, or the newer form of a public key. */
const keyForms = /^(eyJ[\w-]*\.[\w-]+\.[\w-]+|sb_publishable_[\w-]+)$/;

/** The backend of this build; none when it is not set up, and the plan then lives on the device alone. */
export function backendSettings(): BackendSettings | undefined {
  const url = buildConfig.backendUrl.trim().replace(/\/+$/, '');
  const anonKey = buildConfig.backendKey.trim();
  return /^https?:\/\/./i.test(url) && keyForms.test(anonKey) ? { url, anonKey } : undefined;
}
