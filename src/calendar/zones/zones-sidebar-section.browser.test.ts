import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { closeWindows } from '#foundation/ui/windows.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { button, buttonsNamed, field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { zoneHintRibbon } from './zone-hint-ribbon.ts';
import { zonesToDraw } from './zones-shown.ts';
import { zonesSidebarSection } from './zones-sidebar-section.ts';

const monday = '2026-03-02';
const zone = { date: monday, start: '09:00', end: '12:00' };

beforeEach(() => {
  setClock(`${monday}T07:10:00Z`);
  localStorage.clear();
  onTestFinished(() => {
    closeWindows();
    document.body.replaceChildren();
  });
});

test('the sidebar can hide single zones or all of them, and remembers that it was expanded', () => {
  const store = makeStore();
  store.addTimeBlock({ name: 'Do not schedule', dns: true, ...zone });
  store.addTimeBlock({ name: 'Work', ...zone });
  const show = () => showInParts(document.body, () => zonesSidebarSection(store));
  show();
  expect(buttonsNamed('Work Settings')).toEqual([]);
  press('Show the zones');
  show();
  const names = [...document.querySelectorAll('.cal-source')].map(({ textContent }) => textContent);
  expect(names).toEqual(['Work', 'Do not schedule']);

  field('Show Work').click();
  expect(zonesToDraw(store, monday).map(({ block }) => block.name)).toEqual(['Do not schedule']);
  field('Show Work').click();
  expect(zonesToDraw(store, monday)).toHaveLength(2);
  field('Show Dedicated zones').click();
  expect([store.data.settings.timeBlocksHidden, field('Show Work').checked]).toEqual([true, true]);

  press('What are Dedicated zones?');
  expect(document.querySelector('.zones-help')?.textContent).toContain('Hours you set aside');
  press('What are Dedicated zones?');
  expect(document.querySelector('.zones-help')).toBeNull();
});

test.each([
  ['07:10', '09:00', '11:00'],
  ['10:40', '11:00', '13:00'],
  ['20:40', '21:00', '23:00'],
  ['23:20', '21:00', '23:00'],
])('at %s a first zone is suggested from %s to %s', (now, start, end) => {
  setClock(`${monday}T${now}:00Z`);
  const store = makeStore();
  const ribbon = () => zoneHintRibbon(store, monday);
  document.body.append(ribbon() ?? '');
  press('+ Dedicated zone');
  expect([field('Start').value, field('End').value]).toEqual([start, end]);
  button('Don’t offer dedicated zones').click();
  expect(ribbon()).toBeUndefined();
  expect(
    zoneHintRibbon(makeStore({ timeBlocks: [{ id: 'z', name: 'Work', hue: 0, ...zone }] }), monday),
  ).toBeUndefined();
});
