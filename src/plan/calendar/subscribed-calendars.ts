import { recordById } from '#foundation/records.ts';
import { plural } from '#foundation/text.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { icsSources } from './calendar-sources.ts';

/**
 * How many characters of one subscribed calendar a plan has room for. With more, the plan would be slow on every
 * device.
 */
export const roomForCalendar = 5_000_000;

/** What the person is told when a calendar is too large for a plan. */
export const calendarTooLarge = 'That calendar is too large.';

/** Whether a text can be the address of a published calendar. */
export function isCalendarAddress(text: string): boolean {
  return /^(https?|webcals?):\/\/[^\s.]*\.\S*$/i.test(text);
}

function hostOf(address: string): string | undefined {
  try {
    return new URL(address.replace(/^webcals?:/i, 'https:')).hostname;
  } catch {
    return undefined;
  }
}

/** Where a calendar comes from, in a few words. */
export function icsHostOf(address: string): string {
  return hostOf(address) || address.slice(0, 40);
}

const providers: readonly (readonly [host: RegExp, name: string])[] = [
  [/outlook|office365|(^|\.)live\.com$/, 'Outlook'],
  [/icloud/, 'iCloud'],
  [/google/, 'Google (link)'],
];

/** The name for a calendar to which its subscriber gave none. */
export function icsProviderName(address: string): string {
  const host = hostOf(address)?.toLowerCase() ?? '';
  const provider = providers.find(([known]) => known.test(host));
  return provider?.[1] ?? (host.replace(/^www\./, '') || 'Subscribed calendar');
}

/** The scope of the link that shows the tasks of every list. */
const allTasksScope = 'all';

/** What a private link can show: all tasks or those of one list. */
export interface FeedScope {
  id: string;
  label: string;
}

/** The scopes that can have a private link, and those that have one although their list is archived or gone. */
export function feedScopes({ lists, settings }: PlanDocument): FeedScope[] {
  const links = settings.calendarFeeds ?? {};
  const offered = lists.filter(({ id, archivedAt }) => !archivedAt || links[id]);
  const gone = Object.keys(links).filter((id) => id !== allTasksScope && !recordById(lists, id));
  return [
    { id: allTasksScope, label: 'All tasks' },
    ...offered.map(({ id, name }) => ({ id, label: name })),
    ...gone.map((id) => ({ id, label: 'A deleted list' })),
  ];
}

/** How many calendars the plan is subscribed to, and how many links show it elsewhere. */
export function calendarFeedsSummary(plan: PlanDocument): string {
  const subscribed = icsSources(plan).length;
  const links = Object.keys(plan.settings.calendarFeeds ?? {}).length;
  const parts = [subscribed > 0 && `${subscribed} subscribed`, links > 0 && `${plural(links, 'link')} on`];
  return parts.filter(Boolean).join(' · ') || 'None';
}
