/** What to tell a person of a failure whose message or status is like this. */
export interface FailureWords {
  readonly message: RegExp;
  readonly status?: number;
  readonly text: string;
}

export const tooManyTries: FailureWords = {
  message: /rate limit|too many/i,
  status: 429,
  text: 'Too many tries. Wait a minute, then try again.',
};

export const outOfReach: FailureWords = {
  // Every browser has its own words for it.
  message: /failed to fetch|load failed|network|offline/i,
  text: 'Can’t reach Orvane. Check your connection.',
};

/** The message of whatever was thrown. */
export function failureMessage(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure ?? '');
}

/** Puts a failure into plain words: those of the first entry that fits, else the failure's own. */
export function wordFailure(failure: unknown, words: readonly FailureWords[]): string {
  const message = failureMessage(failure);
  const status = failure instanceof Error && 'status' in failure ? failure.status : 0;
  const known = words.find((each) => each.message.test(message) || (each.status && each.status === status));
  return known?.text ?? (message || 'That didn’t work.');
}
