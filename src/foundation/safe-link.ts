/**
 * Returns an address from outside if it is safe to open as a link, which means http or https. An address without a
 * scheme isn't accepted either, because the browser would take it for a page of this application.
 */
export function safeLink(address: string | null | undefined): string | undefined {
  try {
    const url = new URL(address ?? '');
    return url.protocol === 'https:' || url.protocol === 'http:' ? url.href : undefined;
  } catch {
    return undefined;
  }
}
