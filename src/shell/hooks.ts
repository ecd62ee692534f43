/** Shows a message, with one thing to do about it if wanted. */
export type ToastHook = (text: string, label?: string, action?: () => void) => void;

/** Through these a screen reaches back into the shell that drew it. */
export interface ShellHooks {
  /** Opens a page; a route written "<page>?q=<query>" does as well. */
  go(page: string, query?: string): void;
  /** Opens a route written "<page>" or "<page>?q=<query>", the query encoded as in an address. */
  goRaw(route: string): void;
  toast: ToastHook;
}

/** Writes a page and its query as they stand in the address. */
export function routeText(page: string, query = ''): string {
  return query ? `${page}?q=${encodeURIComponent(query)}` : page;
}

/** Reads a page and its query from a written route. */
export function parseRoute(route: string): { page: string; query: string } {
  const mark = '?q=';
  const at = route.indexOf(mark);
  return at < 0
    ? { page: route, query: '' }
    : { page: route.slice(0, at), query: decodeURIComponent(route.slice(at + mark.length)) };
}
