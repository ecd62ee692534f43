import { json, Refusal, type Routes, readJson } from './exchange.ts';

/** The push services of tests: the name that each has on the internet, and its address on this machine. */
const testServices = new Map<string, string>();

/**
 * The address on this machine for something that is pushed to the push service of a test; undefined for all other
 * services.
 */
export function testServiceAt(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined;
  const { origin, pathname } = new URL(address);
  const here = testServices.get(origin);
  return here && here + pathname;
}

/** Lets tests tell where their push service is, because no account can name an address of this machine. */
export const pushServiceRoutes: Routes = {
  'POST /stand-in/push-services': (call) => {
    const { origin, port } = readJson(call);
    if (typeof origin !== 'string' || !Number.isInteger(port)) {
      throw new Refusal(400, { message: 'Say which service answers at which port.' });
    }
    testServices.set(origin, `http://127.0.0.1:${port}`);
    return json({ ok: true });
  },
};
