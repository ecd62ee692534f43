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

/** The heading under which the history lists a time, or an empty string if the time is invalid. */
export function threadDayLabel(at: IsoTime): string {
  if (Number.isNaN(Date.parse(at))) return '';
  const day = dateKeyOf(at);
  if (isToday(day)) return 'Today';
  return day === addDays(todayKey(), -1) ? 'Yesterday' : shortDayOrYear(day);
}

/** The time of a comment or change, as short as possible: without the date for today. */
export function threadTimeLabel(at: IsoTime): string {
  // Always with its minutes: 9:00 AM
  const time = clockTextOfMoment(at).replace(/^(\d+) /, '$1:00 ');
  const day = threadDayLabel(at);
  if (!time || day === 'Today') return time;
  return day === 'Yesterday' ? `Yesterday ${time}` : `${day}, ${time}`;
}

/** The name of a person, with a badge if an AI app acted for them. */
export function actorLabel(actor: ActorRef): HTMLElement {
  const { ai, email } = actor;
  const badge =
    ai &&
    buildElement('span', { class: 'th-ai', title: `${ai}, an AI app${email ? ` on ${email}` : ''}` }, 'AI');
  return makeSpan('th-who', buildElement('b', null, actorName(actor)), badge);
}

/** The text of a comment, with highlighted mentions. */
export function mentionText(text: string): Child[] {
  return text
    .split(/(@[\p{L}\p{N}_.-]+)/u)
    .map((piece, index) => (index % 2 ? makeSpan('th-at', piece) : piece));
}
