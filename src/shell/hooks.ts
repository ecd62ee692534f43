/** Shows a toast, optionally with a button, for as long as `isUseful` returns true. */
export type ToastHook = (text: string, label?: string, action?: () => void, isUseful?: () => boolean) => void;

/** The functions with which a screen uses the shell that has drawn it. */
export interface ShellHooks {
  /** Opens a page. `page` can also be a whole route such as "list?q=<id>". */
  go(page: string, query?: string): void;
  /** Opens a route such as "today" or "list?q=<id>". The query is encoded as in an address. */
  goRaw(route: string): void;
  toast: ToastHook;
}

/** Joins a page and its query to a route. */
export function routeText(page: string, query = ''): string {
  return query ? `${page}?q=${encodeURIComponent(query)}` : page;
}

/** Splits a route into the page and its query. */
export function parseRoute(route: string): { page: string; query: string } {
  const mark = '?q=';
  const at = route.indexOf(mark);
  return at < 0
    ? { page: route, query: '' }
    : { page: route.slice(0, at), query: decodeURIComponent(route.slice(at + mark.length)) };
}
