/*
 * Checks the settings of the Blocks page from its controls through to the store: each change must
 * land in the person's settings under the id of its list, and no dashboard may be created.
 */
import { expect, test } from 'vitest';
import { makeList } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderBlocksPage } from './blocks-page.ts';

registerPages({ blocks: renderBlocksPage });

test('settings of the Blocks page add up list by list, and belong to the person', () => {
  const store = makeStore({ lists: [makeList('Home'), makeList('Work')] });
  openRoomPage(store, 'blocks');
  const shown = () => store.data.settings.blocksPage;
  expect(document.querySelector('.is-skyline')).not.toBeNull();
  expect(shown()).toBeUndefined();

  press('Blocks Settings');
  const makesBlocks = (name: string) =>
    [...document.querySelectorAll('.play-group-name')]
      .find(({ textContent }) => textContent === name)
      ?.querySelector('input') as HTMLInputElement;
  press('Color of Work');
  makesBlocks('Home').click();
  // The click on Home changed the settings while the colours of Work were open. They must stay
  // open, because the next press looks for Orange there.
  expect(button('Color of Work').ariaExpanded).toBe('true');
  press('Orange', button('Color of Work').parentElement as HTMLElement);
  expect(shown()).toEqual({ groups: { 'l-home': { off: true }, 'l-work': { hue: 35 } } });

  makesBlocks('Home').click();
  press('Its own', button('Color of Work').parentElement as HTMLElement);
  // A list that is back at its defaults loses its entry, so `groups` ends up empty instead of
  // holding `off: false`.
  expect(shown()).toEqual({ groups: {} });
  expect(store.data.dashboards).toEqual([]);
});
