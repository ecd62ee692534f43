/*
 * Shows the feedback form in a sheet, and a short thank-you sheet once the form reports that its
 * message was sent. Both sheets carry the same class, by which a call notices that one is already
 * open. The way to the guide closes the sheet before it leads on.
 */
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import type { FeedbackOptions } from '#shell/openers.ts';
import { feedbackForm, feedbackThanks } from './feedback-form.ts';
import { hasAllSteps, renderHowItWorks } from './how-it-works.ts';

const kind = 'fb-back';
const thanksMs = 2_500;

const mapIcon = 'M9 4 3.5 6.5v13L9 17l6 3 5.5-2.5v-13L15 7zM9 4v13M15 7v13';

const heading = (text: string) => buildElement('h2', null, text);

function openThanks(): void {
  // The button needs `close` before it exists; the arrow function reads it only when pressed,
  // after the next statement has set it.
  const button = makeButton('mini-btn', () => close(), 'Close');
  const close = openSheet({
    kind,
    head: heading('Sent'),
    body: [buildElement('p', null, feedbackThanks), makeDiv('key-sheet-foot', button)],
    focus: button,
  });
  setTimeout(close, thanksMs);
}

/** Opens a sheet with the feedback form. */
export function openFeedbackSheet({ email, token, help, guide }: FeedbackOptions): void {
  // The class of an open sheet blocks a second one, so two calls in a row leave a single form.
  if (document.querySelector(`.${kind}`)) return;
  const openGuide = () => {
    close();
    guide();
  };
  const form = feedbackForm({ email, token }, 6, () => {
    // The person may have closed the sheet in the meantime.
    if (form.isConnected) openThanks();
  });
  const close = openSheet({
    kind,
    head: heading('Help & feedback'),
    body: [
      makeButton('mini-btn fb-guide', openGuide, buildIcon(mapIcon, 16), 'Getting started'),
      makeDiv(
        'fb-columns',
        help && hasAllSteps() && renderHowItWorks(),
        makeDiv('', buildElement('h3', null, 'Send feedback'), form),
      ),
    ],
    focus: form.querySelector('textarea') ?? form,
  });
}
