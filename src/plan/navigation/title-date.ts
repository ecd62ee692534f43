import type { PlanSettings } from '#plan/document/settings-types.ts';

/** The key under which it is kept whether a page or an own view tells its date beside the title. */
export function titleDateKey(page: string, viewId?: string): string {
  return viewId ? `view:${viewId}` : page;
}

/** Whether the date stands beside a title; only on Today unless the person chose otherwise. */
export function showsTitleDate(settings: Pick<PlanSettings, 'titleDate'>, key: string): boolean {
  return settings.titleDate?.[key] ?? key === 'today';
}
