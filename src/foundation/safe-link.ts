/**
 * The address when it may be opened as a link from outside text (http and https only), else none.
 * An address without a scheme is no link: it would be read as a page of the application.
 */
export function safeLink(address: string | null | undefined): string | undefined {
  try {
    const url = new URL(address ?? '');
    return url.protocol === 'https:' || url.protocol === 'http:' ? url.href : undefined;
  } catch {
    return undefined;
  }
}
