import { base64UrlText } from '#foundation/base64-url.ts';
import { cutText, foldSpaces } from '#foundation/text.ts';

/** An AI app that wants to be connected. */
export interface AskingApp {
  /** What it calls itself; nobody has checked that. */
  readonly name: string;
  /** The host to which the person is sent back. */
  readonly host: string;
}

const longestName = 60;

/** Schemes that run code or open files, and so must not be used as the address of an app. */
const unsafeSchemes: ReadonlySet<string> = new Set(['javascript:', 'data:', 'vbscript:', 'blob:', 'file:']);

/**
 * The address at which an AI app waits for the person; undefined when it is none, or unsafe. Apps may use their own
 * schemes.
 */
export function returnAddress(address: unknown): URL | undefined {
  if (typeof address !== 'string' || !URL.canParse(address)) return undefined;
  const url = new URL(address);
  return unsafeSchemes.has(url.protocol) ? undefined : url;
}

/** The name that an AI app has put into its client id, if there is one. */
function nameIn(clientId: unknown): string | undefined {
  const [, text] = /^c_(.+)$/.exec(String(clientId)) ?? [];
  if (!text) return undefined;
  try {
    const { n } = JSON.parse(base64UrlText(text));
    return typeof n === 'string' ? cutText(foldSpaces(n), longestName) : undefined;
  } catch {
    return undefined;
  }
}

/** The app that asks to be connected; undefined when its request can't be read. */
export function readConnectAsk(ask: string): AskingApp | undefined {
  try {
    const { r, c } = JSON.parse(base64UrlText(ask));
    const url = returnAddress(r);
    if (!url) return undefined;
    // The address of an app on this device may consist of a scheme only.
    const host = url.hostname || url.protocol.slice(0, -1);
    return { name: nameIn(c) || host, host };
  } catch {
    return undefined;
  }
}
