import { plural } from '#foundation/text.ts';

/** A unit for the time between a reminder and its event. */
export interface NoticeUnit {
  word: string;
  minutes: number;
}

const minute: NoticeUnit = { word: 'minute', minutes: 1 };

/** The units, the smallest first. */
export const noticeUnits: readonly NoticeUnit[] = [
  minute,
  { word: 'hour', minutes: 60 },
  { word: 'day', minutes: 1440 },
  { word: 'week', minutes: 10_080 },
];

/** The largest unit in which a time is a whole number. */
export function noticeUnitOf(minutes: number): NoticeUnit {
  return (minutes > 0 && noticeUnits.findLast((unit) => minutes % unit.minutes === 0)) || minute;
}

/** When a reminder of an event comes, in words. */
export function noticeText({ minutes, method }: { minutes: number; method: string }): string {
  const unit = noticeUnitOf(minutes);
  const count = minutes / unit.minutes;
  const when = minutes === 0 ? 'At its time' : `${plural(count, unit.word)} before`;
  return method === 'email' ? `${when}, as email` : when;
}
