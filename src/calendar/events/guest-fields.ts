import { isEmailAddress } from '#foundation/text.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { whyNotInvited } from '#plan/calendar/event-draft.ts';
import type { EventGuest } from '#plan/calendar/event-form.ts';
import { meetLinkOf } from '#plan/calendar/google-event-fields.ts';
import { windowRow } from '#tasks/window/item-window.ts';
import { type EventFieldsView, namedCheck } from './fields-view.ts';

/**
 * Adds the guests whose addresses were typed. They can be separated by spaces, commas or semicolons, and have names
 * beside them. Also returns what can't be an address, but seems to be meant as one.
 */
function withTypedGuests(guests: readonly EventGuest[], typed: string) {
  const all = [...guests];
  const words = typed.split(/[\s,;]+/).filter(Boolean);
  for (const email of words.filter(isEmailAddress)) {
    const isThere = all.some((guest) => guest.email.toLowerCase() === email.toLowerCase());
    if (!isThere) all.push({ email });
  }
  const isName = (word: string) => !word.includes('@') && words.some(isEmailAddress);
  const wrong = words.filter((word) => !isEmailAddress(word) && !isName(word));
  return { guests: all, wrongGuests: wrong.join(' ') };
}

/** A dot that shows how a guest has answered. */
export function responseDot(response: string | undefined): HTMLElement {
  const answers: Readonly<Record<string, string>> = {
    accepted: 'Accepted',
    declined: 'Declined',
    tentative: 'Maybe',
  };
  const answer = answers[response ?? ''] ?? 'No answer yet';
  return buildElement('span', {
    class: 'ev-answer',
    role: 'img',
    title: answer,
    'aria-label': answer,
    dataset: { answer: response ?? 'needsAction' },
  });
}

/** The guests of an event, and whether they are notified of changes. */
export function guestRow({ draft, change, set }: EventFieldsView): HTMLElement {
  const { guests } = draft.form;
  const problem = whyNotInvited(draft);
  const lines = guests.map((guest) => {
    const { email, raw } = guest;
    const name = raw?.displayName;
    const remove = () => change({ guests: draft.form.guests.filter((other) => other !== guest) });
    return makeDiv(
      'ev-guest',
      responseDot(raw?.responseStatus),
      makeSpan('one-line', name ? `${name} <${email}>` : email),
      raw?.organizer && makeSpan('ev-tag', 'organizer'),
      removeButton(`Remove ${email}`, remove),
    );
  });
  const field = textInput('Add guests (email)', draft.wrongGuests);
  field.ariaLabel = 'Add guests';
  field.inputMode = 'email';
  const take = () => {
    if (field.value === (draft.wrongGuests ?? '')) return;
    const { guests, wrongGuests } = withTypedGuests(draft.form.guests, field.value);
    field.value = wrongGuests;
    set({ form: { ...draft.form, guests }, wrongGuests });
  };
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== ',')) return;
    event.preventDefault();
    take();
  });
  field.addEventListener('blur', take);
  return windowRow('Guests', [
    lines,
    field,
    problem && buildElement('p', { class: 'name-error', role: 'alert' }, problem),
    guests.length > 0 && namedCheck('Email guests', draft.tellsGuests, (tellsGuests) => set({ tellsGuests })),
  ]);
}

/** The video meeting of an event. Null in the plan's own calendar, which can't create any. */
export function videoRow({ draft, change }: EventFieldsView): HTMLElement | null {
  const { stored, calendarId, form } = draft;
  const link = stored && meetLinkOf(stored);
  if (link) {
    const meeting = buildElement(
      'a',
      { class: 'ev-link', href: link, target: '_blank', rel: 'noopener' },
      link,
    );
    return windowRow('Video', meeting);
  }
  if (isLocalCalendarId(calendarId)) return null;
  return windowRow(
    'Video',
    namedCheck('Add Google Meet', form.addMeet, (addMeet) => change({ addMeet })),
  );
}
