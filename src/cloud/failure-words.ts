/** A message for people, and which errors it is for. */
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
  // Every browser has its own message for a failed connection.
  message: /failed to fetch|load failed|network|offline/i,
  text: 'Can’t reach Orvane. Check your connection.',
};

/** The message of an error of any type. */
export function failureMessage(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure ?? '');
}

/** Returns a plain message for an error: that of the first matching entry, otherwise the error's own message. */
export function wordFailure(failure: unknown, words: readonly FailureWords[]): string {
  const message = failureMessage(failure);
  const status = failure instanceof Error && 'status' in failure ? failure.status : 0;
  const known = words.find((each) => each.message.test(message) || (each.status && each.status === status));
  return known?.text ?? (message || 'That didn’t work.');
}
