import type { ClockTime, DayKey, Impact } from '#foundation/basic-types.ts';
import {
  addDays,
  clockText,
  durationLabel,
  minutesNow,
  minutesOf,
  padClock,
  todayKey,
  weekdayOf,
} from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  exactDestinationRun,
  fileByKeyword,
  type ItemDestination,
  matchDestination,
} from './destinations.ts';
import type { PhraseContext, PhraseReading, UnderstoodPiece } from './phrase-passes.ts';
import { reminderPrefix, timeBeforeTask } from './phrase-words.ts';
import { nextWeekday, type TypedRepeat, unitMinutes } from './phrases.ts';
import { readPhrases } from './read-phrases.ts';

/** What a typed line says about a new task. */
export interface SmartAddResult {
  /** The line without the words that were understood. */
  title: string;
  scheduledFor: DayKey | null;
  scheduledStart: ClockTime | null;
  estimateMin: number | null;
  shortlisted: boolean;
  destination: ItemDestination | null;
  understood: UnderstoodPiece[];
  /** The name after a "#" that matches nothing in the plan. */
  unknownTag: string | null;
  impact: Impact | null;
  repeat: TypedRepeat | null;
  remind: boolean;
}

export interface TypedLineOptions {
  /** Words that the person wants to keep in the title, as chips named them. */
  keep?: readonly string[];
  /** Minutes after midnight now. */
  nowMin?: number;
  /** Read no dates, times and repeats. */
  noDates?: boolean;
  /** Leave words with "#" or "!" in the title. What is written before them is still read. */
  plainSigns?: boolean;
  /** The day from which something repeats if no day was typed; today unless given. */
  repeatsFrom?: DayKey | undefined;
}

/** What is read from typed lines, as the person has set it. */
export interface SmartAddPrefs {
  dates: boolean;
  keepDateWords: boolean;
  keywords: boolean;
}

/** The person's settings for typed lines. */
export function readSmartAddPrefs(plan: PlanDocument): SmartAddPrefs {
  const { dates, keepDateWords, keywords } = plan.settings.smartAdd ?? {};
  return { dates: dates !== false, keepDateWords: keepDateWords === true, keywords: keywords !== false };
}

/** Whether a line held more than a title. */
export function anythingUnderstood(result: SmartAddResult): boolean {
  return result.understood.length > 0 || result.unknownTag !== null;
}

const impactByLetter: Readonly<Record<string, Impact>> = { h: 'high', m: 'medium', l: 'low' };

function readImpact(word: string): Impact | null {
  if (word === '!!!') return 'high';
  if (word === '!!') return 'medium';
  const level = /^!(high|hi|h|medium|med|m|low|lo|l)$/i.exec(word)?.[1];
  return (level && impactByLetter[level.charAt(0).toLowerCase()]) || null;
}

function readEstimate(word: string): number | null {
  const parts = /^~(\d+(?:\.\d+)?|\.\d+)(h|hrs?|hours?|m|mins?|minutes?)?$/i.exec(word);
  const minutes = parts && unitMinutes(Number(parts[1]), parts[2] ?? '');
  return Number.isSafeInteger(minutes) ? minutes : null;
}

/** The words of a line without its signs, and what the signs said. */
interface WordPass {
  words: string[];
  pieces: UnderstoodPiece[];
  /** What stays in the title, such as "#" words that match nothing, each with the number of words before it. */
  aside: { word: string; at: number }[];
}

// A line with more of them was pasted, and means no places.
const mostDestinations = 20;

/** Takes the signs "!", "#" and "~" with their words out of a line, wherever they stand. */
function readSigns(
  plan: PlanDocument,
  line: string,
  kept: ReadonlySet<string>,
  result: SmartAddResult,
  plainSigns = false,
): WordPass {
  const typed = line.split(/\s+/);
  const keepsSigns = plainSigns || typed.filter((word) => word.startsWith('#')).length > mostDestinations;
  const words: string[] = [];
  const pieces: UnderstoodPiece[] = [];
  const aside: WordPass['aside'] = [];
  for (let at = 0; at < typed.length; at += 1) {
    const word = typed[at] ?? '';
    const understood = (label: string, from = word) => pieces.push({ label, from });
    const impact = readImpact(word);
    const estimate = readEstimate(word);
    if (keepsSigns && /^[#!]/.test(word)) {
      const length = exactDestinationRun(plan, typed, at)?.words ?? 1;
      aside.push({ word: typed.slice(at, at + length).join(' '), at: words.length });
      at += length - 1;
    } else if (kept.has(word.toLowerCase())) {
      words.push(word);
    } else if (impact) {
      result.impact = impact;
      understood(`${impact} impact`);
    } else if (word === '!') {
      result.shortlisted = true;
      understood('shortlisted');
    } else if (estimate !== null) {
      result.estimateMin = estimate;
      understood(durationLabel(estimate));
    } else if (word.length > 1 && word.startsWith('#')) {
      const run = exactDestinationRun(plan, typed, at);
      const from = run ? `#${run.text}` : word;
      const length = run?.words ?? 1;
      const destination = run?.dest ?? matchDestination(plan, word.slice(1));
      if (kept.has(from.toLowerCase())) {
        words.push(...typed.slice(at, at + length));
      } else if (destination) {
        result.destination = destination;
        understood(destination.name, from);
      } else {
        result.unknownTag = word.slice(1);
        aside.push({ word, at: words.length });
      }
      at += length - 1;
    } else {
      words.push(word);
    }
  }
  return { words, pieces, aside };
}

/** The first day of a repeat for which no day was typed. */
function firstDayOf({ days }: TypedRepeat, from: DayKey): DayKey {
  if (!days || days.includes(weekdayOf(from))) return from;
  return days.map((day) => nextWeekday(day, from)).sort()[0] ?? from;
}

const noon: ClockTime = '12:00';

// Until then, a bare hour is one of the night, if the line speaks of a night.
const nightEnd: ClockTime = '04:00';

/** Whether a clock time without am or pm is meant for the afternoon; `minutes` are those after noon or midnight. */
function isAfternoon(reading: PhraseReading, hour: number, minutes: number): boolean {
  if (reading.isNight && minutes < minutesOf(nightEnd)) return false;
  if (hour === 12) return true;
  if (reading.half) return reading.half === 'pm';
  const forToday = (reading.day ?? reading.today) === reading.today;
  if (forToday && reading.nowMin !== null && !reading.repeat) return minutes <= reading.nowMin;
  return hour <= 6;
}

/**
 * Whether a time is one of the morning after the day of the line: "saturday night at 1am"; "tonight at 2am", unless
 * that is still to come today; a time of the past night, "at 3am"; and after noon also "at 5am".
 */
function isNextMorning({ start, day, today, isNight, nowMin }: PhraseReading): boolean {
  if (!start || start >= noon) return false;
  if (day && day !== today) return isNight && start < nightEnd;
  if (nowMin === null || minutesOf(start) >= nowMin) return false;
  return isNight || (!day && (start < nightEnd || nowMin >= minutesOf(noon)));
}

/** The repeat of a line. "Every 2 weeks on tuesday" is two phrases, but stays on Tuesdays as "every tuesday" does. */
function repeatOnItsWeekday({ repeat, day, weekday }: PhraseReading): TypedRepeat | null {
  const isOnWeekday = day !== null && weekday === weekdayOf(day);
  return repeat?.unit === 'week' && !repeat.days && isOnWeekday ? { ...repeat, days: [weekday] } : repeat;
}

/** Decides what depends on the whole line: the day of a repeat, and the time that was meant. */
function settleDayAndTime(reading: PhraseReading, repeatsFrom: DayKey): void {
  reading.repeat = repeatOnItsWeekday(reading);
  if (reading.repeat) {
    reading.day ??= firstDayOf(reading.repeat, repeatsFrom);
    // "Every friday night" stays on fridays.
    if (reading.part) reading.isNight = false;
  }

  if (reading.clock) {
    const { hh, mm, piece } = reading.clock;
    const minutes = (hh % 12) * 60 + mm;
    reading.start = padClock(isAfternoon(reading, hh, minutes) ? minutes + 720 : minutes);
    piece.label = `at ${clockText(reading.start)}`;
  }
  if (reading.part) {
    const { time, isToday, piece } = reading.part;
    if (!reading.start) {
      reading.start = time;
      piece.label = `at ${clockText(time)}`;
    }
    if (isToday) piece.label = `today ${piece.label}`;
  }
}

/** Puts the time to be reminded behind the task, where phrases are read: "on friday to buy flowers". */
function taskBeforeTime(line: string, context: PhraseContext, result: SmartAddResult): string {
  const [, time, task] = timeBeforeTask.exec(line) ?? [];
  if (!time) return line;
  // Signs can stand anywhere. They are only left out here, and read with the whole line.
  const { words } = readSigns(context.plan, time, context.kept, { ...result });
  // Also "birthday card to Tom" begins like a time. A phrase is only read behind another word.
  const { left } = readPhrases(['task', ...words], context, null);
  return left.length === 1 ? `${task} ${time}` : line;
}

/** Puts what stays in the title back where it was. */
function titleOf(words: readonly string[], aside: WordPass['aside']): string {
  let from = 0;
  const parts = aside.flatMap(({ word, at }) => {
    const before = words.slice(from, at);
    from = Math.max(from, at);
    return [...before, word];
  });
  return [...parts, ...words.slice(from)].join(' ');
}

/**
 * Reads a line that a person typed for a new task, such as "call the plumber tomorrow at 7pm !high #Home".
 *
 * Signs are read anywhere in the line, dates and times at its end. Whatever fits no rule stays in the title.
 */
export function parseTypedLine(
  plan: PlanDocument,
  text: string,
  today: DayKey = todayKey(),
  options: TypedLineOptions = {},
): SmartAddResult {
  const prefs = readSmartAddPrefs(plan);
  const kept = new Set((options.keep ?? []).map((words) => words.toLowerCase()));
  const result: SmartAddResult = {
    title: text.trim(),
    scheduledFor: null,
    scheduledStart: null,
    estimateMin: null,
    shortlisted: false,
    destination: null,
    understood: [],
    unknownTag: null,
    impact: null,
    repeat: null,
    remind: false,
  };

  const context = {
    plan,
    today,
    kept,
    nowMin: options.nowMin ?? (today === todayKey() ? minutesNow() : null),
  };
  const [opening = '', prefix = ''] = reminderPrefix.exec(result.title) ?? [];
  const asked = result.title.slice(opening.length);
  if (prefix && asked && !kept.has(prefix.toLowerCase())) {
    result.remind = true;
    result.understood.push({ label: 'reminder', from: prefix });
    result.title = taskBeforeTime(asked, context, result);
  }
  if (!result.title) return result;

  const signs = readSigns(plan, result.title, kept, result, options.plainSigns);
  const readsDates = prefs.dates && !options.noDates;
  const reading = readPhrases(readsDates ? signs.words : [], context, result.estimateMin);
  const left = readsDates && !prefs.keepDateWords ? reading.left : signs.words;
  result.title = titleOf(left, signs.aside) || result.title;
  result.understood = [...reading.pieces, ...result.understood, ...signs.pieces];

  const filed = prefs.keywords && !result.destination ? fileByKeyword(plan, result.title, kept) : null;
  if (filed) {
    result.destination = filed.dest;
    result.understood.push({ label: filed.dest.name, from: filed.word });
  }

  settleDayAndTime(reading, options.repeatsFrom ?? today);
  const isNext = isNextMorning(reading);
  if (reading.start && !reading.day) {
    reading.day = today;
    result.understood.push({ label: isNext ? 'tomorrow' : 'today', from: '' });
  }
  if (isNext) reading.day = addDays(reading.day ?? today, 1);
  return {
    ...result,
    scheduledFor: reading.day,
    scheduledStart: reading.start,
    estimateMin: reading.estimateMin,
    repeat: reading.repeat,
  };
}
