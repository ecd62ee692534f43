import { expect, test } from 'vitest';
import { sidebarSectionOrder, visibleSidebarSections } from './sections.ts';
import { resolveTabOrder, splitPhoneTabs } from './tabs.ts';

const ids = (tabs: readonly { id: string; hidden?: boolean }[]) =>
  tabs.map(({ id, hidden }) => (hidden ? `(${id})` : id)).join(' ');

test.each([
  ['desktop', undefined, 'orvane do notes calendar coach find trash alerts settings help'],
  // Retired tabs go, the former "home" is "do", and newer tabs stand beside their neighbours.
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
  const settings = { tabsDesktop: [...(stored ?? [])], tabsPhone: [...(stored ?? [])] };
  expect(ids(resolveTabOrder(settings, device))).toBe(order);
});

test('the phone’s bar takes the first tabs that may show, the rest stand behind it', () => {
  const tabs = [{ id: 'do' }, { id: 'notes', hidden: true }, { id: 'coach' }, { id: 'find' }, { id: 'help' }];
  expect(splitPhoneTabs(tabs, (id) => id !== 'coach', 2)).toEqual({ bar: ['do', 'find'], more: ['help'] });
});

test('the sidebar’s sections keep their places, and the two main ones stay visible', () => {
  const sidebarSections = [{ id: 'boards', hidden: true }, { id: 'links', hidden: true }, { id: 'x' }];
  expect(ids(sidebarSectionOrder({ sidebarSections }))).toBe('views lists shared (links) tags');
  expect(visibleSidebarSections({ sidebarSections })).toEqual(['views', 'lists', 'shared', 'tags']);
});
