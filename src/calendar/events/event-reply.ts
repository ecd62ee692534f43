import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import { afterWrite } from './calendar-sync.ts';
import type { EventView } from './event-view.ts';
import { sendChanges } from './write-changes.ts';

const answers: readonly (readonly [response: string, label: string])[] = [
  ['accepted', 'Yes'],
  ['declined', 'No'],
  ['tentative', 'Maybe'],
];

/** The buttons for answering an invitation. Null if the person wasn't invited by somebody else. */
export function replyRow({ store, event, leave }: EventView): HTMLElement | null {
  const { myResponse: known, organizer, sourceId } = event;
  if (!known || organizer?.self) return null;
  const status = makeSpan('ep-soft');
  status.role = 'status';
  const answer = async (myResponse: string) => {
    status.textContent = 'Sending…';
    try {
      await sendChanges({ ...event }, { myResponse });
    } catch (error) {
      status.textContent = googleErrorText(error);
      return;
    }
    leave();
    await afterWrite(store, sourceId);
  };
  const buttons = answers.map(([response, label]) => {
    const isOn = response === known;
    const button = makeButton(isOn ? 'mini-btn on' : 'mini-btn', () => void answer(response), label);
    button.ariaPressed = String(isOn);
    return button;
  });
  return makeDiv('ep-reply wrap-row', makeSpan('', 'Going?'), buttons, status);
}
