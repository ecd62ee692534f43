import { withoutTail } from '#foundation/text.ts';
import type { ReminderRule } from '#plan/document/task-types.ts';
import { defaultReminderClock, reminderLabel } from '#plan/tasks/task-reminders.ts';
import type { UnderstoodPiece } from './phrase-passes.ts';
import { partsOfDay, plainWord, reminderPrefix } from './phrase-words.ts';
import { readDuration } from './phrases.ts';
import { type PhraseContext, type ReadLine, readPhrases } from './read-phrases.ts';

/** What a line says of a reminder. */
export interface TypedReminder {
  /** What is to be reminded of, with the time at its end. Empty if it isn't clear when. */
  line: string;
  piece: UnderstoodPiece;
  /** How long before, if the line says so. */
  rule?: ReminderRule;
}

/** A reminder such as "10 min before", "an hour earlier" or "the evening before". */
function readReminderRule(text: string): ReminderRule | null {
  const [, length = ''] = /^(?:the )?(.+?) (?:before|earlier|ahead|in advance)(?:hand)?$/.exec(text) ?? [];
  const minutesBefore = readDuration(length.replace(/^an? /, '1 '));
  if (minutesBefore) return { daysBefore: 0, at: 'start', minutesBefore };
  const [, amount = '1', unit = ''] = /^(?:(\d+|a) )?(day|week|evening|night)s?$/.exec(length) ?? [];
  const days = Number(amount.replace('a', '1')) * (unit === 'week' ? 7 : 1);
  return unit && days <= 366
    ? { daysBefore: days, at: partsOfDay.get(unit)?.time ?? defaultReminderClock }
    : null;
}

const mostTimeWords = 9;

/** What words say of when, if they say nothing else. */
function readTime(words: readonly string[], context: PhraseContext): ReadLine | null {
  const reading = words.length <= mostTimeWords ? readPhrases(['do', ...words], context) : null;
  return reading?.left.length === 1 && (reading.day ?? reading.start) ? reading : null;
}

/** A line with its time at the end: "tomorrow at 9 to call Jo" as "call Jo tomorrow at 9". Empty if it isn't clear when. */
function withTimeLast(line: string, context: PhraseContext): string {
  const words = line.split(/\s+/);
  for (let n = Math.min(words.length - 1, mostTimeWords); n > 0; n -= 1) {
    const time = words.slice(0, n);
    const rest = words.slice(/^(?:to|about|of|that)$/i.test(words[n] ?? '') ? n + 1 : n);
    // "In 2 hours and 30 minutes to fetch Jo" is not in 2 hours.
    if (rest.length && readTime(time, context))
      return /^and$/i.test(rest[0] ?? '') ? '' : [...rest, ...time].join(' ');
  }
  // "In march to call Jo", "10 min before the call"
  return /^(?:in|on|at|by|before|after|when|every|next|\d+ ?[a-z]+ before)\s/i.test(line) ? '' : line;
}

/** A reminder that is asked for at the start of a line: "remind me tomorrow at 9 to call Jo". */
function readStart(line: string, context: PhraseContext, readsDates: boolean): TypedReminder | null {
  const [opening = '', prefix = ''] = reminderPrefix.exec(line) ?? [];
  if (!prefix || opening.length >= line.length || context.kept.has(prefix.toLowerCase())) return null;
  const rest = line.slice(opening.length);
  const isNamed = !readsDates || /\s(?:to|about)\W*$/i.test(prefix);
  return { line: isNamed ? rest : withTimeLast(rest, context), piece: { label: 'reminder', from: prefix } };
}

const longestEnd = 80;
const endPattern = /(?<=\W)((?:and |with |set |an? ){0,3}(?:remind me|remind|reminder)) (\S.*)$/is;

/** A reminder that is asked for at the end of a line: "dentist friday 3pm, remind me an hour before". */
function readEnd(line: string, context: PhraseContext): TypedReminder | null {
  const [found = '', asked = '', when = ''] = endPattern.exec(line.slice(-longestEnd)) ?? [];
  const name = found && withoutTail(line.slice(0, -found.length), ' ,.;:–-');
  const from = `${asked} ${when}`;
  if (!name || context.kept.has(asked.toLowerCase()) || context.kept.has(from.toLowerCase())) return null;
  const rule = readReminderRule(when.toLowerCase().split(/\s+/).map(plainWord).join(' '));
  if (rule) {
    const label = `reminder ${reminderLabel({ remindAt: null, remindRule: rule }).toLowerCase()}`;
    return { line: name, piece: { label, from }, rule };
  }
  const time = / me$/i.test(asked) ? readTime(when.split(/\s+/), context) : null;
  if (!time) return null;
  const named = readPhrases(name.split(/\s+/), context);
  // "Bins on thursday, remind me on wednesday" names two times.
  const isOneTime = named && !named.start && !(named.day && time.saysDay);
  return { line: isOneTime ? `${name} ${when}` : '', piece: { label: 'reminder', from: asked } };
}

/** The reminder that a line asks for, if it does. Without dates, only its first words are read. */
export function readReminder(
  line: string,
  context: PhraseContext,
  readsDates: boolean,
): TypedReminder | null {
  return readStart(line, context, readsDates) ?? (readsDates ? readEnd(line, context) : null);
}

/** Whether it is clear from the other phrases of a line when a reminder is meant. */
export function isTimeOf({ line, rule }: TypedReminder, phrases: ReadLine | null): boolean {
  if (!line || !phrases) return false;
  return !rule || (rule.at === 'start' ? phrases.start : phrases.day) !== null;
}
