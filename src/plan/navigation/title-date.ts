import type { PlanSettings } from '#plan/document/settings-types.ts';

/** The key of a page, or of one of the person's own views, in the setting for showing the date beside the title. */
export function titleDateKey(page: string, viewId?: string): string {
  return viewId ? `view:${viewId}` : page;
}

/** Whether the date is shown beside a title; only on Today unless the person chose otherwise. */
export function showsTitleDate(settings: Pick<PlanSettings, 'titleDate'>, key: string): boolean {
  return settings.titleDate?.[key] ?? key === 'today';
}
