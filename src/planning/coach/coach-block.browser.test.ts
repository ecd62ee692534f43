import { afterEach, expect, test } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makeTask } from '#kit/plans.ts';
import { button, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderCoachBlock } from './coach-block.ts';

const box = makeDiv('dash-body');
afterEach(() => box.remove());

test('when a suggestion gets too small for its buttons, the focus moves to the cross that does the same', async () => {
  const today = '2026-03-04';
  setClock(`${today}T10:00:00Z`);
  const store = makeStore({ tasks: [makeTask('Write', { scheduledFor: today })] });
  box.style.cssText = 'height: 600px; overflow: hidden; width: 300px';
  box.append(renderCoachBlock({ store, host: undefined }));
  document.body.append(box);
  button('Not now').focus();
  box.style.height = '60px';
  await expect.poll(() => document.activeElement?.className).toBe('icon-btn ct-hide');
});

test('the next suggestion is reached at the same place, however long the one before it was', () => {
  setClock('2026-03-04T10:00:00Z');
  const name = 'Read a chapter of a book that has nothing to do with work before going to bed';
  const store = makeStore({ habits: [makeHabit(name)] });
  box.style.cssText = 'height: 600px; overflow: hidden; width: 300px';
  box.replaceChildren(followedDiv('', () => [renderCoachBlock({ store, host: undefined })]));
  document.body.append(box);
  const place = () => button('Next suggestion').getBoundingClientRect().top;
  const before = [place(), document.querySelector('.ct')?.clientHeight];
  press('Next suggestion');
  expect(place()).toBe(before[0]);
  expect(document.querySelector('.ct')?.clientHeight).not.toBe(before[1]);
});
