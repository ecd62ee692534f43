import { afterEach, expect, test } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { button } from '#kit/screen.ts';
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
