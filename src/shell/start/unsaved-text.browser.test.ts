/*
 * Exercises the offers of unsaved text in a real page: the tests offer texts, read the toast from
 * the document and press its buttons. The kept texts are in device storage, while the toast on the
 * screen belongs to the module, so both outlive a test and are cleared before each one. Toasts
 * that follow another may come later, hence the waiting.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { refusedWordsKey } from '#cloud/sharing/share-storage.ts';
import { removeStoredKey } from '#foundation/device-storage.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import {
  endOffersInPlace,
  offerLostWords,
  offerRefusedWords,
  offerUnsavedText,
  takeBackOffer,
} from './unsaved-text.ts';

beforeEach(() => {
  vi.restoreAllMocks();
  removeStoredKey(refusedWordsKey);
  // A browser sends `storage` events only to other tabs, so removing the key here wouldn't reach
  // the module's listener. The event sent by hand closes an offer left on the screen; otherwise
  // the module would count it as still shown and hold back the next one.
  dispatchEvent(new StorageEvent('storage', { key: refusedWordsKey }));
});

const shown = () => document.querySelector('.toast .toast-text')?.textContent ?? '';
const press = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('.toast button')]
    .find(({ textContent }) => textContent === label)
    ?.click();

test("each text that couldn't be saved stays on the screen until it is copied or discarded, whatever other toasts appear", async () => {
  // Only the first write fails, so the first press of Copy has to leave the text in the list.
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValueOnce(new Error('not now'));
  write.mockResolvedValue(undefined);
  offerUnsavedText('Two seats');
  offerUnsavedText('By the window');
  expect(shown()).toBe('Not saved: “Two seats”');
  showLightToast('Copied', 100);
  // The toast was built when one text was kept. It counts the second one only now, because it is
  // built anew after the light toast.
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “Two seats” and 1 more'));

  press('Copy');
  await vi.waitFor(() => expect(write).toHaveBeenCalledTimes(1));
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “Two seats” and 1 more'));
  press('Copy');
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “By the window”'));
  press('Drop');
  // Nothing should follow, and that can't be waited for, so a late toast gets 50 ms to appear.
  await new Promise((done) => setTimeout(done, 50));
  expect(shown()).toBe('');
  expect(write.mock.calls).toEqual([['Two seats'], ['Two seats']]);
});

test('a text that the person goes on writing is offered once, as it is in the end', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue(undefined);
  const refuse = (recordId: string, note: string, reason = '') =>
    offerRefusedWords({ userId: 'u', shareId: 's', recordId, change: { data: { note } }, over: {} }, reason);
  const begun = 'The electricity company needs the meter reading of the last day.';
  refuse('t-power', begun);
  // It has the same share and record as the line before, so it replaces that text in storage,
  // while the toast still shows the earlier one. Copy must look up the newest version.
  refuse('t-power', `${begun} And the new address.`);
  refuse('t-van', 'The', 'You can only view this now.');
  // The text has 64 characters and is cut at 60, just after a space, which is trimmed before the
  // ellipsis.
  expect(shown()).toBe('Not saved: “The electricity company needs the meter reading of the last…”');
  press('Copy');
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “The”\nYou can only view this now.'));
  expect(write.mock.calls).toEqual([[`${begun} And the new address.`]]);
  press('Drop');
});

test('a text is no longer offered once all of it was saved in its place', async () => {
  const changeTo = (note: string) => ({
    userId: 'u',
    shareId: 's',
    recordId: 't-snacks',
    change: { data: { note } },
    over: {},
  });
  offerRefusedWords(changeTo('Cake and tea'), '');
  offerUnsavedText('Two seats');
  // “Cake” doesn't contain the whole offered text, so the offer has to stay.
  takeBackOffer(changeTo('Cake'));
  await vi.waitFor(() => expect(shown()).toContain('Cake and tea'));
  takeBackOffer(changeTo('Cake and tea with sugar'));
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “Two seats”'));
  press('Drop');
  await new Promise((done) => setTimeout(done, 50));
  expect(shown()).toBe('');
});

test('a text is no longer offered once somebody has restored what it was in', async () => {
  offerLostWords({ shareId: 's', recordId: 't-hotel', texts: { title: 'Book the hotel' }, reason: '' });
  const lookAgain = (restored: string) => endOffersInPlace(({ recordId }) => recordId === restored);
  lookAgain('t-snacks');
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “Book the hotel”'));
  lookAgain('t-hotel');
  // No waiting is needed, since ending an offer hides its toast at once.
  expect(shown()).toBe('');
});

test('an offer that another tab has ended disappears here too', async () => {
  offerUnsavedText('Two seats');
  await vi.waitFor(() => expect(shown()).toBe('Not saved: “Two seats”'));
  removeStoredKey(refusedWordsKey);
  dispatchEvent(new StorageEvent('storage', { key: refusedWordsKey }));
  expect(shown()).toBe('');
});
