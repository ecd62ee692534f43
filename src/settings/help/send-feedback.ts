import { apiUrl, readServerAnswer } from '#foundation/server-address.ts';

/** The kinds of feedback. They are sent as these words. */
export const feedbackKinds = ['Bug', 'Idea', 'Question', 'Other'] as const;
export type FeedbackKind = (typeof feedbackKinds)[number];

export interface Feedback {
  readonly kind: FeedbackKind;
  readonly message: string;
  /** The address for an answer. May be empty. */
  readonly replyTo: string;
}

/**
 * Sends feedback, together with the name of the current page. Throws an error whose message can be shown to the person.
 */
export async function sendFeedback(
  { kind, message, replyTo }: Feedback,
  token: string | null | undefined,
): Promise<void> {
  const response = await fetch(apiUrl('/api/feedback'), {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify({
      kind,
      message: message.trim(),
      replyTo: replyTo.trim(),
      page: location.hash || '#',
      host: location.host,
      agent: navigator.userAgent,
    }),
  });
  const answer = await readServerAnswer(response);
  if (response.ok && answer) return;
  const reason = answer?.error;
  throw new Error(typeof reason === 'string' && reason ? reason : `Could not send (${response.status})`);
}
