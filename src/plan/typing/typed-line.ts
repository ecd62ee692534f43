import type { ClockTime, DayKey, Impact } from '#foundation/basic-types.ts';
import { addDays, durationLabel, minutesNow, todayKey } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { ReminderRule } from '#plan/document/task-types.ts';
import {
  exactDestinationRun,
  fileByKeyword,
  type ItemDestination,
  matchDestination,
} from './destinations.ts';
import type { UnderstoodPiece } from './phrase-passes.ts';
import { type TypedRepeat, unitMinutes } from './phrases.ts';
import { type PhraseContext, type ReadLine, readPhrases } from './read-phrases.ts';
import { readReminded, readReminder, reminderPiece } from './typed-reminder.ts';
import { findUnreadTime } from './unread-times.ts';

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
  /** The last day of an event of several days. */
  lastDay: DayKey | null;
  /** Whether an event is meant to fill its days. */
  allDay: boolean;
  /** Whether the line itself names a day. A repeat then keeps to that day. */
  saysDay: boolean;
  /** Whether the line says when in words that were only half understood. They all stay in the title. */
  isHalfRead: boolean;
  remind: boolean;
  /** How long before it is to remind, if the line says so. */
  remindRule: ReminderRule | null;
  /** Whether a task's title sounds as if it would ring, though the line sets no time: "take pill every 8 hours". */
  soundsTimed: boolean;
}

export interface TypedLineOptions {
  /** Words that the person wants to keep in the title, as chips named them. */
  keep?: readonly string[];
  /** Minutes after midnight now. */
  nowMin?: number;
  /** Read no dates, times and repeats. */
  noDates?: boolean;
  /**
   * The line names an event. It can last several days. Words with "#" or "!" stay in its title, and what is written
   * before them is still read.
   */
  forEvent?: boolean;
  /** The day from which something repeats if no day was typed; today unless given. */
  repeatsFrom?: DayKey | undefined;
  /** The day on which an event begins whose line only says until when; today unless given. */
  lastsFrom?: DayKey | undefined;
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
  forEvent = false,
): WordPass {
  const typed = line.split(/\s+/);
  const keepsSigns = forEvent || typed.filter((word) => word.startsWith('#')).length > mostDestinations;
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
    lastDay: null,
    allDay: false,
    saysDay: false,
    isHalfRead: false,
    remind: false,
    remindRule: null,
    soundsTimed: false,
  };
  if (!result.title) return result;

  const context: PhraseContext = {
    plan,
    today,
    kept,
    nowMin: options.nowMin ?? (today === todayKey() ? minutesNow() : null),
    kind: options.forEvent ? 'event' : 'task',
    repeatsFrom: options.repeatsFrom ?? today,
    lastsFrom: options.lastsFrom,
  };
  const readsDates = prefs.dates && !options.noDates;
  const reminder = readReminder(result.title, context, readsDates);
  const signs = readSigns(plan, reminder?.line ?? result.title, kept, result, options.forEvent);
  let phrases: ReadLine | null = null;
  if (reminder && readsDates) {
    const reminded = readReminded(signs.words, reminder, context, result.estimateMin);
    if (!reminded) {
      const keep = [...kept, reminder.from];
      const whole = parseTypedLine(plan, text, today, { ...options, keep, noDates: true });
      return { ...whole, ...(options.forEvent ? { isHalfRead: true } : { soundsTimed: true }) };
    }
    phrases = reminded.phrases;
    result.remindRule = reminded.rule;
  } else if (readsDates) {
    phrases = readPhrases(signs.words, context, result.estimateMin);
  }
  if (reminder) {
    result.remind = true;
    result.understood = [reminderPiece(reminder, result.remindRule)];
  }
  const left = prefs.keepDateWords || !phrases ? signs.words : phrases.left;
  result.title = titleOf(left, signs.aside) || result.title;
  result.understood = [...(phrases?.pieces ?? []), ...result.understood, ...signs.pieces];

  const filed = prefs.keywords && !result.destination ? fileByKeyword(plan, result.title, kept) : null;
  if (filed) {
    result.destination = filed.dest;
    result.understood.push({ label: filed.dest.name, from: filed.word });
  }

  // Whoever keeps a time as text knows that it doesn't ring.
  const unread = findUnreadTime(phrases?.left ?? signs.words)?.toLowerCase();
  const isKept = unread !== undefined && [...kept].some((words) => words.includes(unread));
  const canRing = reminder !== null || phrases?.start || options.forEvent;
  result.soundsTimed = prefs.dates && !canRing && unread !== undefined && !isKept;

  if (!phrases) return { ...result, isHalfRead: readsDates };
  const { day, start, lastDay, allDay, estimateMin, repeat, saysDay } = phrases;
  // "At midnight" means the next one, whatever day the line is typed for.
  const isNextMidnight = start === '00:00' && (!day || phrases.dayText === 'tonight');
  if (start && !day && !isNextMidnight) result.understood.push({ label: 'today', from: '' });
  return {
    ...result,
    scheduledFor: isNextMidnight ? addDays(today, 1) : (day ?? (start && today)),
    scheduledStart: start,
    estimateMin,
    repeat,
    lastDay,
    allDay,
    saysDay,
  };
}
