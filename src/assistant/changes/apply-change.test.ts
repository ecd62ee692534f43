import { beforeEach, describe, expect, test } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeHabit, makePillar, makeProject, makeTask, makeVision } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { ChangeProposal } from '#plan/assistant/proposals.ts';
import { changeDone, validateChange } from '#plan/assistant/read-change.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { CoachPrefs } from '#plan/document/settings-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyChange } from './apply-change.ts';

// A Wednesday.
const today = '2026-03-04';
const tomorrow = '2026-03-05';
const sourceId = localCalendarId;

beforeEach(() => setClock(`${today}T10:00:00Z`));

const zone = (id: string, fields: Partial<TimeBlock>): TimeBlock => ({
  id,
  name: 'Focus',
  hue: 0,
  date: today,
  start: '09:00',
  end: '10:00',
  ...fields,
});
const windows = (days: number[], start = '09:00', end = '10:00') =>
  days.map((day) => ({ id: `w${day}`, day, start, end }));

function openPlan(coach?: CoachPrefs): PlanStore {
  const store = makeStore({
    ...(coach && { settings: { coach } }),
    pillars: [
      ...['Home', 'Work', 'Health'].map((name) => makePillar(name)),
      makePillar('Unassigned', { system: 'unassigned' }),
    ],
    pillarVisions: [makeVision('A garden')],
    goals: [
      makeGoal('Marathon', {
        measure: { kind: 'quantity', unit: 'km', start: 0, current: 5, target: 42, milestoneStep: null },
      }),
      makeGoal('Calm', { measure: { kind: 'state', question: '', start: 2, current: 2, target: 5 } }),
      makeGoal('Read', { status: 'maintaining' }),
    ],
    tasks: [
      makeTask('Call', {
        scheduledFor: today,
        scheduledStart: '09:00',
        pillarId: 'p-home',
        pillarIds: ['p-home', 'p-health'],
      }),
      makeTask('Some day', { reviewOff: true, starred: true }),
      makeTask('Water', {
        scheduledFor: today,
        repeat: { unit: 'week', n: 1, days: [3], from: 'completed', until: '2026-12-31', count: null },
      }),
      makeTask('Watered', {
        status: 'done',
        scheduledFor: today,
        repeat: { unit: 'week', n: 1, days: [3], from: 'scheduled' },
      }),
    ],
    habits: [
      makeHabit('Stretch', { recurrence: { kind: 'fixed', days: [1], timesPerDay: 2 }, timesPerWeek: 1 }),
      makeHabit('Write'),
      makeHabit('Smoke', { recurrence: { kind: 'limit', atMost: 2, per: 'day' } }),
    ],
    projects: [makeProject('Shed')],
    events: [
      makeEvent('Lunch', today, { sourceId, start: '12:00', end: '13:30' }),
      makeEvent('Short', today, { sourceId, start: '12:00', end: '12:10' }),
      makeEvent('Party', today, { sourceId, start: '22:00', end: '23:59' }),
      makeEvent('Fair', today, { sourceId, start: null, end: null, allDay: true }),
      makeEvent('Theirs', today, { sourceId: 'read-only' }),
    ],
    timeBlocks: [
      zone('once', {}),
      zone('weekly', { windows: windows([1, 3]), repeat: [] }),
      zone('night', { windows: windows([1], '22:00', '06:00') }),
      zone('since-long', { date: '2025-01-06', repeat: [1], until: '2026-03-06' }),
      zone('never', { dns: true, windows: windows([1]) }),
      zone('mixed', { windows: [...windows([1]), ...windows([2], '14:00', '15:00')] }),
    ],
  });
  googleClient().useLocal(makeLocalCalendarSource(store));
  return store;
}

const offered = (store: PlanStore, kind: string, id: string, set: object) =>
  validateChange(store, { type: 'change', kind, id, set });

const recordOf = ({ data }: PlanStore, { targetId }: ChangeProposal): unknown =>
  [
    data.pillars,
    data.pillarVisions,
    data.goals,
    data.tasks,
    data.habits,
    data.projects,
    data.events,
    data.timeBlocks,
  ]
    .map((records) => recordById<{ id: string }>(records, targetId))
    .find((record) => record);

test.each<[string, string, object, string[], object]>([
  [
    'pillar',
    'p-home',
    { name: 'House', satisfaction: '4', stance: 'Growing', targetHoursPerWeek: null },
    ['Name: Home → House', 'Satisfaction: none → 4', 'Stance: Not set → Growing'],
    { name: 'House', satisfaction: 4, stance: 'improving' },
  ],
  [
    'vision',
    'pv-a-garden',
    { showTitle: false, showOnBoard: true, pillarId: 'p-work' },
    ['Show title: Yes → No', 'Pillar: Home → Work'],
    { showTitle: false, pillarId: 'p-work' },
  ],
  [
    'vision',
    'g-marathon',
    { stage: 'dream', target: 21.1, now: 7 },
    ['Stage: Active goal → Someday goal', 'Now: 5 km → 7 km', 'Target: 42 km → 21.1 km'],
    { status: 'dormant', measure: { current: 7, target: 21.1, unit: 'km' } },
  ],
  ['goal', 'g-calm', { now: 3.6, done: true }, ['Now: 2 of 5 → 4 of 5'], { measure: { current: 4 } }],
  [
    'goal',
    'g-read',
    { stage: 'achieved', done: true },
    ['Stage: Active goal → Achieved goal', 'Done: No → Yes'],
    { status: 'achieved', achievedAt: today, measure: { done: true } },
  ],
  [
    'task',
    't-call',
    { scheduledFor: tomorrow, time: null, pillarId: 'p-work', estimateMin: 90, done: true },
    [
      'Day: Wednesday Mar 4th → Thursday Mar 5th',
      'Time: 9 AM → none',
      'Duration: 30m → 1h 30m',
      'Pillar: Home → Work',
      'Mark done',
    ],
    {
      scheduledFor: tomorrow,
      scheduledStart: null,
      pillarIds: ['p-work', 'p-home', 'p-health'],
      status: 'done',
    },
  ],
  [
    'task',
    't-some-day',
    { repeat: { every: 'week', days: [5] }, time: '08:00', starred: false, pillarIds: ['p-work'] },
    ['Time: none → 8 AM', 'Priority Pin: yes → no', 'Pillars: none → Work', 'Repeat: No → Every Fri'],
    { scheduledFor: '2026-03-06', scheduledStart: '08:00', reviewOff: false, pillarId: 'p-work' },
  ],
  [
    'task',
    't-water',
    { repeat: { unit: 'week', n: 2, days: [3] }, eventId: 'ev-lunch' },
    ['Linked to: none → Lunch', 'Repeat: Every Wed → Every 2 weeks on Wed'],
    {
      repeat: { n: 2, from: 'completed', until: '2026-12-31' },
      eventId: 'ev-lunch',
      scheduledStart: '12:00',
    },
  ],
  [
    'task',
    't-water',
    { pillarIds: ['p-home', 'p-work'], pillarId: 'p-work' },
    ['Pillar: none → Work', 'Pillars: none → Work, Home'],
    { pillarId: 'p-work', pillarIds: ['p-work', 'p-home'] },
  ],
  ['task', 't-water', { repeat: null }, ['Repeat: Every Wed → No'], { repeat: null }],
  ['task', 't-watered', { repeat: null }, ['Repeat: Every Wed → No'], { repeat: null }],
  [
    'task',
    't-call',
    { eventId: 'ev-lunch', time: '11:45', notify: false },
    ['Time: 9 AM → 11:45 AM', 'Notification: yes → no', 'Linked to: none → Lunch'],
    { eventId: 'ev-lunch', scheduledStart: '11:45', notify: false },
  ],
  [
    'habit',
    'hb-stretch',
    { days: [1, 2, 3, 4, 5], time: '07:30', remind: true },
    ['Days: Mon → weekdays', 'Time: none → 7:30 AM', 'Reminder: no → yes'],
    { recurrence: { kind: 'fixed', days: [1, 2, 3, 4, 5], timesPerDay: 2 }, timesPerWeek: 5, at: '07:30' },
  ],
  [
    'habit',
    'hb-write',
    { timesPerWeek: 3 },
    ['Days: Every day → 3× a week'],
    { recurrence: { kind: 'quota', times: 3, per: 'week' }, timesPerWeek: 3 },
  ],
  [
    'habit',
    'hb-smoke',
    { timesPerWeek: 3, days: [1] },
    ['Days: at most 2× a day → at most 3× a week'],
    { recurrence: { kind: 'limit', atMost: 3, per: 'week' } },
  ],
  [
    'project',
    'pr-shed',
    { title: 'Hut', targetDate: '2026-05-01' },
    ['Title: Shed → Hut', 'Target date: none → 2026-05-01'],
    { title: 'Hut', targetDate: '2026-05-01' },
  ],
  [
    'event',
    'ev-lunch',
    { start: '13:00', location: 'Café' },
    ['On Wednesday Mar 4th', 'Start: 12 PM → 1 PM', 'End: 1:30 PM → 2:30 PM', 'Place: none → Café'],
    { start: '13:00', end: '14:30', location: 'Café' },
  ],
  [
    'event',
    'ev-short',
    { start: '23:50', end: '10:00' },
    ['On Wednesday Mar 4th', 'Start: 12 PM → 11:50 PM', 'End: 12:10 PM → 11:59 PM'],
    { start: '23:50', end: '23:59' },
  ],
  [
    'event',
    'ev-party',
    { start: '20:00' },
    ['On Wednesday Mar 4th', 'Start: 10 PM → 8 PM', 'End: 11:59 PM → 10 PM'],
    { start: '20:00', end: '22:00' },
  ],
  [
    'event',
    'ev-fair',
    { start: '10:00' },
    ['On Wednesday Mar 4th', 'Start: all day → 10 AM', 'End: none → 11 AM'],
    { start: '10:00', end: '11:00', allDay: false },
  ],
  [
    'block',
    'once',
    { start: '11:00', end: '10:30' },
    ['Start: 9 AM → 11 AM', 'End: 10 AM → 12 PM'],
    { start: '11:00', end: '12:00' },
  ],
  ['block', 'once', { days: [1, 3] }, ['Repeats: No → Mon, Wed'], { repeat: [1, 3] }],
  [
    'block',
    'weekly',
    { days: [3, 5], start: '08:00', date: tomorrow },
    ['Start: 9 AM → 8 AM', 'Repeats: Mon, Wed → Wed, Fri'],
    {
      windows: [
        { id: 'w3', day: 3, start: '08:00', end: '10:00' },
        { day: 5, start: '08:00', end: '10:00' },
      ],
    },
  ],
  ['block', 'weekly', { days: [] }, ['Repeats: Mon, Wed → No'], { date: today, repeat: [], start: '09:00' }],
  ['block', 'since-long', { days: [] }, ['Repeats: Mon → No'], { date: '2026-03-09', repeat: [] }],
  [
    'block',
    'night',
    { days: [] },
    ['End: 6 AM → 11:59 PM', 'Repeats: Mon → No'],
    { date: '2026-03-09', start: '22:00', end: '23:59' },
  ],
  [
    'block',
    'night',
    { start: '21:00' },
    ['Start: 10 PM → 9 PM'],
    { windows: [{ start: '21:00', end: '06:00' }] },
  ],
])('a change of a %s (%s) to %o is shown, made, and taken back', (kind, id, set, lines, expected) => {
  const store = openPlan();
  const change = offered(store, kind, id, set);
  if (!change) throw new Error('Nothing is offered.');
  expect(change.lines).toEqual(lines);
  expect(changeDone(store, change)).toBe(false);
  const before = structuredClone(recordOf(store, change));

  store.batch('Made the change', () => applyChange(store, change));
  expect(recordOf(store, change)).toMatchObject(expected);
  expect(changeDone(store, change)).toBe(true);
  expect(offered(store, kind, id, set)).toBeUndefined();

  store.undoThis(store.lastUndo);
  expect(recordOf(store, change)).toMatchObject(before as object);
});

describe('nothing is offered', () => {
  test.each<[string, string, string, unknown]>([
    [
      'that changes nothing',
      'task',
      't-call',
      { title: ' Call ', time: '09:00', notify: true, starred: false, repeat: null },
    ],
    ['for a record that is not there', 'task', 't-gone', { title: 'New' }],
    ['for a kind that is none', 'constructor', 't-call', { title: 'New' }],
    ['in a calendar that can only be read', 'event', 'ev-theirs', { title: 'Mine' }],
    ['for the hours of a zone that has several', 'block', 'mixed', { start: '10:00', days: [1] }],
    ['for a time without a day', 'task', 't-some-day', { time: '10:00' }],
    ['for a reminder without a time', 'habit', 'hb-write', { remind: true, time: null }],
    ['that takes a vision off all boards', 'vision', 'pv-a-garden', { pillarId: 'p-unassigned' }],
    ['that ends the hours without any plans', 'block', 'never', { days: [], date: tomorrow }],
    ['without new values', 'task', 't-call', 'title'],
    [
      'of what makes no sense',
      'task',
      't-call',
      {
        title: { toString: 'x' },
        scheduledFor: '2026-13-45',
        time: '25:00',
        estimateMin: 'NaN',
        pillarId: 'p-gone',
        pillarIds: ['p-gone'],
        repeat: { unit: 'constructor' },
        done: 'true',
        status: 'released',
        __proto__: { starred: 1 },
      },
    ],
    ['of a stage that is none', 'goal', 'g-read', { stage: 'constructor', pillarId: 7, targetDate: true }],
  ])('%s', (_, kind, id, set) => {
    expect(validateChange(openPlan(), { kind, id, set })).toBeUndefined();
  });

  test.each(['none', 'read'])('for a goal by the name of a vision while goals are at "%s"', (goals) => {
    const store = openPlan({ general: 'custom', kinds: { goals, pillars: 'delete' } } as CoachPrefs);
    expect(offered(store, 'vision', 'g-read', { title: 'New' })).toBeUndefined();
    expect(offered(store, 'vision', 'pv-a-garden', { title: 'New' })).toBeDefined();
  });
});
