import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  clockRange,
  clockText,
  dateRangeLabel,
  padClock,
  weekdayOf,
  yearIfFar,
} from '#foundation/dates.ts';
import { withoutTail } from '#foundation/text.ts';
import { tooLongText } from '#plan/calendar/own-events.ts';
import { firstRepeatDayFrom, isRepeatDay } from '#plan/tasks/repeat-rules.ts';
import { isInComingMonths } from './day-phrases.ts';
import {
  canEndPhrase,
  endsInDay,
  findPhrase,
  isWeekRange,
  numbered,
  type PhraseReading,
} from './phrase-passes.ts';
import {
  danglingEnd,
  dayWordGuards,
  monthWords,
  plainWord,
  weekdayOfWord,
  weekdayWords,
  yearlyDayWords,
} from './phrase-words.ts';

/** What is known before a line is read. */
export type PhraseContext = Pick<PhraseReading, 'plan' | 'today' | 'nowMin' | 'kind' | 'kept' | 'title'> & {
  /** The day from which something repeats if no day was typed. */
  repeatsFrom: DayKey;
  /** The day on which an event begins whose line only says until when; today unless given. */
  lastsFrom?: DayKey | undefined;
};

/** The phrases at the end of a line, and the words before them. */
export interface ReadLine extends PhraseReading {
  left: string[];
  /** Whether the line itself names a day. */
  saysDay: boolean;
}

/** No phrase and what introduces it has more words. Only so many are looked at, however long a pasted line is. */
export const mostWords = 12;

/** Words that need what follows them: a phrase after one of them is only half of what was meant. */
const joining: ReadonlySet<string> = new Set(
  (
    'every each other alternate of and & or but to until till til through from after since starting than except between not never ' +
    "is are was were if whether onwards moved use best what's whats " +
    'about re vs all within under ' +
    // A time in another zone
    'gmt utc bst cet cest est edt cst cdt mst mdt pst pdt'
  ).split(' '),
);

// "Watch The Day After Tomorrow", "learn Manic Monday"
const titledWork = /^(?:(?:start|finish|keep) )?(?:watch|read|listen to|learn|play|sing|stream)(?:ing)?\b/i;

const isCapitalised = (text = '') => /^\p{Lu}.*\p{Ll}/u.test(text);

const longestWord = 30;

/** A word as it is read, without punctuation around it. In "23.10." the last period belongs to the date, in "8.30." not. */
function withoutStop(word: string): string {
  // What is longer was pasted, and is no word of a phrase.
  if (word.length > longestWord) return '';
  const date = /^((?:\S+[-–])?\d\d?\.(?:0?[1-9]|1[0-2])\.)[.,;:!?]*$/.exec(word)?.[1];
  return date ?? withoutTail(word, '.,;:!?').replace(/^\((.+)\)$/, '$1');
}

/** A word of the line as the passes compare it. A guard counts only for what follows directly: "in black, fri 7pm". */
function readAs(word: string): string {
  const plain = plainWord(withoutStop(word));
  return dayWordGuards.has(plain) && /[,;:]$/.test(word) ? '' : plain;
}

/** Whether the line ends in words that the person wants to keep. Then everything up to there stays as text. */
function endsInKept(typed: readonly string[], kept: ReadonlySet<string>): boolean {
  const before = typed.slice(-mostWords, -1).join(' ');
  const last = typed.at(-1) ?? '';
  const endings = kept.size
    ? [last, withoutStop(last)].map((word) => ` ${before} ${word}`.toLowerCase())
    : [];
  return endings.some((line) => [...kept].some((text) => line.endsWith(` ${text}`)));
}

/** Removes what introduced a phrase from the end of the words before it, and returns it. One word always stays. */
function dropOpener(typed: string[], openers: RegExp | undefined): string {
  const before = typed
    .slice(Math.max(1, typed.length - 3))
    .map(plainWord)
    .join(' ');
  const opener = openers?.exec(before)?.[0].trim() ?? '';
  if (opener) typed.splice(-opener.split(' ').length);
  return opener;
}

const timeNouns =
  '(?:h(?:ou)?r|min(?:ute)?|day|week|month|year|quarter|morning|afternoon|evening|night|weekday|weekend|spring|summer|autumn|fall|winter|term(?:[ -]time)?|season|holiday)s?';
const endsInTime = new RegExp(`\\b${timeNouns}$`, 'i');
const unreadRepeat = new RegExp(
  `\\b(?:every|each|per|once|twice|times)\\b(?: \\S+){0,2} ${timeNouns}$|(?:\\d ?x|twice|times)$|` +
    // "Fortnightly", "one evening", "check oil week on saturday"
    `(?:dai|week|fortnight|month|quarter|year|annual)ly$|\\b(?:one|some|any) ${timeNouns}$|(?<!\\blast )\\bweek$|\\d (?:day|night)s$`,
);

/** Whether words that stay in the title say when, too, so that the phrases after them are only a part of it. */
function saysMore(left: readonly string[], reading: PhraseReading): boolean {
  const words = left.slice(-4).map((word) => withoutStop(word.toLowerCase()));
  if (unreadRepeat.test(words.join(' ')) || joining.has(words.at(-1) ?? '')) return true;
  const namesWeekday = weekdayWords.has(words.at(-1) ?? '') && !dayWordGuards.has(words.at(-2) ?? '');
  return namesWeekday && reading.dayText.includes(' ');
}

const eveningNames =
  /\b(?:dinner|supper|table|date w(?:ith)?|drinks|pub|evening|night|party|film|movie|cinema|theatre|theater|concert|gig|quiz|choir|book club|recital|poetry|show)\b/i;
const journeyNames = /\b(?:flight|fly|train|coach|bus|ferry|airport)\b/i;

/** The latest hour that means the afternoon for what a title names: "dinner at 8" is later than "breakfast at 8". */
function latestAfternoonHour(title: readonly string[], kind: PhraseReading['kind']): number {
  const words = title.slice(0, mostWords).map(plainWord).join(' ');
  if (eveningNames.test(words)) return 9;
  if (journeyNames.test(words)) return 4;
  if (/\b(?:breakfast|morning|wake|(?:get|be) up|before work|alarm)\b/i.test(words)) return 0;
  // People get up for work and sport, but few events begin at 7 in the morning.
  return kind === 'event' ? 7 : 6;
}

/** Whether a clock time without am or pm is meant for the afternoon. */
function isAfternoon(
  reading: PhraseReading,
  hour: number,
  minutes: number,
  title: readonly string[],
): boolean {
  if (reading.half) return reading.half === 'pm';
  const latest = latestAfternoonHour(title, reading.kind);
  const isEvening = latest > 7;
  const forToday = (reading.day ?? reading.today) === reading.today;
  if (forToday && reading.nowMin !== null && !reading.repeat) {
    const end = minutes + (reading.clock?.minutes ?? 0);
    return end <= reading.nowMin || (isEvening && hour <= latest);
  }
  // "Shift 7-3" is by day, "party 9-2" isn't.
  const isOvernight = minutes + 720 + (reading.clock?.minutes ?? 0) > 1440;
  return hour <= latest && (isEvening || !isOvernight);
}

function settleTime(reading: PhraseReading, title: readonly string[]): void {
  if (reading.clock) {
    const { hh, mm, piece, minutes: length } = reading.clock;
    const typed = hh * 60 + mm;
    // "Wake me at 6", typed in the evening
    const isOver = reading.nowMin !== null && typed <= reading.nowMin && !reading.half;
    const isNextMorning =
      isOver && !reading.day && !reading.repeat && latestAfternoonHour(title, reading.kind) === 0;
    if (isNextMorning) reading.day = addDays(reading.today, 1);
    const start = isAfternoon(reading, hh, typed, title) ? typed + 720 : typed;
    reading.start = padClock(start);
    const label = length
      ? clockRange(reading.start, padClock((start + length) % 1440))
      : `at ${clockText(reading.start)}`;
    piece.label = isNextMorning ? `tomorrow ${label}` : label;
  }
  if (reading.part) {
    const { time, days, piece } = reading.part;
    if (days) piece.label = `${days} ${piece.label}`;
    if (!reading.start && time) {
      reading.start = time;
      piece.label = `${days === 'every' ? 'every day' : days} at ${clockText(time)}`.trim();
    }
  }
}

const mostTaskMinutes = 240;

/** "Weekly sync monday" is each Monday, and keeps its name. */
function settleWeekly(reading: PhraseReading, firstWord = ''): void {
  const weekday = weekdayWords.get(reading.dayText);
  const piece = reading.pieces.find(({ from }) => readAs(from) === reading.dayText);
  if (reading.repeat || weekday === undefined || !piece || !/^weekly$/i.test(firstWord)) return;
  reading.repeat = { unit: 'week', n: 1, days: [weekday] };
  piece.label = `every ${piece.label}`;
}

/** Settles on which days a repeat falls. False if the line says something that it can't do. */
function settleRepeat(reading: PhraseReading, repeatsFrom: DayKey): boolean {
  const { repeat, from, until, span, dayText } = reading;
  if (!repeat) return !from && (!until || reading.kind === 'event');
  // "Call the bank 9-5 mon-fri" says when it is open.
  if (reading.kind === 'task' && isWeekRange(reading) && (reading.estimateMin ?? 0) > mostTaskMinutes)
    return false;
  // "Every day next week" ends with that week.
  if (/ (?:week|month|weekend)$/.test(dayText) && !dayText.startsWith('in ')) return false;
  if (reading.day && !isRepeatDay(repeat, reading.day)) return false;
  // Every second Tuesday begins with the next Tuesday.
  const first = reading.day ?? firstRepeatDayFrom({ ...repeat, n: 1 }, from ?? repeatsFrom);
  if (!first || (until && until < first)) return false;
  reading.day = first;
  // Somebody who takes pills for ten days is not asked to make up for a forgotten one on the eleventh.
  const last = span ? addDays(first, span - 1) : until;
  if (last) repeat.until = last;
  return true;
}

/** The time of an event that is only said to be tonight. */
function startTonight(nowMin: number | null): ClockTime {
  const soon = Math.ceil(((nowMin ?? 0) + 1) / 30) * 30;
  return padClock(Math.min(23 * 60, Math.max(20 * 60, soon)));
}

/** Settles when an event begins and ends. False if the calendar can't hold such an event. */
function settleEvent(reading: PhraseReading, lastsFrom = reading.today): boolean {
  if (reading.dayText === 'tonight' && !reading.repeat) reading.start ??= startTonight(reading.nowMin);
  const { until, pieces } = reading;
  if (until && !reading.repeat) {
    reading.day ??= lastsFrom <= until ? lastsFrom : reading.today;
    if (until < reading.day || tooLongText(reading.day, until)) return false;
    reading.lastDay = until;
    const piece = pieces.find(({ from }) => /^(?:until|till?) /i.test(from));
    if (piece) piece.label = dateRangeLabel(reading.day, until) + yearIfFar(until, reading.today);
  }
  const { day, span, start, repeat, estimateMin, dayText } = reading;
  if (span && !repeat) {
    if (!day) return false;
    if (span > 1) reading.lastDay = addDays(day, span - 1);
  }
  // "On call next weekend" is for both days, "barbecue at the weekend" for one of them.
  const fillsWeekend = /^(?:the )?(?:this|next|(?:for|over) the) weekend$/.test(dayText);
  if (day && fillsWeekend && !span && !start && !repeat && !estimateMin) reading.lastDay = addDays(day, 1);
  if (reading.lastDay) reading.allDay = true;
  return !(reading.allDay && start);
}

/** Reads the phrases at the end of a line. */
function readEnd(
  line: readonly string[],
  context: PhraseContext,
  estimateMin: number | null = null,
): ReadLine | null {
  const reading: PhraseReading = {
    ...context,
    estimateMin,
    pieces: [],
    day: null,
    dayText: '',
    lastDay: null,
    allDay: false,
    start: null,
    repeat: null,
    from: null,
    until: null,
    span: null,
    timesPerPeriod: null,
    often: '',
    half: null,
    clock: null,
    part: null,
  };
  const left = [...line];
  const namesWork = titledWork.test(line.slice(0, 3).join(' '));
  while (left.length > 1 && !endsInKept(left, reading.kept)) {
    const end = left.slice(-mostWords);
    const found = findPhrase({ words: end.map(readAs), typed: end.map(withoutStop) }, reading);
    if (!found || found.n >= left.length) {
      if (reading.pieces.length && saysMore(left, reading)) return null;
      break;
    }
    const from = left.slice(-found.n).join(' ');
    // "Watch Friday" alone can be either.
    const isTitle =
      /^\D* \p{Lu}\D*$/u.test(from) || (left.length > 2 && isCapitalised(left.at(-found.n - 1)));
    if (namesWork && isCapitalised(from) && isTitle) break;
    left.splice(-found.n);
    const opener = dropOpener(left, found.openers);
    const last = left.at(-1) ?? '';
    const before = left.slice(-3).join(' ');
    // "The night before 3 nov", "2 months after friday"
    if (joining.has(last.toLowerCase()) || (/before|after/.test(opener) && endsInTime.test(last)))
      return null;
    // What only set the phrase off from the title goes with it.
    if (left.length > 1 && /^[-–—]$/.test(left.at(-1) ?? '')) left.pop();
    left.push((left.pop() ?? '').replace(/(?<=.)[,;:]$/, ''));
    const piece = { label: found.label ?? withoutStop(from), from };
    reading.pieces.unshift(piece);
    const { day } = reading;
    found.take(piece);
    if (day || !reading.day) continue;
    // "Get an outfit for saturday night"
    if (opener === 'for' && reading.part) reading.part.time = null;
    // "Night shifts 18, 19, 20 jan", "pay taxes 1/15, 4/15", "jan 15, apr 15"
    if (/^\d/.test(from) && /(?:^| )(?:[\d/]+,|\d\d? \d\d?)$/.test(before)) return null;
    if (/^\d+, /.test(from)) return null;
  }
  const saysDay = reading.day !== null || reading.from !== null;
  settleTime(reading, reading.title ?? left);
  settleWeekly(reading, left[0]);
  const isWhole =
    settleRepeat(reading, context.repeatsFrom) &&
    (reading.kind === 'event' ? settleEvent(reading, context.lastsFrom) : !reading.lastDay);
  return isWhole ? { ...reading, left, saysDay } : null;
}

const mostEarlyWords = 6;

const opensLine = /^(?:every|each|on|at|by|in|today|tonight|tomorrow|tmrw?|tmw)$/;
// "Prepare monday meeting" is not for Monday, but "lunch monday with Jo" is.
const goesOn = /^(?:with|w\/?|about|for|from|at|@|in|after|before)$/i;
const clearTime = /^\d(?:[\d:.]*[ap]m|\d?[:.]\d\d)$/i;
// "3:10 to Yuma", "May 4th be with you"
const beginsNoTitle = /^(?:to|of|from|and|or|with|for|be|is|are|was)$/;
const monthNames = [...monthWords.keys()].join('|');
const clearDate = new RegExp(`^\\d{4}-|\\d.* (?:${monthNames})\\b|^[a-z]+ \\d`);

/** Where a line says, before the rest of its title, what its end doesn't: the day, the time, or how it repeats. */
function findEarlyPhrase(
  line: readonly string[],
  context: PhraseContext,
  { day, start, left }: ReadLine,
): { from: number; to: number; day: DayKey | null } | null {
  const isEvent = context.kind === 'event';
  const first = plainWord(line[0] ?? '');
  const opensClearly = opensLine.test(first) || clearTime.test(first);
  const readMissing = (from: number, to: number, canStand: boolean) => {
    const words = line.slice(from, to);
    if (context.kept.has(words.join(' ').toLowerCase())) return null;
    const reading = readEnd([line[from - 1] ?? 'it', ...words], context);
    if (reading?.left.length !== 1) return null;
    // "Print tickets sunday 24 hours before the flight"
    if (reading.estimateMin && /^(?:before|after)$/.test(plainWord(line[to] ?? ''))) return null;
    // In "gig sat 2 tickets", the number belongs to what follows it.
    const number = words.at(-1) ?? '';
    const next = line[to] ?? '';
    const isCount =
      /^\d+$/.test(number) && !goesOn.test(words.at(-2) ?? '') && !reading.dayText.endsWith(number);
    if (isCount && /^\p{L}/u.test(next) && !goesOn.test(next)) return null;
    const saysAll = reading.day !== null && (reading.start ?? reading.lastDay) !== null;
    // "Friday menu" can be the name of a task, "friday 3pm" and "friday: menu" can't.
    const isSetOff = /:$/.test(words.at(-1) ?? '') || /^[-–—]$/.test(line[to] ?? '');
    // "Jan 3 photos" in February are those of last month.
    const isAhead = reading.day && isInComingMonths(reading.day, context.today);
    const isDated = isAhead && clearDate.test(reading.dayText);
    const canOpen = start || isEvent || opensClearly || isSetOff || isDated;
    // "Meeting thursday 8am room 7"
    if (!saysAll && !(from ? canStand : canOpen)) return null;
    const canHaveTime = !start && (day !== null || isEvent || (!from && opensClearly));
    const isMissing =
      (!day && reading.day !== null) || (canHaveTime && (reading.start !== null || reading.allDay));
    return isMissing ? reading : null;
  };
  // "Every day in summer" and "by friday at the latest" say more.
  const last = plainWord(line.at(-1) ?? '');
  const isLimit =
    monthWords.has(last) && /^(?:in|until|till?|from|since)$/.test(plainWord(line.at(-2) ?? ''));
  const isLimited = isLimit || endsInTime.test(line.slice(-2).join(' ')) || last === 'latest';
  for (let to = Math.min(left.length, line.length - 1, mostWords); to > 0; to -= 1) {
    if (!canEndPhrase(readAs(line[to - 1] ?? ''))) continue;
    const next = plainWord(line[to] ?? '');
    // "Train 10:42 to Leeds", "bring the book on friday to Sam"
    const leadsOn = next === 'to' && !/^\d/.test(plainWord(line[to + 1] ?? ''));
    const isClear = (from: number) =>
      clearTime.test(line[to - 1] ?? '') || opensLine.test(plainWord(line[from] ?? ''));
    for (let from = Math.max(0, to - mostEarlyWords); from < to; from += 1) {
      // "Friday 13th"
      const canStand = !isLimited && (goesOn.test(next) || (leadsOn && isClear(from)));
      const isFree = from
        ? canStand || (isEvent && !isLimited && !joining.has(next))
        : !/^\d/.test(next) && !beginsNoTitle.test(next) && first !== 'midnight';
      const found = isFree && readMissing(from, to, canStand);
      if (found) return { from, to, day: found.day };
    }
  }
  return null;
}

/** Whether a title names another day than the one that was read, as in "late fri early sat". */
function namesOtherDay(title: readonly string[], reading: PhraseReading): boolean {
  const { day } = reading;
  const words = title.slice(0, mostWords).map(readAs);
  const others = words.filter((word, at) => {
    if (dayWordGuards.has(word)) return false;
    // "Sunday lunch", "Pancake Tuesday party", "Friday Night Dinner", "paint 1/2 the fence"
    return !(
      day &&
      (weekdayOfWord(word) === weekdayOf(day) ||
        yearlyDayWords.has(words[at - 1] ?? '') ||
        (/^\p{Lu}\p{L}*day$/u.test(title[at] ?? '') && isCapitalised(title[at + 1])) ||
        /^weekend$|^\d\/\d$/.test(word))
    );
  });
  return others.some((word, at) => canEndPhrase(word) && endsInDay(others.slice(0, at + 1), reading));
}

// "Blood test 8am fasting", but not "catch the 8:52"
const clockInTitle = /(?<!\bthe )\b(?:\d\d?(?:[:.]?\d\d)?[ap]m|(?:[01]?\d|2[0-3]):[0-5]\d)\b/;
// "Black bins this week green next week", "party 8 till late", "dinner 7 for 7.30", "ward duty yesterday 8pm", and
// "24/7", a day in July
const unreadTime =
  /24\/7|\b(?:this|next) (?:week|month)\b|\b\d\d? (?:(?:un)?till?|for) (?:late|\d)|\b(?:yesterday|last night)$/;
const clockAfterAt = /\b[Aa]t (?:half|quarter|(?:1?\d|2[0-3])(?:[:.h][0-5]\d|h|[ap]m)?)(?= [^\p{Lu}]|$)/u;
// The days of most of them change each year. "Mum's 70th" is a feast, too.
const feasts =
  /\b(?:easter|halloween|eid|diwali|hanukkah|thanksgiving|bank holiday|(?:mother|father)['’]?s['’]? day|['’]s \d+(?:st|nd|rd|th))\b/;

// "Put the oven on at 6", but not "put the bins out on"
const endsInSwitch =
  /\b(?:put|turn|switch|leave|log|sign|clock)\b.*(?<!\b(?:out|up|down|in|off|away|back|it)) on$/;

/** Whether a title still says when, so that what was read is only a part of it. */
function isHalfRead(reading: ReadLine): boolean {
  const { left, kept, kind, day, start, part } = reading;
  if (kept.size) return false;
  // "Late opening thurs until 8" is on a day that isn't known, though nothing was read.
  if (kind === 'event' && !day && left.length > 1 && namesOtherDay(left, reading)) return true;
  if (!reading.pieces.length) return false;
  const words = left.slice(0, 2 * mostWords);
  const title = words.map(readAs).join(' ');
  const isDangling = danglingEnd.test(left.slice(-2).join(' ')) && !endsInSwitch.test(title);
  if (unreadTime.test(title) || isDangling) return true;
  // "Call at 9 my time tomorrow", but not "meet at 12 May Street friday"
  if (day && (!start || start === part?.time) && clockAfterAt.test(words.join(' '))) return true;
  // In "take 8:15 bus tomorrow", the time belongs to the name of the task.
  if ((start || kind === 'event') && clockInTitle.test(title)) return true;
  // "Interview 2 thursday", "drop Mia at nursery 8 tomorrow", "call the bank 9-5 weekdays"
  const endsInHour = / (?:[1-9]|1[0-2])$/.test(title) && !numbered.test(readAs(left.at(-2) ?? ''));
  if ((!start && endsInHour) || (reading.repeat && /\d-\d+$/.test(title))) return true;
  // "Ask Dan if he is free friday"
  if (/^(?:ask|check|see|tell|find out)\b.* (?:if|whether) /.test(title)) return true;
  // "Dentist Tom 3.50 Lily 4.10 monday"
  if (kind === 'event' && /(?:^|[ -])\d\d?\.[0-5]\d(?: |$)/.test(title)) return true;
  // "Late fri early sat" names two days, and a time without a day means today.
  return namesOtherDay(left, reading) || (start !== null && !day && kind === 'event' && feasts.test(title));
}

/**
 * Reads the phrases at the end of a line, such as "tomorrow at 7pm". At least one word is left. A phrase can also stand
 * earlier: "every friday pay the cleaner", "lunch friday with Jo 1pm", "2pm dentist tomorrow".
 *
 * Null if something was only half understood. The whole line is then meant as text.
 */
export function readPhrases(
  line: readonly string[],
  context: PhraseContext,
  estimateMin: number | null = null,
): ReadLine | null {
  const reading = readEnd(line, context, estimateMin);
  if (!reading || context.kind === 'habit') return reading;
  if (reading.day && reading.start) return isHalfRead(reading) ? null : reading;
  const early = findEarlyPhrase(line, context, reading);
  if (early) {
    // "Skip delivered 8am mon collected fri"
    if (reading.day && early.day && early.day !== reading.day) return null;
    const end = reading.left.length;
    const rest = line.slice(early.to, end);
    if (/^[-–—]$/.test(rest[0] ?? '')) rest.shift();
    // "Church 10.30 sunday coffee after", "wine for friday with the girls"
    if (goesOn.test(rest.at(-1) ?? '') || (early.from && /^for$/i.test(line[early.from] ?? ''))) return null;
    const title = [...line.slice(0, early.from), ...rest];
    // As in "lunch with Jo friday 1pm"
    const reordered = [...title, ...line.slice(early.from, early.to), ...line.slice(end)];
    const whole = title.length ? readEnd(reordered, context, estimateMin) : null;
    return whole && whole.left.length <= title.length ? readPhrases(reordered, context, estimateMin) : null;
  }
  return isHalfRead(reading) ? null : reading;
}
