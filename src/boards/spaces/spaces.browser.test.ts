import { afterEach, beforeEach, expect, test } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeGoal, makeList, makePlan } from '#kit/plans.ts';
import { button, choose, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { currentSpace, setCurrentSpace } from '#plan/lists/current-space.ts';
import { restoreCurrentSpace } from '#shell/chosen-space.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderSpacesSettings } from './space-settings.ts';
import { renderSpaceSwitcher } from './space-switcher.ts';

const studio = { id: 'sp-studio', name: 'Studio', hue: 210, order: 0, createdAt: '' };

beforeEach(() => localStorage.removeItem('orvane.space'));
afterEach(() => {
  setCurrentSpace(makePlan(), 'all');
  document.body.replaceChildren();
});

const main = document.createElement('main');

/** Draws something as the shell does, which restores the chosen space before each redraw. */
function show(store: PlanStore, draw: (store: PlanStore) => HTMLElement | null): void {
  document.body.replaceChildren(main);
  restoreCurrentSpace(store);
  showInParts(main, () => makeDiv('', draw(store)));
}

const switcher = (store: PlanStore) => renderSpaceSwitcher(store, { manage() {} });

test('the space switcher shows if there are spaces, or a page for creating them', () => {
  const drawn = (store: PlanStore) => switcher(store) !== null;
  expect([drawn(makeStore()), drawn(makeStore({ spaces: [studio] }))]).toEqual([false, true]);
  registerPages({ settings: () => document.createElement('div') });
  expect(drawn(makeStore())).toBe(true);
});

test('the chosen space is remembered on the device as long as it exists', () => {
  const store = makeStore({ spaces: [studio] });
  show(store, switcher);
  press('Space: All');
  press('Studio');
  expect([currentSpace(), localStorage.getItem('orvane.space')]).toEqual([studio.id, studio.id]);
  expect(button('Space: Studio').title).toBe('Showing only Studio. Every page follows this.');

  store.updateSettings({ experimental: false });
  show(store, switcher);
  expect([main.textContent, currentSpace()]).toEqual(['', 'all']);
  store.updateSettings({ experimental: true });
  show(store, switcher);
  expect(currentSpace()).toBe(studio.id);

  store.deleteSpace(studio.id);
  show(store, switcher);
  press('Space: All');
  press('PersonalWhat is in no space');
  press('Space: Personal');
  press('AllEverything');
  expect(localStorage.getItem('orvane.space')).toBeNull();
});

test('spaces can be created, renamed and deleted, and items moved to them', () => {
  const store = makeStore({ lists: [makeList('Invoices')], goals: [makeGoal('Grow')] });
  show(store, renderSpacesSettings);
  expect(document.body.textContent).toContain('No spaces yet. Everything is Personal.');
  write('New space name', 'Studio');
  pressKey('Enter');
  write('New space name', ' studio ');
  press('+ New space');
  expect(field('New space name').getAttribute('aria-invalid')).toBe('true');
  write('New space name', 'Club');
  press('+ New space');

  const name = field('Space name');
  name.value = 'STUDIO';
  name.dispatchEvent(new Event('change'));
  expect(field('Space name').value).toBe('Club');

  choose('Space for Invoices', 'Studio');
  choose('Space for Grow', 'Studio');
  press('Delete Studio');
  expect(toastText()).toBe('Deleted Studio · 2 things back to Personal');
  expect(store.data.spaces.map((space) => space.name)).toEqual(['Club']);
  press('Undo');
  expect(field<HTMLSelectElement>('Space for Invoices').selectedOptions[0]?.text).toBe('Studio');
});
