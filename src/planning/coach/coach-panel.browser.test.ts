import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { thisHour } from '#foundation/dates.ts';
import { surroundings } from '#foundation/signals.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { showLayers } from '#kit/layers.ts';
import { makeHabit, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, press, pressKey, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import '#planning/focus/focus-overlay.ts';
import { closeAllOverPage } from '#shell/shell-state.ts';
import './coach-host.ts';
import { openDaySoFar } from './day-so-far.ts';

const today = '2026-03-04';

beforeEach(async () => {
  setClock(`${today}T10:00:00Z`);
  await page.viewport(1200, 800);
});

const zones = { timeBlocks: [{ id: 'z', name: 'Work', date: today, start: '09:00', end: '11:00', hue: 0 }] };
const shown = () => document.querySelector('.ct-title')?.textContent;
const _shortcuts = () => [...document.querySelectorAll('.cm-pick')].map(({ ariaLabel }) => ariaLabel);

test('the pager shows other suggestions, and the Undo of a hidden one brings only that one back', () => {
  const store = makeStore({ ...zones, habits: [makeHabit('Run'), makeHabit('Read')] });
  showLayers(store);
  press('Assistant, 3 suggestions');
  const [first, second, third] = [
    'Plan your day',
    'Run: missed twice in a row',
    'Read: missed twice in a row',
  ];
  const leafed = ['›', '›', '›', '‹'].map((way) => {
    press(way === '›' ? 'Next suggestion' : 'Previous suggestion');
    return shown();
  });
  expect(leafed).toEqual([second, third, first, third]);

  press('Don’t suggest');
  expect([toastText(), shown()]).toEqual(['Assistant won’t suggest that again', first]);
  press('Next suggestion');
  press('Not now');
  expect([toastText(), shown()]).toEqual(['Hidden until tomorrow', first]);
  expect(buttonsNamed('Next suggestion')).toEqual([]);
  press('Undo');
  expect(shown()).toBe(second);
  expect(store.data.settings.coachNever).toEqual(['habit:hb-read']);
});

test('a shortcut closes the panel, as Escape does', () => {
  const main = buildElement('main', { tabIndex: -1 });
  document.body.append(main);
  const layers = showLayers(makeStore({ ...zones, settings: { plannedDays: [today] } }));
  press('Assistant');
  expect(document.querySelector('[role="dialog"]')?.contains(document.activeElement)).toBe(true);
  press('Plan tomorrow');
  expect([layers.at, document.querySelector('[role="dialog"]')]).toEqual(['planner?tomorrow', null]);
  expect(document.activeElement).toBe(main);
  button('Assistant').focus();
  press('Assistant');
  pressKey('Escape');
  expect(document.querySelector('[role="dialog"]')).toBeNull();
  expect(document.activeElement).toBe(button('Assistant'));
});

test('while focus mode covers the panel, keys go to focus mode', () => {
  const onDay = [makeTask('Write', { scheduledFor: today })];
  showLayers(makeStore({ ...zones, tasks: onDay, settings: { plannedDays: [today] } }));
  press('Assistant');
  press('Start Focus');
  pressKey('Tab');
  const names = () => [...document.querySelectorAll('[role="dialog"]')].map(({ ariaLabel }) => ariaLabel);
  expect([document.activeElement?.ariaLabel, names()]).toEqual([
    'Hide (the session keeps running)',
    ['Assistant', 'Focus mode'],
  ]);
  pressKey('Escape');
  expect(names()).toEqual(['Assistant']);
});

test('the suggestions change with the hour', () => {
  showLayers(makeStore(zones));
  press('Assistant, 1 suggestion');
  const said: (string | null | undefined)[] = [];
  for (const hour of ['13', '14', '17']) {
    vi.setSystemTime(`${today}T${hour}:00:00Z`);
    // A change of the surroundings redraws everything.
    surroundings.note();
    drawNow();
    said.push(shown());
  }
  expect(said).toEqual(['Plan your day', undefined, 'Plan tomorrow']);
});

test('a page that stood open overnight starts with the plan for the day', () => {
  vi.useFakeTimers({ now: new Date(`${today}T22:00:00Z`), toFake: ['Date'] });
  const store = makeStore({ ...zones, habits: [makeHabit('Run'), makeHabit('Read')] });
  showLayers(store);
  press('Assistant, 3 suggestions');
  press('Next suggestion');
  expect(shown()).toBe('Run: missed twice in a row');
  vi.setSystemTime('2026-03-05T08:00:00Z');
  thisHour();
  drawNow();
  expect(shown()).toBe('Plan your day');
});

test("the coach's panel closes when a sign-in page takes over", () => {
  showLayers(makeStore(zones));
  press('Assistant, 1 suggestion');
  closeAllOverPage();
  expect(document.querySelector('[role="dialog"]')).toBeNull();
});

test("the coach's button can be hidden", () => {
  const store = makeStore();
  showLayers(store);
  const count = () => document.querySelectorAll('.coach-button').length;
  expect(count()).toBe(1);
  store.updateSettings({ coachButtonHidden: true });
  drawNow();
  expect(count()).toBe(0);
});

test('the open tasks of the day can be settled one by one in the evening', () => {
  const onDay = { scheduledFor: today };
  const store = makeStore({
    tasks: [
      makeTask('Done', { ...onDay, status: 'done' }),
      makeTask('Call', onDay),
      makeTask('Write', { ...onDay, scheduledStart: '09:00' }),
    ],
  });
  showLayers(store);
  openDaySoFar();
  drawNow();
  const said = () => document.querySelector('.dsf-count')?.textContent;
  expect(said()).toBe('1 of 3 done');
  press('✓ Mark done: Call');
  press('Tomorrow: Write');
  expect(said()).toBe('2 of 2 done');
  expect(toastText()).toBeUndefined();
  expect(store.data.tasks.at(-1)).toMatchObject({ scheduledFor: '2026-03-05', scheduledStart: null });
});
