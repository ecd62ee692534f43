import { hueNumber } from '#foundation/hue-colours.ts';
import {
  calendarName,
  calendarSources,
  isLocalCalendarId,
  sourceShownIn,
} from '#plan/calendar/calendar-sources.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The hue of a calendar that has none. */
const calmHue = 190;

/** The colour of a calendar on a light or a dark widget, six hexadecimal digits after a #. */
export function calendarShade(hue: number | null | undefined, dark: boolean): string {
  const [saturation, lightness] = dark ? [0.7, 0.72] : [0.45, 0.45];
  const reach = saturation * Math.min(lightness, 1 - lightness);
  const turn = hueNumber(hue ?? calmHue) / 30;
  const channel = (start: number) => {
    const place = (((start + turn) % 12) + 12) % 12;
    const value = lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1));
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, '0');
  };
  return `#${channel(0)}${channel(8)}${channel(4)}`;
}

/** A calendar that widgets can show. */
export interface WidgetCalendar {
  id: string;
  name: string;
  /** On a light widget. */
  color: string;
  /** Whether it comes from outside the application. */
  google: boolean;
}

/** The calendars that widgets can show. */
export function widgetCalendars(plan: PlanDocument): WidgetCalendar[] {
  return calendarSources(plan)
    .filter((source) => sourceShownIn(source))
    .map((source) => ({
      id: source.id,
      name: calendarName(source),
      color: calendarShade(source.hue, false),
      google: !isLocalCalendarId(source.id),
    }));
}
