const scopeAddress = 'https://www.googleapis.com/auth/';

/** The permissions that Google is asked for, each in the words of Google's own permission screen. */
export const googleScopeDescriptions: Readonly<Record<string, string>> = {
  [`${scopeAddress}calendar.events`]: 'View and edit events on your calendars',
  [`${scopeAddress}calendar.calendarlist.readonly`]: 'See the list of calendars you have',
  [`${scopeAddress}tasks`]: 'Create, edit and delete your tasks',
};

/** The permissions that are asked for together. */
export const googleScopes: readonly string[] = Object.keys(googleScopeDescriptions);

/** The permissions that a grant lacks. A grant that does not list its permissions counts as complete. */
export function missingGoogleScopes(granted: string | null | undefined): string[] {
  if (granted === null || granted === undefined) return [];
  const given = new Set(granted.split(/\s+/));
  return googleScopes.filter((scope) => !given.has(scope));
}

/** Only the person can give access again. This is no failure, but a reason to ask them. */
export class NeedsConsentError extends Error {
  override name = 'NeedsConsentError';

  constructor(message = 'Google needs you to connect again.') {
    super(message);
  }
}

/** The person left out permissions when they connected. */
export class ScopeError extends Error {
  override name = 'ScopeError';
  readonly missing: readonly string[];

  constructor(missing: readonly string[] = []) {
    const labels = missing.map((scope) => `“${googleScopeDescriptions[scope] ?? scope}”`).join(', ');
    const what = labels
      ? `Google didn’t grant everything Orvane needs: ${labels}.`
      : 'Google’s sign-in is missing a permission Orvane needs.';
    super(`${what} Press Connect again and tick every box on Google’s permission screen.`);
    this.missing = missing;
  }
}

/** The plan was replaced or disconnected while Google was being asked. */
export class PlanLeftError extends Error {
  override name = 'PlanLeftError';
}

/** Google Calendar no longer knows an event. */
export class EventGoneError extends Error {
  override name = 'EventGoneError';
}

/** Google refused a request because it was asked too often. The same request succeeds later. */
export class QuotaError extends Error {
  override name = 'QuotaError';
}

/** Google Tasks refused a request. */
export class GoogleTasksError extends Error {
  override name = 'GoogleTasksError';
  readonly status: number;

  constructor(message: string, status: number) {
    super(message);
    this.status = status;
  }
}

/** A linked Google list no longer exists. */
export class ListGoneError extends Error {
  override name = 'ListGoneError';

  constructor() {
    super('This Google list can no longer be found.');
  }
}

interface Refusal {
  message?: string;
  status?: string;
  details?: unknown;
  errors?: { reason?: string }[];
}

/**
 * The error that a refused response carries; undefined when it can't be read. The caller can still read the response.
 */
async function refusalOf(response: Response): Promise<Refusal | undefined> {
  const body = await response
    .clone()
    .json()
    .catch(() => undefined);
  return body?.error;
}

/** Whether Google refuses because the person did not give every permission. */
export async function isScopeRefusal(response: Response): Promise<boolean> {
  if (response.status !== 403) return false;
  const { message, status, details } = (await refusalOf(response)) ?? {};
  const text = [message, status, JSON.stringify(details)].join(' ');
  return /insufficient authentication scopes|access_token_scope_insufficient|insufficientpermissions/i.test(
    text,
  );
}

/** Whether Google refuses because it was asked too often. */
export async function isQuotaRefusal(response: Response): Promise<boolean> {
  if (response.status === 429) return true;
  if (response.status !== 403) return false;
  const { status, errors = [] } = (await refusalOf(response)) ?? {};
  const reasons = [status, ...errors.map(({ reason }) => reason)].join(' ');
  return /limits?Exceeded|quotaExceeded|RESOURCE_EXHAUSTED/i.test(reasons);
}

async function refusalText(response: Response, forbidden: string): Promise<string> {
  if (await isQuotaRefusal(response))
    return 'Google takes no more requests for now. Try again in a few minutes.';
  const message = (await refusalOf(response))?.message;
  if (response.status === 403) return message || forbidden;
  return `Google returned ${response.status}${message ? ` — ${message}` : ''}.`;
}

/** What to say about a failed response of Google Tasks. */
export function tasksErrorText(response: Response): Promise<string> {
  return refusalText(
    response,
    'Google refused. Usually the Tasks API is not enabled on the project, or the tasks scope is not on the consent screen.',
  );
}

/** What to say about a failed response of Google Calendar. */
export function calendarErrorText(response: Response): Promise<string> {
  return refusalText(
    response,
    'Google refused. Usually the Calendar API is not enabled on the project, or this account is not a test user on the consent screen.',
  );
}

/** What to say when Google Calendar refuses a change. */
export async function calendarWriteErrorText(response: Response): Promise<string> {
  if (response.status !== 403 || (await isQuotaRefusal(response))) return calendarErrorText(response);
  return 'Google refused the write. The usual cause is that the consent screen still only grants read access — see CALENDAR.md, step 1 — or that this calendar is one you can read but not write to.';
}

/** What to tell the person about a failed call to Google. */
export function googleErrorText(error: unknown): string {
  // A browser's own message about a broken connection helps nobody.
  if (error instanceof TypeError) return 'Google can’t be reached. Check your connection.';
  // The same goes for a parse error. It means that the answer is not from Google, but from a network that wants a
  // password first.
  const isReadable = error instanceof Error && !(error instanceof SyntaxError);
  return isReadable ? error.message : 'Google would not answer.';
}

/** Whether a call failed because there is no network. */
export function isOfflineError(error: unknown): boolean {
  return globalThis.navigator?.onLine === false || error instanceof TypeError;
}
