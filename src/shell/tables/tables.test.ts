/*
 * Checks how stored orders of tabs and sidebar sections are brought up to date, and how a phone's
 * tabs are split between bar and menu. Orders are compared as one line of text.
 */
import { expect, test } from 'vitest';
import { sidebarSectionOrder, visibleSidebarSections } from './sections.ts';
import { resolveTabOrder, splitPhoneTabs } from './tabs.ts';

/**
 * Hidden entries are put in brackets, so one string shows both order and visibility: a hidden “do”
 * becomes “(do)”.
 */
const ids = (tabs: readonly { id: string; hidden?: boolean }[]) =>
  tabs.map(({ id, hidden }) => (hidden ? `(${id})` : id)).join(' ');

test.each([
  ['desktop', undefined, 'orvane do notes calendar coach find trash alerts settings help'],
  // Former tabs are removed, "home" becomes "do", and newer tabs are added beside their default neighbours.
  [
    'desktop',
    [
      { id: 'home', hidden: true },
      { id: 'tasks' },
      { id: 'plan' },
      { id: 'sync' },
      { id: 'find' },
      { id: 'find' },
    ],
    'orvane (do) notes find trash calendar coach alerts settings help',
  ],
  [
    'phone',
    [{ id: 'settings', hidden: true }, { id: 'calendar' }, { id: 'sync', hidden: true }],
    'settings calendar notes (sync) do orvane coach find trash alerts help',
  ],
] as const)('the tabs of a %s, stored as %j', (device, stored, order) => {
  // The rows are readonly because of `as const`, so each is copied into a new array. A row without
  // a stored order gives an empty one, which leads to the default order.
  const settings = { tabsDesktop: [...(stored ?? [])], tabsPhone: [...(stored ?? [])] };
  expect(ids(resolveTabOrder(settings, device))).toBe(order);
});

test('the phone’s bar has the first visible tabs, and the others are in the menu', () => {
  const tabs = [{ id: 'do' }, { id: 'notes', hidden: true }, { id: 'coach' }, { id: 'find' }, { id: 'help' }];
  // “notes” is hidden and “coach” is refused by the callback, so neither uses up one of the two
  // places.
  expect(splitPhoneTabs(tabs, (id) => id !== 'coach', 2)).toEqual({ bar: ['do', 'find'], more: ['help'] });
});

test("the sections of the sidebar keep their order, and the two main ones can't be hidden", () => {
  const sidebarSections = [{ id: 'boards', hidden: true }, { id: 'links', hidden: true }, { id: 'x' }];
  // “boards” becomes “lists” and “x” is dropped, leaving “lists (links)”. Views then goes to 0,
  // shared to 2 and tags to 4.
  expect(ids(sidebarSectionOrder({ sidebarSections }))).toBe('views lists shared (links) tags');
  expect(visibleSidebarSections({ sidebarSections })).toEqual(['views', 'lists', 'shared', 'tags']);
});
