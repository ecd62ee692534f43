import { apiUrl, readServerAnswer } from '#foundation/server-address.ts';

/** What a message is about; it is sent in this very word. */
export const feedbackKinds = ['Bug', 'Idea', 'Question', 'Other'] as const;
export type FeedbackKind = (typeof feedbackKinds)[number];

/** What a person writes to those who make the application. */
export interface Feedback {
  readonly kind: FeedbackKind;
  readonly message: string;
  /** Where an answer goes; may be empty. */
  readonly replyTo: string;
}

/** Sends a message, with the page that it was written on. It fails with the reason in words for the person. */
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
