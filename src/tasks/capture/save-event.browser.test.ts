import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { workCalendar } from '#kit/google-calendar.ts';
import { field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { shellToast } from '#shell/toast.ts';
import { registerCaptureParts } from './capture-parts.ts';
import { closeCreateSheet } from './create-frame.ts';
import { openNew } from './create-sheet.ts';

afterEach(() => {
  closeCreateSheet();
  document.body.replaceChildren();
  localStorage.clear();
});

test('an event made before Google was connected does not keep later ones out of the Google calendar', async () => {
  const store = makeStore();
  registerCaptureParts({ createEvent: async () => ({ id: 'made' }) });
  const open = () => openNew(store, { kind: 'event', toast: shellToast(store) });
  open();
  await userEvent.keyboard('Lunch');
  press('Save');
  await vi.waitFor(() => expect(store.data.events).toHaveLength(1));

  store.setCalendarSources([workCalendar]);
  store.markSynced(workCalendar.id);
  open();
  expect(field('Calendar').value).toBe(workCalendar.id);
});
