import { describe, expect, test } from 'vitest';
import { clockText, setClockPrefs } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makePillar, makePlan } from '#kit/plans.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import { anythingUnderstood, parseTypedLine, type TypedLineOptions } from './typed-line.ts';

const makeHousePlan = (settings: Partial<PlanSettings> = {}) =>
  makePlan({
    settings,
    pillars: [makePillar('Home'), makePillar('Health')],
    goals: [makeGoal('Run a marathon')],
    lists: [makeList('Inbox', { isInbox: true }), makeList('Errands'), makeList('Home repairs')],
  });
const plan = makeHousePlan();

const thursday = '2026-03-05';
const elevenOClock = 660;

/** What a line gives, as "title | day time | chips". */
function read(line: string, options: TypedLineOptions = {}, from = plan, today = thursday): string {
  const result = parseTypedLine(from, line, today, { nowMin: elevenOClock, ...options });
  const when = [result.scheduledFor, result.scheduledStart].filter(Boolean).join(' ');
  return [result.title, when, result.understood.map(({ label }) => label).join(', ')].join(' | ');
}

// Read on a Thursday at eleven. Times on chips follow the person's clock; here they are written out.
const lines: [typed: string, read: string][] = [
  // days
  ['call mum today', 'call mum | 2026-03-05 | today'],
  ['call mum tomorrow', 'call mum | 2026-03-06 | tomorrow'],
  ['Call Mum Tmr.', 'Call Mum | 2026-03-06 | tomorrow'],
  ['pay rent by friday', 'pay rent | 2026-03-06 | friday'],
  ['gift for mum by sunday', 'gift for mum | 2026-03-08 | sunday'],
  ['dentist thu', 'dentist | 2026-03-12 | thu'],
  ['dentist this thursday', 'dentist | 2026-03-05 | this thursday'],
  ['dentist next friday', 'dentist | 2026-03-13 | next friday'],
  ['dentist next mon', 'dentist | 2026-03-09 | next mon'],
  ['plan trip next week', 'plan trip | 2026-03-09 | next week'],
  ['plan trip next month', 'plan trip | 2026-04-01 | next month'],
  ['plan trip next weekend', 'plan trip | 2026-03-14 | next weekend'],
  ['clean garage this weekend', 'clean garage | 2026-03-07 | this weekend'],
  ['party over the weekend', 'party | 2026-03-07 | this weekend'],
  ['party on weekend', 'party | 2026-03-07 | this weekend'],
  ['pay rent on the 1st', 'pay rent | 2026-04-01 | Apr 1'],
  ['pay rent on the 5th', 'pay rent | 2026-03-05 | Mar 5'],
  ['pay rent on the 31st', 'pay rent | 2026-03-31 | Mar 31'],
  ['taxes due april 15th', 'taxes | 2026-04-15 | Apr 15'],
  ['taxes 5 may', 'taxes | 2026-05-05 | May 5'],
  ['taxes on 3/4', 'taxes | 2027-03-04 | Mar 4 2027'],
  ['taxes 12/5/26', 'taxes | 2026-12-05 | Dec 5'],
  ['find bill 12/5/2024', 'find bill | 2024-12-05 | Dec 5 2024'],
  ['report by eow', 'report | 2026-03-06 | end of week'],
  ['report by the end of the week', 'report | 2026-03-06 | end of week'],
  ['report before end of month', 'report | 2026-03-31 | end of month'],
  ['water plants in 3 days', 'water plants | 2026-03-08 | in 3 days'],
  ['water plants in a week', 'water plants | 2026-03-12 | in a week'],
  ['renew lease in 2 months', 'renew lease | 2026-05-05 | in 2 months'],
  ['renew lease in one year', 'renew lease | 2027-03-05 | in one year'],
  ['book the second friday', 'book | 2026-03-13 | Mar 13'],
  ['party the last friday', 'party | 2026-03-27 | Mar 27'],
  ['board meeting on the 1st monday', 'board meeting | 2026-04-06 | Apr 6'],

  // times
  ['call the plumber tomorrow at 7pm', 'call the plumber | 2026-03-06 19:00 | tomorrow, at 19:00'],
  ['call the plumber at 7pm tomorrow', 'call the plumber | 2026-03-06 19:00 | at 19:00, tomorrow'],
  ['call mom at 10', 'call mom | 2026-03-05 22:00 | at 22:00, today'],
  ['call mom at 11:30', 'call mom | 2026-03-05 11:30 | at 11:30, today'],
  ['call mom tomorrow 5', 'call mom | 2026-03-06 17:00 | tomorrow, at 17:00'],
  ['call mom tomorrow at 9', 'call mom | 2026-03-06 09:00 | tomorrow, at 09:00'],
  ['lunch at noon', 'lunch | 2026-03-05 12:00 | at 12:00, today'],
  ['lunch fri noon', 'lunch | 2026-03-06 12:00 | fri, at 12:00'],
  ['fireworks around midnight', 'fireworks | 2026-03-06 00:00 | at 00:00, tomorrow'],
  ['lunch 12:30', 'lunch | 2026-03-05 12:30 | at 12:30, today'],
  ['check oven 09:30', 'check oven | 2026-03-05 09:30 | at 09:30, today'],
  ['standup @9am', 'standup | 2026-03-05 09:00 | at 09:00, today'],
  ['dinner @ 7', 'dinner | 2026-03-05 19:00 | at 19:00, today'],
  ['gym 5.30p', 'gym | 2026-03-05 17:30 | at 17:30, today'],
  ['gym 6 pm', 'gym | 2026-03-05 18:00 | at 18:00, today'],
  ['gym at 6 p.m.', 'gym | 2026-03-05 18:00 | at 18:00, today'],
  ['meet at 1730', 'meet | 2026-03-05 17:30 | at 17:30, today'],
  ['dinner tonight', 'dinner | 2026-03-05 | tonight'],
  ['dinner tonight at 7', 'dinner | 2026-03-05 19:00 | tonight, at 19:00'],
  ['swim this morning', 'swim | 2026-03-05 09:00 | today at 09:00'],
  ['swim this morning at 7', 'swim | 2026-03-05 07:00 | today morning, at 07:00'],
  ['swim tomorrow morning', 'swim | 2026-03-06 09:00 | tomorrow, at 09:00'],
  ['swim tomorrow evening at 8', 'swim | 2026-03-06 20:00 | tomorrow, evening, at 20:00'],
  ['film friday night', 'film | 2026-03-06 20:00 | friday, at 20:00'],
  ['call in 2h', 'call | 2026-03-05 13:00 | at 13:00'],
  ['call in 30 minutes', 'call | 2026-03-05 11:30 | at 11:30'],
  ['call in an hour', 'call | 2026-03-05 12:00 | at 12:00'],
  ['call in 14 hours', 'call | 2026-03-06 01:00 | at 01:00'],

  // repeats
  ['water plants daily', 'water plants | 2026-03-05 | every day'],
  ['back up weekly', 'back up | 2026-03-05 | every week'],
  ['insurance annually', 'insurance | 2026-03-05 | every year'],
  ['gym every thu', 'gym | 2026-03-05 | every thu'],
  ['gym every mon and wed', 'gym | 2026-03-09 | every Mon, Wed'],
  ['gym on mon, wed and fri', 'gym | 2026-03-06 | every Mon, Wed, Fri'],
  ['laundry every weekend', 'laundry | 2026-03-07 | every weekend'],
  ['bins every other week', 'bins | 2026-03-05 | every other week'],
  ['pay card every 3 months', 'pay card | 2026-03-05 | every 3 months'],
  ['standup every weekday 9:30', 'standup | 2026-03-05 09:30 | every weekday, at 09:30'],
  ['run every 2 days at 7', 'run | 2026-03-05 07:00 | every 2 days, at 07:00'],
  ['review every 2nd tue', 'review | 2026-03-10 | every 2nd tue'],
  ['review every last Friday', 'review | 2026-03-27 | every last Friday'],

  // lengths
  ['read for 30m', 'read |  | 30m'],
  ['read 45 min', 'read |  | 45m'],
  ['read for 1.5 hours', 'read |  | 1h 30m'],
  ['train 17:05 for 2h', 'train | 2026-03-05 17:05 | at 17:05, 2h, today'],
  ['read ~20 book', 'read book |  | 20m'],
  ['read ~1.5h', 'read |  | 1h 30m'],
  ['for 30m', 'for |  | 30m'],

  // signs
  ['buy milk !high', 'buy milk |  | high impact'],
  ['buy !!! milk', 'buy milk |  | high impact'],
  ['buy milk !m', 'buy milk |  | medium impact'],
  ['buy milk !LOW', 'buy milk |  | low impact'],
  ['buy milk !', 'buy milk |  | shortlisted'],
  ['#Home repairs fix the sink', 'fix the sink |  | Home repairs'],
  ['fix the sink #hom', 'fix the sink |  | Home'],
  ['long run #marathon sat', 'long run | 2026-03-07 | sat, Run a marathon'],
  ['rm call bank', 'call bank |  | reminder'],
  ['remind me to call bank tomorrow at 9', 'call bank | 2026-03-06 09:00 | tomorrow, at 09:00, reminder'],
  ['remind me tomorrow at 9 to go to bank', 'go to bank | 2026-03-06 09:00 | tomorrow, at 09:00, reminder'],
  ['rm every monday to water plants', 'water plants | 2026-03-09 | every monday, reminder'],
  [
    'rm friday #Home repairs !! to buy paint',
    'buy paint | 2026-03-06 | friday, reminder, Home repairs, medium impact',
  ],
  ['rm birthday card to Tom tomorrow', 'birthday card to Tom | 2026-03-06 | tomorrow, reminder'],
  ['remind me on the way to work to buy milk', 'on the way to work to buy milk |  | reminder'],
  [
    'review budget every 2nd tue at 3pm !high #Home',
    'review budget | 2026-03-10 15:00 | every 2nd tue, at 15:00, high impact, Home',
  ],

  // two phrases of the same kind: the later one counts, except that "next friday" wins over a date
  ['call tomorrow friday', 'call tomorrow | 2026-03-06 | friday'],
  ['meeting next friday 5/3', 'meeting | 2026-03-13 | next friday, May 3'],

  // plain text
  ['  buy milk  ', 'buy milk |  | '],
  ['tomorrow', 'tomorrow |  | '],
  ['rm', 'rm |  | '],
  ['meet 2', 'meet 2 |  | '],
  ['read chapter 5.30', 'read chapter 5.30 |  | '],
  ['party last friday', 'party last friday |  | '],
  ['plan my weekend', 'plan my weekend |  | '],
  ['choose mon or wed', 'choose mon or wed |  | '],
  ['a day in the life', 'a day in the life |  | '],
  ['write to april', 'write to april |  | '],
  ['cut 3/40 pipe', 'cut 3/40 pipe |  | '],
  ['pay february 30', 'pay february 30 |  | '],
  ['wait until 24:00', 'wait until 24:00 |  | '],
  ['read about constructor', 'read about constructor |  | '],
  ['pay in 99999999999 days', 'pay in 99999999999 days |  | '],
  ['pay in 99999999999999 hours', 'pay in 99999999999999 hours |  | '],
  ['pay every 99999999999 weeks', 'pay every 99999999999 weeks |  | '],
  [`wait ~${'9'.repeat(400)}`, `wait ~${'9'.repeat(400)} |  | `],
  ['buy #nowhere milk tomorrow', 'buy #nowhere milk | 2026-03-06 | tomorrow'],
  ['', ' |  | '],
];

describe.each(['12h', '24h'])('on the %s clock', (clock) => {
  test.each(lines)('"%s"', (typed, expected) => {
    setClockPrefs(null, clock);
    const chips = expected.replace(/(?<=at |, )\d\d:\d\d/g, clockText);
    expect(read(typed)).toBe(chips);
    setClockPrefs();
  });
});

test.each([
  // After noon, the morning is over.
  [22, 'give antibiotics at 1:30am', 'give antibiotics | 2026-03-06 01:30 | at 1:30 AM, tomorrow'],
  [
    13,
    'remind me to check the drip at 3am',
    'check the drip | 2026-03-06 03:00 | at 3 AM, reminder, tomorrow',
  ],
  [22, 'fireworks around midnight', 'fireworks | 2026-03-06 00:00 | at 12 AM, tomorrow'],
  // So is the night, as soon as it is day, or its hour has passed.
  [9, 'remind me to feed at 3am', 'feed | 2026-03-06 03:00 | at 3 AM, reminder, tomorrow'],
  [2, 'check temperature at midnight', 'check temperature | 2026-03-06 00:00 | at 12 AM, tomorrow'],
  [1, 'syrup at 2am', 'syrup | 2026-03-05 02:00 | at 2 AM, today'],
  [9, 'syrup today at 2am', 'syrup | 2026-03-05 02:00 | today, at 2 AM'],
  [11, 'standup @9am', 'standup | 2026-03-05 09:00 | at 9 AM, today'],
  [22, 'call mom at 5pm', 'call mom | 2026-03-05 17:00 | at 5 PM, today'],
  [22, 'swim today at 7am', 'swim | 2026-03-05 07:00 | today, at 7 AM'],
  [22, 'swim this morning at 7', 'swim | 2026-03-05 07:00 | today morning, at 7 AM'],
  // The night goes on after midnight.
  [22, 'change the dressing tonight at 2am', 'change the dressing | 2026-03-06 02:00 | tonight, at 2 AM'],
  [9, 'antibiotics at midnight tonight', 'antibiotics | 2026-03-06 00:00 | at 12 AM, tonight'],
  [1, 'change the dressing tonight at 2am', 'change the dressing | 2026-03-05 02:00 | tonight, at 2 AM'],
  [20, 'dinner tonight at 7', 'dinner | 2026-03-05 19:00 | tonight, at 7 PM'],
  [21, 'take the pill tonight at 12', 'take the pill | 2026-03-06 00:00 | tonight, at 12 AM'],
  [9, 'party at 12:30 tonight', 'party | 2026-03-06 00:30 | at 12:30 AM, tonight'],
  [21, 'last bus tonight at 1', 'last bus | 2026-03-06 01:00 | tonight, at 1 AM'],
  [1, 'last bus tonight at 2', 'last bus | 2026-03-05 02:00 | tonight, at 2 AM'],
  [9, 'lunch tonight at 12pm', 'lunch | 2026-03-05 12:00 | tonight, at 12 PM'],
  [21, 'take the pill tomorrow night at 12', 'take the pill | 2026-03-07 00:00 | tomorrow, night, at 12 AM'],
  [9, 'fireworks tomorrow night at midnight', 'fireworks | 2026-03-07 00:00 | tomorrow, night, at 12 AM'],
  [21, 'last bus saturday night at 1am', 'last bus | 2026-03-08 01:00 | saturday, night, at 1 AM'],
  [21, 'film saturday night at 4', 'film | 2026-03-07 16:00 | saturday, night, at 4 PM'],
  [21, 'lunch tomorrow at 12', 'lunch | 2026-03-06 12:00 | tomorrow, at 12 PM'],
  [21, 'club every friday night at 1am', 'club | 2026-03-06 01:00 | every friday, night, at 1 AM'],
])('at %i o’clock, "%s" means the hour that is coming, if there can be a doubt', (hour, line, expected) => {
  expect(read(line, { nowMin: hour * 60 })).toBe(expected);
});

test.each([
  'send invoices on the last day of every month',
  'lunch every other monday',
  'water plants every 3 days starting friday',
  'finish slides before thursday',
  'call ann tomorrow from 2pm to 4pm',
  'read 1h 30m',
  'haircut friday next week',
  // a time that is not for today
  'friday lunch with Bob 1pm',
  'piano mondays 5pm',
  'back up every night at 11',
  'dinner 24/10 7pm',
])('"%s" stays whole, because only a part of it can be read', (line) => {
  expect(read(line)).toBe(`${line} |  | `);
});

test('the fields that no chip shows in full', () => {
  const result = parseTypedLine(plan, 'rm: review every 2nd tue for 1h !! ! #repairs #zebra', thursday);
  expect(result).toMatchObject({
    title: 'review #zebra',
    impact: 'medium',
    shortlisted: true,
    remind: true,
    unknownTag: 'zebra',
    destination: { kind: 'list', id: 'l-home-repairs', listId: 'l-home-repairs', name: 'Home repairs' },
  });
  expect(parseTypedLine(plan, 'review every 2nd tue for 1h', thursday)).toMatchObject({
    estimateMin: 60,
    repeat: { unit: 'month', n: 1, monthMode: 'weekday', weekOfMonth: 2 },
  });
  expect(anythingUnderstood(parseTypedLine(plan, 'buy #zebra', thursday))).toBe(true);
  expect(anythingUnderstood(parseTypedLine(plan, 'buy milk', thursday))).toBe(false);
});

// So the series stays on that weekday when one of its tasks is moved.
test.each<[typed: string, days: number[] | undefined]>([
  ['staff meeting every 2 weeks on tuesday', [2]],
  ['staff meeting tue evening at 7 every week', [2]],
  ['staff meeting every 2 weeks', undefined],
  ['staff meeting every 2 weeks on march 10', undefined],
  ['staff meeting every 2 weeks tomorrow', undefined],
  ['staff meeting every 2 days on tuesday', undefined],
])('“%s” repeats on the weekday that it names', (typed, days) => {
  const { title, repeat } = parseTypedLine(plan, typed, thursday);
  expect(title).toBe('staff meeting');
  expect(repeat?.days).toEqual(days);
});

describe('words that the person keeps', () => {
  test.each([
    ['call tomorrow.', ['tomorrow'], 'call tomorrow. |  | '],
    ['meet next friday', ['Next Friday'], 'meet next friday |  | '],
    ['gym every mon', ['every mon'], 'gym every mon |  | '],
    ['call tomorrow at 7pm', ['tomorrow'], 'call tomorrow | 2026-03-05 19:00 | at 7 PM, today'],
    ['swim tomorrow morning', ['tomorrow'], 'swim tomorrow morning |  | '],
    ['#Home repairs fix', ['#home repairs'], '#Home repairs fix |  | '],
    ['buy milk !high ~20', ['!high'], 'buy milk !high |  | 20m'],
    ['remind me to call', ['remind me to'], 'remind me to call |  | '],
  ])('"%s" without %o', (line, keep, expected) => {
    expect(read(line, { keep })).toBe(expected);
  });

  test('any chip of a line can be dismissed, and its words then stand in the title', () => {
    for (const [line] of lines) {
      for (const { from } of parseTypedLine(plan, line, thursday, { nowMin: elevenOClock }).understood) {
        const { title } = parseTypedLine(plan, line, thursday, { nowMin: elevenOClock, keep: [from] });
        expect(title).toContain(from);
      }
    }
  });
});

test('plain signs stay in the title, and what is written before them is read', () => {
  const plain = { plainSigns: true };
  expect(read('yoga tomorrow at 7pm #Health', plain)).toBe(
    'yoga #Health | 2026-03-06 19:00 | tomorrow, at 7 PM',
  );
  expect(read('paint tomorrow #Home repairs !!', plain)).toBe(
    'paint #Home repairs !! | 2026-03-06 | tomorrow',
  );
});

test.each(['#a ', 'fix #1200 ', 'mon and ', 'next friday ', '2-', '.', '2', ' '])(
  'a pasted line of "%s" is read in a time that grows only with its length',
  // A busy computer can disturb a measurement, but not each of them.
  { retry: 4 },
  (part) => {
    const timeOf = (length: number) => {
      const line = `x ${part.repeat(length / part.length)}x`;
      const times = [1, 2, 3].map(() => {
        // Other processes don't count.
        const started = process.cpuUsage().user;
        expect(parseTypedLine(plan, line, thursday).title).toMatch(/^x.*x$/);
        return (process.cpuUsage().user - started) / 1000;
      });
      return Math.min(...times);
    };
    // Ten times the text would take a hundred times as long if every word was compared with all others.
    expect(timeOf(100_000)).toBeLessThan(30 * timeOf(10_000) + 100);
  },
);

describe('the person’s settings', () => {
  test('dates can stay in the title, or not be read at all', () => {
    const line = 'call tomorrow at 7pm !high';
    const keeping = makeHousePlan({ smartAdd: { keepDateWords: true } });
    expect(read(line, {}, keeping)).toBe(
      'call tomorrow at 7pm | 2026-03-06 19:00 | tomorrow, at 7 PM, high impact',
    );
    const off = makeHousePlan({ smartAdd: { dates: false } });
    expect(read(line, {}, off)).toBe('call tomorrow at 7pm |  | high impact');
    expect(read(line, { noDates: true })).toBe('call tomorrow at 7pm |  | high impact');
  });

  test('a keyword files the task and stays in its title, unless the line says where to', () => {
    const smartKeywords = [{ word: 'sink', kind: 'list' as const, id: 'l-home-repairs' }];
    const filing = makeHousePlan({ smartKeywords });
    expect(read('fix the Sink tomorrow', {}, filing)).toBe(
      'fix the Sink | 2026-03-06 | tomorrow, Home repairs',
    );
    expect(read('fix the sink #errands', {}, filing)).toBe('fix the sink |  | Errands');
    expect(read('fix the sink', { keep: ['sink'] }, filing)).toBe('fix the sink |  | ');
    const off = makeHousePlan({ smartKeywords, smartAdd: { keywords: false } });
    expect(read('fix the sink', {}, off)).toBe('fix the sink |  | ');
  });
});

test('now is read in the zone of the plan, and only for its present day', () => {
  setClock('2026-03-05T22:30:00Z', 'Pacific/Auckland');
  expect(parseTypedLine(plan, 'call in 2h')).toMatchObject({
    scheduledFor: '2026-03-06',
    scheduledStart: '13:30',
  });
  expect(parseTypedLine(plan, 'call in 2h', thursday)).toMatchObject({
    title: 'call in 2h',
    scheduledStart: null,
  });
});
