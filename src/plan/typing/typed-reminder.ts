import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, addMonths, clockText, daysBetween, minutesOf, padClock } from '#foundation/dates.ts';
import { withoutTail } from '#foundation/text.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { ReminderRule } from '#plan/document/task-types.ts';
import { defaultReminderClock, reminderLabel } from '#plan/tasks/task-reminders.ts';
import { readLongest, type UnderstoodPiece } from './phrase-passes.ts';
import { partsOfDay, plainWord, reminderPrefix, timeOfPart, weekdayWords } from './phrase-words.ts';
import { readClockPhrase, readLength } from './phrases.ts';
import { type PhraseContext, type ReadLine, readPhrases } from './read-phrases.ts';
import { namesTime } from './unread-times.ts';

/** A reminder that a line asks for. */
export interface TypedReminder {
  /** What is to be reminded of, perhaps with a time of its own. Empty if it isn't clear when to remind. */
  line: string;
  /** The words that ask for it. */
  from: string;
  /** When to remind, if the line says so apart from what it is about: "tomorrow at 9", "an hour before". */
  when: string;
  /** Whether that stands in front, as in "remind me tomorrow to call Jo". */
  isFirst: boolean;
}

/** What is to be reminded of, with its time, and how long before, if the line says so. */
export interface RemindedLine {
  phrases: ReadLine;
  rule: ReminderRule | null;
}

/** The chip of a reminder, whose words can be kept as text. */
export function reminderPiece({ from, when }: TypedReminder, rule: ReminderRule | null): UnderstoodPiece {
  if (!rule) return { label: 'reminder', from };
  const words = reminderLabel({ remindAt: null, remindRule: rule }).toLowerCase();
  return { label: `reminder ${words}`, from: `${from} ${when}`.trim() };
}

const plainText = (text: string) => text.split(/\s+/).map(plainWord).join(' ');

/** A reminder such as "10 min before", "an hour earlier" or "the day before at 6pm", for something on `day`. */
function readBefore(text: string, day: DayKey | null, plan: PlanDocument): ReminderRule | null {
  const [, length = '', clock] =
    /^(.+?) (?:before|earlier|ahead|in advance)(?:hand)?(?: at (.+))?$/.exec(plainText(text)) ?? [];
  const minutesBefore = clock ? null : readLength(length);
  if (minutesBefore) return { daysBefore: 0, at: 'start', minutesBefore };
  const [, digits = '', unit = ''] =
    /^(?:(\d+|an?|the) )?(day|week|month|evening|night)s?$/.exec(length) ?? [];
  const amount = Number(digits) || 1;
  const days =
    unit === 'month' ? day && daysBetween(addMonths(day, -amount), day) : amount * (unit === 'week' ? 7 : 1);
  const part = partsOfDay.get(unit);
  const typed = clock ? readClockPhrase(['at', ...clock.split(' ')]) : null;
  if (!unit || !days || days > 366 || (clock && typed?.n !== clock.split(' ').length)) return null;
  if (!typed) return { daysBefore: days, at: part ? timeOfPart(part, plan) : defaultReminderClock };
  const isLater = typed.ambiguous && (part !== undefined || typed.hh <= 6);
  return { daysBefore: days, at: padClock(typed.hh * 60 + typed.mm + (isLater ? 720 : 0)) };
}

const mostTimeWords = 9;

/** What words say of when, if they say nothing else. `title` is what they belong to. */
function readTime(text: string, context: PhraseContext, title: readonly string[] = []): ReadLine | null {
  const words = text.split(/\s+/);
  const reading = words.length <= mostTimeWords ? readPhrases(['do', ...words], { ...context, title }) : null;
  return reading?.left.length === 1 && (reading.day ?? reading.start) ? reading : null;
}

// "Remind me later to stretch", "in march to call Jo", "when I'm home to feed the fish"
const opensUnread =
  /^(?:in|on|at|by|for|before|after|until|till|twice|as|when|while|once|if|every|each|next|later|soon|again|hourly|first thing|.{1,20} before)(?:\s|$)/i;
// "In 2 hours and 30 seconds" is not in 2 hours, and "in 2 or 3 days" in neither.
const goesOn = /^(?:and|or|not|before|after|past|till?|until|except|if|unless|time|&|\d.*)$/i;

/** A reminder that is asked for at the start of a line: "remind me tomorrow at 9 to call Jo". */
function readStart(line: string, context: PhraseContext, readsDates: boolean): TypedReminder | null {
  const [opening = '', from = ''] = reminderPrefix.exec(line) ?? [];
  if (!from || opening.length >= line.length) return null;
  const rest = line.slice(opening.length);
  const found = { from, isFirst: true };
  if (!readsDates || /\s(?:to|about|of|that)\W*$/i.test(from)) return { ...found, line: rest, when: '' };
  const words = rest.split(/\s+/);
  for (let n = Math.min(words.length - 1, mostTimeWords); n > 0; n -= 1) {
    const when = words.slice(0, n).join(' ');
    const isOpened = /^(?:to|about|of|that|for|[-–])$/i.test(words[n] ?? '');
    const name = words.slice(isOpened ? n + 1 : n);
    const [first = ''] = name;
    if (!first || !readTime(when, context)) continue;
    const isHalf = isOpened ? /^\d+$/.test(first) : goesOn.test(plainWord(first));
    return { ...found, line: isHalf ? '' : name.join(' '), when };
  }
  // "An hour before dinner at 7pm"
  const [, when = '', name = ''] = /^(.{1,30}? before) (?:the )?(.+)$/i.exec(rest) ?? [];
  if (readBefore(when, context.today, context.plan) && !/^to\s/i.test(name) && !opensUnread.test(name)) {
    return { ...found, line: name, when };
  }
  // "The first of every month to bill clients", but not "train to Leeds at 9"
  const own = readPhrases(
    words.filter((word) => !/^[#!~]/.test(word)),
    context,
  );
  const namesMoment = words.slice(1, mostTimeWords).includes('to') && !own?.day && !own?.start;
  return { ...found, line: namesMoment || opensUnread.test(rest) ? '' : rest, when: '' };
}

const longestEnd = 80;
const endPattern = /(?<=\W)((?:and |with |set |an? ){0,3}(?:remind me|remind|reminder))(?: (\S.*))?$/is;

function endsInPhrase(name: string, context: PhraseContext): boolean {
  const last = readPhrases(name.split(' '), context)?.pieces.at(-1)?.from;
  return last !== undefined && name.endsWith(last);
}

/** A reminder at the end of a line: "dentist friday 3pm, remind me an hour before", also without "remind me". */
function readEnd(typed: string, context: PhraseContext): TypedReminder | null {
  const line = withoutTail(typed.replace(/\s+/g, ' '), ' .!)');
  const end = line.slice(-longestEnd);
  const before = / before$/i.test(end)
    ? readLongest(end.split(/[ (]/), (text) => readBefore(text, context.today, context.plan))?.text
    : undefined;
  const [found = '', from = '', when = ''] = endPattern.exec(end) ?? (before ? [before, '', before] : []);
  const name = found && withoutTail(line.slice(0, -found.length), ' ,.;:–-(');
  // "Ask Jo to remind me tomorrow"
  if (!name || / (?:to|will|can|should|must|please)$/i.test(name)) return null;
  const isAsked = !from || / me$/i.test(from);
  // "Take pill at 9pm remind me", "train friday 14:05, an hour before"
  const isClear =
    isAsked && (!from || !when)
      ? endsInPhrase(name, context)
      : (readBefore(when, context.today, context.plan) ?? (isAsked && readTime(when, context)));
  return isClear ? { line: name, from, when, isFirst: false } : null;
}

/** The reminder that a line asks for, if it does. Without dates, only its first words are read. */
export function readReminder(
  line: string,
  context: PhraseContext,
  readsDates: boolean,
): TypedReminder | null {
  const found = readStart(line, context, readsDates) ?? (readsDates ? readEnd(line, context) : null);
  const isKept =
    found &&
    [found.from, `${found.from} ${found.when}`.trim()].some((text) => context.kept.has(text.toLowerCase()));
  return isKept ? null : found;
}

/** Gives what is to be reminded of tonight its time. */
function settleTonight(reading: ReadLine): ReadLine {
  const night = partsOfDay.get('night')?.time;
  const piece = reading.pieces.find(({ from }) => plainWord(from) === 'tonight');
  if (reading.start || !piece || !night || (reading.nowMin ?? 0) >= minutesOf(night)) return reading;
  piece.label += ` at ${clockText(night)}`;
  return { ...reading, start: night };
}

/** How something reminds at another time than its own: "dentist at 3, remind me at 2". Null if that comes later. */
function readOtherTime(own: ReadLine, time: ReadLine): ReminderRule | null {
  if (time.repeat) return null;
  const day = own.day ?? own.today;
  // "Dentist friday 3pm, remind me in the morning" is for that morning.
  const isSameDay = !time.saysDay || (!time.dayText && /^(?:at|in) /i.test(time.part?.piece.from ?? ''));
  let on = (!isSameDay && time.day) || day;
  // On a Wednesday, "bins thursday, remind me wednesday" means today.
  if (on > day && weekdayWords.has(time.dayText)) on = addDays(on, -7);
  let at = time.start ?? defaultReminderClock;
  if (on === day && own.start && time.clock && !time.half) {
    // "Dinner at 9, remind me at 8" is meant for the same half of the day.
    const typed = time.clock.hh * 60 + time.clock.mm;
    const isLater = typed + 720 <= minutesOf(own.start);
    if (!isLater && on === own.today && typed <= (own.nowMin ?? 0)) return null;
    at = padClock(isLater ? typed + 720 : typed);
  }
  const isAhead = on >= own.today && `${on}T${at}` <= `${day}T${own.start ?? '23:59'}`;
  return isAhead ? { daysBefore: daysBetween(on, day), at } : null;
}

/**
 * Reads what is to be reminded of, and when. Null if that isn't clear: nobody is reminded at a time that was only half
 * understood.
 */
export function readReminded(
  words: readonly string[],
  { line, when, isFirst }: TypedReminder,
  context: PhraseContext,
  estimateMin: number | null,
): RemindedLine | null {
  if (!line) return null;
  const own = readPhrases(words, context, estimateMin);
  if (!when) {
    const isClear = own && (own.start ?? !namesTime(own.left));
    return isClear ? { phrases: settleTonight(own), rule: null } : null;
  }
  const before = readBefore(when, own?.day ?? context.today, context.plan);
  if (before) {
    const base = before.at === 'start' ? own?.start : own?.day;
    return own && base ? { phrases: own, rule: before } : null;
  }
  const found = readTime(when, context, words);
  if (!found) return null;
  const time = settleTonight(found);
  const saysClock = found.start !== null && found.start !== found.part?.time;
  const isOtherTime = own?.start && (saysClock || !isFirst);
  const isOtherDay = (own?.saysDay || own?.repeat?.days) && found.saysDay;
  if (own && !isOtherTime && !isOtherDay) {
    // "Remind me tomorrow to call Jo at 3" names one time.
    const phrases = readPhrases([...words, ...when.split(/\s+/)], context, estimateMin);
    if (own.day ?? own.start ?? (!found.start && phrases?.start)) {
      return phrases && { phrases: settleTonight(phrases), rule: null };
    }
    const pieces = [...own.pieces, ...time.pieces];
    return { phrases: { ...time, pieces, left: own.left, estimateMin: own.estimateMin }, rule: null };
  }
  // "Remind me tonight to pack for tomorrow": what is to be done then keeps its words.
  if (isFirst) return { phrases: { ...time, left: [...words], estimateMin }, rule: null };
  const rule = own && readOtherTime(own, time);
  return rule && { phrases: own, rule };
}
