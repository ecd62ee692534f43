import { isOfflineError, PlanLeftError, QuotaError } from '#plan/calendar/google-access.ts';
import { isForgotten, type UnsentEvent } from './unsent-events.ts';

const retryMs = 3_000;
const longestRetryMs = 10 * 60_000;

/**
 * Sends a request again until it gets an answer, as long as the connection is the only problem, or Google was asked too
 * often. Then it waits longer each time. A series with many changed events needs as many requests.
 */
export async function sendPatiently<Answer>(
  request: () => Promise<Answer>,
  unsent: UnsentEvent,
): Promise<Answer> {
  let nextPause = retryMs;
  for (;;) {
    let pause = retryMs;
    try {
      return await request();
    } catch (error) {
      if (error instanceof QuotaError) {
        pause = nextPause;
        nextPause = Math.min(2 * pause, longestRetryMs);
      } else if (!isOfflineError(error)) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, pause));
    if (isForgotten(unsent)) throw new PlanLeftError();
  }
}
