import { expect, test, vi } from 'vitest';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { offerUnsavedText } from './unsaved-text.ts';

const shown = () => document.querySelector('.toast .toast-text')?.textContent ?? '';
const press = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('.toast button')]
    .find(({ textContent }) => textContent === label)
    ?.click();

test("each text that couldn't be saved stays on the screen until it is copied or discarded, whatever other toasts appear", async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValueOnce(new Error('not now'));
  write.mockResolvedValue(undefined);
  offerUnsavedText('Two seats');
  offerUnsavedText('By the window');
  expect(shown()).toBe('Not saved: “Two seats”');
  showLightToast('Copied', 100);
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “Two seats” and 1 more'), 5_000);

  press('Copy');
  await vi.waitFor(() => expect(write).toHaveBeenCalledTimes(1));
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “Two seats” and 1 more'));
  press('Copy');
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “By the window”'));
  press('Drop');
  await new Promise((done) => setTimeout(done, 50));
  expect(shown()).toBe('');
  expect(write.mock.calls).toEqual([['Two seats'], ['Two seats']]);
});
