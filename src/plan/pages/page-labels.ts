import { pageCatalog } from './page-catalog.ts';

/** The name of a built-in page, or the id of an unknown one. */
export function pageLabel(pageId: string): string {
  return pageCatalog.get(pageId)?.label ?? pageId;
}

/** What a built-in page is for, or nothing. */
export function pageBlurb(pageId: string): string {
  return pageCatalog.get(pageId)?.blurb ?? '';
}
