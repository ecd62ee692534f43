/*
 * Checks how the stored `show` and `fold` of a block turn into a visibility on each screen, and
 * how `withVisibility` turns a picked visibility back into them.
 */
import { expect, test } from 'vitest';
import { blockVisibility, visibilityChoices, withVisibility } from './block-visibility.ts';

test('a block that only phones show is hidden on the desktop, and cannot be hidden on phones too', () => {
  const block = { show: 'phone' } as const;
  expect(blockVisibility(block, 'desktop')).toBe('hidden');
  expect(visibilityChoices(block, 'phone')).toEqual(['visible', 'collapsed']);
  expect(visibilityChoices(block, 'desktop')).toContain('hidden');
  // Hiding it on phones as well would leave no screen, so `withVisibility` falls back to the other
  // one, the desktop.
  expect(withVisibility(block, 'phone', 'hidden').show).toBe('desktop');
});

test.each([
  [{ fold: 'phone' }, 'desktop', 'collapsed', { fold: 'both' }],
  [{ fold: 'both' }, 'phone', 'visible', { fold: 'desktop' }],
  [{ fold: 'desktop' }, 'desktop', 'hidden', { show: 'phone' }],
  [{ show: 'phone' }, 'desktop', 'visible', {}],
] as const)('%o on the %s made %s is stored as %o', (block, screen, picked, stored) => {
  expect(withVisibility(block, screen, picked)).toEqual({ show: undefined, fold: undefined, ...stored });
});
