import { buildConfig } from '#foundation/build-settings.ts';
import { withoutTail } from '#foundation/text.ts';

/** The address of the hosted backend, and the public key that is sent with every request. */
export interface BackendSettings {
  readonly url: string;
  readonly anonKey: string;
}

/** The two forms of public keys: a signed token that starts with a JSON object, and the newer form. */
const keyForms = /^(eyJ[\w-]*\.[\w-]+\.[\w-]+|sb_publishable_[\w-]+)$/;

/** The backend of this build. Undefined if it isn't configured, so that the plan is only kept on the device. */
export function backendSettings(): BackendSettings | undefined {
  const url = withoutTail(buildConfig.backendUrl.trim(), '/');
  const anonKey = buildConfig.backendKey.trim();
  return /^https?:\/\/./i.test(url) && keyForms.test(anonKey) ? { url, anonKey } : undefined;
}
