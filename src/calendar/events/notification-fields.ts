import { nowStamp } from '#foundation/dates.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { numberField, selectControl } from '#foundation/ui/setting-rows.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { EventForm } from '#plan/calendar/event-form.ts';
import { noticeUnitOf, noticeUnits } from '#plan/calendar/event-notifications.ts';
import { ringOfEvent } from '#plan/reminders/ring-obstacles.ts';
import { ringLine } from '#tasks/pickers/ring-line.ts';
import { windowRow } from '#tasks/window/item-window.ts';
import { calendarOf, type EventFieldsView } from './fields-view.ts';

type Notice = EventForm['reminders'][number];

const mostNotices = 5;
const mostOfUnit = 9_999;
const usualNotice: Notice = { minutes: 30, method: 'popup' };

const methods = [
  { id: 'popup', label: 'Notification' },
  { id: 'email', label: 'Email' },
] as const;
const unitChoices = noticeUnits.map(({ minutes, word }) => ({
  id: String(minutes),
  label: `${word}s`,
}));

/** The reminders of an event. */
export function noticesRow(view: EventFieldsView): HTMLElement {
  const { store, draft, event, change } = view;
  const isOwn = isLocalCalendarId(draft.calendarId);
  const calendarNotices = calendarOf(view)?.defaultReminders ?? [];
  // Computed on every change, because leaving another field may just have changed them.
  const usual = calendarNotices.map((minutes): Notice => ({ minutes, method: 'popup' }));
  const notices = (): Notice[] => (draft.form.remindDefault ? usual : draft.form.reminders);
  const setAll = (reminders: Notice[]) => change({ remindDefault: false, reminders });

  const lines = notices().map((notice) => {
    const { minutes, method } = notice;
    const unit = noticeUnitOf(minutes);
    let shown = notice;
    const replace = (...next: Notice[]) => {
      setAll(notices().flatMap((each) => (each === shown ? next : each)));
      [shown = shown] = next;
    };
    const setOne = (changes: Partial<Notice>) => replace({ ...shown, ...changes });
    const name = 'Remove this notification';
    const remove = removeButton(name, () => replace(), { title: name });
    const how = selectControl('How', method, methods, (id) => setOne({ method: id }));
    how.dataset.keepSelect = '';
    return makeDiv(
      'ev-line ev-notice',
      // The plan's own calendar can't send e-mails.
      isOwn ? makeSpan('', 'Notification') : how,
      numberField('How long before', minutes / unit.minutes, { min: 0, max: mostOfUnit, empty: 0 }, (n) =>
        setOne({ minutes: n * unit.minutes }),
      ),
      selectControl('Unit', String(unit.minutes), unitChoices, (id) =>
        setOne({ minutes: (shown.minutes / unit.minutes) * Number(id) }),
      ),
      makeSpan('', 'before'),
      remove,
    );
  });
  const { allDay, startDate, startTime, freq } = draft.form;
  const before = notices().map(({ minutes }) => minutes);
  const ring = isOwn ? ringOfEvent(startDate, allDay ? null : startTime, before, freq !== '') : undefined;
  // Nobody expects an event to ring that was there and is over.
  const isOver = event && ring?.begins && ring.begins < nowStamp();
  const controls = [
    lines,
    draft.form.remindDefault && !lines.length && makeDiv('ev-hint', 'Calendar default'),
    lines.length < mostNotices &&
      makeButton('add-btn', () => setAll([...notices(), usualNotice]), 'Add notification'),
    !isOver && ringLine(store, ring),
  ];
  return windowRow('Notifications', controls, isPhoneWidth());
}
