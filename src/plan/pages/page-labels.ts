import { pageCatalog } from './page-catalog.ts';

/** What a built-in page is called; an unknown one by its id. */
export function pageLabel(pageId: string): string {
  return pageCatalog.get(pageId)?.label ?? pageId;
}

/** What a built-in page is for, or nothing. */
export function pageBlurb(pageId: string): string {
  return pageCatalog.get(pageId)?.blurb ?? '';
}
