import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import { afterWrite } from './calendar-sync.ts';
import type { EventView } from './event-view.ts';

const answers: readonly (readonly [response: string, label: string])[] = [
  ['accepted', 'Yes'],
  ['declined', 'No'],
  ['tentative', 'Maybe'],
];

/** The buttons for answering an invitation. Null if the person wasn't invited by somebody else. */
export function replyRow({ store, event, leave }: EventView): HTMLElement | null {
  const { myResponse, organizer, sourceId } = event;
  if (!myResponse || organizer?.self) return null;
  const status = makeSpan('ep-soft');
  status.role = 'status';
  const answer = async (responseStatus: string) => {
    status.textContent = 'Sending…';
    try {
      const client = googleClient();
      const id = calendarEventId(event);
      const { attendees = [] } = await client.getEvent(sourceId, id);
      const answered = attendees.map((guest) => (guest.self ? { ...guest, responseStatus } : guest));
      await client.saveRaw(sourceId, id, { attendees: answered }, { notify: true });
    } catch (error) {
      status.textContent = googleErrorText(error);
      return;
    }
    leave();
    await afterWrite(store, sourceId);
  };
  const buttons = answers.map(([response, label]) => {
    const isOn = response === myResponse;
    const button = makeButton(isOn ? 'mini-btn on' : 'mini-btn', () => void answer(response), label);
    button.ariaPressed = String(isOn);
    return button;
  });
  return makeDiv('ep-reply', makeSpan('', 'Going?'), buttons, status);
}
