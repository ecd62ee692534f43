import { setUnsentEventSending } from '#cloud/google/unsent-events.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { canReachGoogle } from '#foundation/build-settings.ts';
import { calledLate, drawnLate } from '#foundation/ui/late.ts';
import type { FramePieces } from '#shell/frame-pieces.ts';
import { whenShellStarts } from '#shell/layers.ts';
import type { Openers } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import { registerCaptureParts } from '#tasks/capture/capture-parts.ts';
import { resetCalendarCursor, setCalendarCursor } from './calendar-state.ts';
import { unsavedEvent } from './events/unsaved-event.ts';

// How the rest of the application reaches the calendar. Its screens are loaded later, in the background.

registerPages({
  calendar: drawnLate(async () => (await import('./page/calendar-page.ts')).renderCalendarPage),
});

const syncing = aheadOfUse(() => import('./events/calendar-sync.ts'));
export const calendarFramePieces = {
  renderCalendarSidebar: drawnLate(
    async () => (await import('./page/calendar-sidebar.ts')).renderCalendarSidebar,
  ),
  syncCalendars: async (store) => (await syncing()).syncCalendars(store),
} satisfies Partial<FramePieces>;

const zoneEditor = aheadOfUse(() => import('./zones/zone-editor.ts'));
onLeavePage(resetCalendarCursor, (from, to) => from.page === 'calendar' && to.page !== 'calendar');

const eventEditor = aheadOfUse(() => import('./events/event-editor.ts'));
const eventPopover = aheadOfUse(() => import('./events/event-popover.ts'));
const deletingEvents = aheadOfUse(() => import('./events/delete-event.ts'));
const openStoredEvent = calledLate(async () => (await eventPopover()).openEvent);
export const calendarOpeners = {
  setCalendarCursor,
  openZoneEditor: calledLate(async () => (await zoneEditor()).openZoneEditor),
  openEventEditor: (store, options) => {
    if (options.event) openStoredEvent(store, options);
    // A new event has words from another window, which would be lost if it didn't open.
    else void eventPopover().then(({ openEvent }) => openEvent(store, options));
  },
  openEventPopover: calledLate(async () => (await eventPopover()).openEventPopover),
  deleteEventWithUndo: async (...details) => void (await deletingEvents()).deleteEventWithUndo(...details),
} satisfies Partial<Openers>;
whenShellStarts(async ({ store }) => {
  if (unsavedEvent()) (await eventEditor()).offerUnsavedEvent(store);
});

whenShellStarts((shell) => {
  aheadOfUse(async () =>
    (await import('./subscriptions/reload-subscriptions.ts')).keepUpCalendarLinks(shell),
  );
});

// Registered from the start, so that events which are added in the first second go to the same calendar as later ones.
if (canReachGoogle()) {
  const making = aheadOfUse(() => import('./events/make-event.ts'));
  const left = aheadOfUse(() => import('./events/send-unsent-events.ts'));
  setUnsentEventSending(async (...details) => (await left()).sendLeftEvent(...details));
  registerCaptureParts({
    createEvent: async (...details) => (await making()).makeEvent(...details),
    afterWrite: async (...details) => (await syncing()).afterWrite(...details),
  });
}
