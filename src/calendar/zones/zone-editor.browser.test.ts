import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { recordById } from '#foundation/records.ts';
import { closeWindows } from '#foundation/ui/windows.ts';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makeList } from '#kit/plans.ts';
import { button, field, press, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { zonesForDay } from '#plan/calendar/zones.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openZoneEditor } from './zone-editor.ts';

const monday = '2026-03-02';
const week = [2, 3, 4, 5, 6, 7, 8].map((day) => `2026-03-0${day}`);

beforeEach(() => {
  setClock(`${monday}T10:00:00Z`);
  onTestFinished(() => {
    closeWindows();
    document.body.replaceChildren();
  });
});

const heldIn = (store: PlanStore) =>
  week.flatMap((day) =>
    zonesForDay(store.data, day, { dns: true }).map(({ start, end }) => `${day.slice(-1)} ${start}–${end}`),
  );
const isOpen = () => document.querySelector('[role="dialog"]') !== null;

function setTimes(start: string, end: string): void {
  write('Start', start);
  write('End', end).blur();
}

test('a new zone gets its days, hours and links', async () => {
  const store = makeStore({ lists: [makeList('Work')], habits: [makeHabit('Run')] });
  openZoneEditor(store, { seed: { date: monday, start: '09:00', end: '11:00', name: '' } });
  await userEvent.keyboard('Office');
  press('Wednesday');
  press('+ Add other hours');
  setTimes('22:00', '06:00');
  press('Link to this zone');
  press('WorkList');
  press('Close');
  await userEvent.click(field('Name'));
  await userEvent.keyboard('{Enter}');

  expect(isOpen()).toBe(false);
  expect(store.data.timeBlocks).toMatchObject([
    { name: 'Office', hue: 214, boardIds: ['l-work'], pillarIds: [], habitIds: [], date: monday },
  ]);
  expect(heldIn(store)).toEqual(['2 09:00–11:00', '3 22:00–24:00', '4 00:00–06:00', '4 09:00–11:00']);
  expect(store.undo()).toBe('Made a dedicated zone');
});

test('without any hours it shows an error and stays open', () => {
  const store = makeStore();
  openZoneEditor(store);
  setTimes('09:00', '09:00');
  press('Save');
  expect(document.querySelector('[role="alert"]')?.textContent).toBe(
    'Pick at least one day, with a start and an end',
  );
  expect([isOpen(), store.data.timeBlocks ?? []]).toEqual([true, []]);
});

test('closing without saving discards what was entered, and Undo brings it back', () => {
  const store = makeStore();
  const zone = store.addTimeBlock({ name: 'Gym', date: monday, start: '07:00', end: '08:00' });
  openZoneEditor(store, { block: zone });
  press('Close');
  expect(toastText()).toBeUndefined();

  openZoneEditor(store, { block: zone });
  write('Name', 'Sports');
  press('Friday');
  setTimes('06:00', '07:00');
  press('Close');
  expect([isOpen(), toastText(), heldIn(store)]).toEqual([false, 'Discarded', ['2 07:00–08:00']]);
  press('Undo');
  press('Save');
  expect(store.data.timeBlocks).toMatchObject([{ name: 'Sports' }]);
  expect(heldIn(store)).toEqual(['2 06:00–07:00', '6 06:00–07:00']);
  expect(toastText()).toBeUndefined();
});

test('clearing a time keeps the previous one', () => {
  const store = makeStore();
  openZoneEditor(store, { seed: { date: monday, start: '09:00', end: '11:00', name: 'Office' } });
  setTimes('10:00', '');
  expect([field('Start').value, field('End').value]).toEqual(['10:00', '11:00']);
  press('Save');
  expect(heldIn(store)).toEqual(['2 10:00–11:00']);
});

test('saving writes back only what was changed here, and not what the zone was before', () => {
  const store = makeStore();
  const zone = store.addTimeBlock({ name: 'Gym', date: monday, start: '07:00', end: '08:00', boardIds: [] });
  openZoneEditor(store, { block: zone });
  store.updateTimeBlock(zone.id, { name: 'Sports', boardIds: ['l-body'] });
  setTimes('06:00', '07:00');
  press('Save');
  expect(store.data.timeBlocks).toMatchObject([{ name: 'Sports', boardIds: ['l-body'], start: '06:00' }]);
});

test('days that were moved separately stay moved, even in a zone that had no hours before', () => {
  const store = makeStore();
  const zone = store.addTimeBlock({
    name: 'Gym',
    date: monday,
    start: '07:00',
    end: '08:00',
    repeat: [1, 3, 5],
  });
  store.moveTimeBlock(zone.id, monday, { date: '2026-03-03', start: '18:00', end: '19:00' }, 'one');
  store.moveTimeBlock(zone.id, '2026-03-06', { date: '2026-03-07', start: '18:00', end: '19:00' }, 'one');
  openZoneEditor(store, { block: zone });
  setTimes('06:00', '07:00');
  // The moved day keeps its offset from the Fridays.
  press('Friday');
  press('Save');
  expect(heldIn(store)).toEqual(['3 18:00–19:00', '4 06:00–07:00']);
});

test('a zone keeps its last day, until it gets new hours after that', () => {
  const store = makeStore();
  const hours = { start: '22:00', end: '06:00' };
  const zone = store.addTimeBlock({ name: 'Night', date: monday, until: monday, repeat: [1, 4], ...hours });
  const edit = (change: () => void) => {
    openZoneEditor(store, { block: recordById(store.data.timeBlocks, zone.id) ?? zone });
    change();
    press('Save');
  };
  const rename = () => void write('Name', 'Night shift');
  edit(rename);
  edit(() => setTimes('21:00', '06:00'));
  const untilTuesday = ['2 21:00–24:00', '3 00:00–06:00'];
  expect([store.data.timeBlocks?.[0]?.name, heldIn(store)]).toEqual(['Night shift', untilTuesday]);

  setClock('2026-03-03T10:00:00Z');
  edit(rename);
  expect(heldIn(store)).toEqual(untilTuesday);
  edit(() => setTimes('20:00', '23:00'));
  expect(heldIn(store)).toEqual(['2 20:00–23:00', '5 20:00–23:00']);
});

test('the built-in zone can’t be renamed or deleted, while any other can be deleted and restored', () => {
  const window = { id: 'n1', day: 1, start: '21:00', end: '07:00' };
  const dns: TimeBlock = {
    id: 'zone-dns',
    name: 'Do not schedule',
    hue: 220,
    dns: true,
    date: monday,
    start: '21:00',
    end: '07:00',
  };
  const store = makeStore({ timeBlocks: [{ ...dns, windows: [window] }] });
  openZoneEditor(store, { block: store.data.timeBlocks?.[0] as TimeBlock });
  expect(document.querySelector('[role="dialog"]')?.textContent).not.toMatch(/Delete|Linked to|Color/);
  press('Every day');
  press('Save');
  expect(store.data.timeBlocks?.[0]).toMatchObject({ name: 'Do not schedule', hue: 220 });
  expect(store.data.timeBlocks?.[0]?.windows).toHaveLength(7);

  const gym = store.addTimeBlock({ name: 'Gym', date: monday, start: '07:00', end: '08:00' });
  openZoneEditor(store, { block: gym });
  press('Delete');
  expect(store.data.timeBlocks).toHaveLength(1);
  button('Undo').click();
  expect(store.data.timeBlocks).toHaveLength(2);
});
