import type { IsoTime } from '#foundation/basic-types.ts';
import {
  addDays,
  clockTextOfMoment,
  dateKeyOf,
  isToday,
  shortDayOrYear,
  todayKey,
} from '#foundation/dates.ts';
import { buildElement, type Child, makeSpan } from '#foundation/ui/element.ts';
import { actorName } from '#plan/changes/history.ts';
import type { ActorRef } from '#plan/document/history-types.ts';

/** The day of a moment as the history is grouped by it; nothing for what is no moment. */
export function threadDayLabel(at: IsoTime): string {
  if (Number.isNaN(Date.parse(at))) return '';
  const day = dateKeyOf(at);
  if (isToday(day)) return 'Today';
  return day === addDays(todayKey(), -1) ? 'Yesterday' : shortDayOrYear(day);
}

/** When something was said or done, as short as the day allows. */
export function threadTimeLabel(at: IsoTime): string {
  const time = clockTextOfMoment(at);
  const day = threadDayLabel(at);
  if (!time || day === 'Today') return time;
  return day === 'Yesterday' ? `Yesterday ${time}` : `${day}, ${time}`;
}

/** Who said or did something, and whether an AI app did it for them. */
export function actorLabel(actor: ActorRef): HTMLElement {
  const { ai, email } = actor;
  const badge =
    ai &&
    buildElement('span', { class: 'th-ai', title: `${ai}, an AI app${email ? ` on ${email}` : ''}` }, 'AI');
  return makeSpan('th-who', buildElement('b', null, actorName(actor)), badge);
}

/** A comment's text with the people whom it calls made visible. */
export function mentionText(text: string): Child[] {
  return text
    .split(/(@[\p{L}\p{N}_.-]+)/u)
    .map((piece, index) => (index % 2 ? makeSpan('th-at', piece) : piece));
}
