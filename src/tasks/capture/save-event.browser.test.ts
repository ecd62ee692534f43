import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { workCalendar } from '#kit/google-calendar.ts';
import { field, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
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

test('says so if the current space does not show the calendar that gets the event', async () => {
  const store = makeStore();
  store.setCalendarSources([workCalendar]);
  store.markSynced(workCalendar.id);
  registerCaptureParts({ createEvent: async () => ({ id: 'made' }) });
  setCurrentSpace(store.data, store.addSpace('Studio')?.id);
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  const add = async (calendar: string) => {
    openNew(store, { kind: 'event', toast: shellToast(store) });
    await userEvent.keyboard('Lunch');
    await userEvent.selectOptions(field('Calendar'), calendar);
    press('Save');
  };
  await add(workCalendar.name);
  await vi.waitFor(() => expect(toastText()).toBe('Event added outside this space'));
  await add('Orvane only');
  await vi.waitFor(() => expect(toastText()).toBe('Event added'));
});
