import { cutText } from '#foundation/text.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';

/**
 * How long the texts of events from other calendars can be in a plan. Anybody can send an invitation or publish a
 * calendar, and a plan with much longer texts could no longer be opened.
 */
const longest = { title: 1_000, location: 1_000, description: 10_000 } as const;

type TextName = keyof typeof longest;

/** A text of an event from another calendar, as a plan keeps it. It ends with "…" if it was cut. */
export function shortEventText(name: TextName, text: string): string {
  return text.length > longest[name] ? `${cutText(text, longest[name] - 1)}…` : text;
}

/** An event from another calendar, or a change to one, with its texts as a plan keeps them. */
export function withShortTexts<Event extends Partial<Pick<CalendarEvent, TextName>>>(event: Event): Event {
  const cut: Partial<Record<TextName, string>> = {};
  for (const name of Object.keys(longest) as TextName[]) {
    const text = event[name] ?? '';
    if (text.length > longest[name]) cut[name] = shortEventText(name, text);
  }
  return Object.keys(cut).length > 0 ? { ...event, ...cut } : event;
}
