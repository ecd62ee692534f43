/*
 * Builds the notification settings: whether and when reminders come, which kinds show on which
 * devices, and the sound of a finished task. Changes to reminders go through `changeReminders` to
 * the store, while the sound is an ordinary setting. What the person wants and what the device
 * permits are separate, so the switch shows the setting and a note beside it tells of an obstacle.
 * In the phone app, the work with permissions, tests and alarms is done by a module that is loaded
 * on demand, so those places are filled in after drawing.
 */
import './notifications.css';
import {
  permissionAnswers,
  permissionNote,
  sendTestWebNotification,
  webNotificationPermission,
} from '#device/notifications.ts';
import { turnRemindersOn } from '#device/turn-reminders-on.ts';
import { clockTextOfHours } from '#foundation/dates.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { track } from '#foundation/signals.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { ReminderPrefs } from '#plan/document/settings-types.ts';
import {
  reminderDevices,
  reminderGroups,
  reminderOnDevice,
  reminderSettings,
  withReminderRoute,
} from '#plan/reminders/reminder-settings.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { explainedRow, settingsCard } from '#settings/settings-card.ts';
import { changeSettings, type SettingsContext, type SettingsGroup } from '#settings/settings-groups.ts';
import { assistantOffered } from '#shell/assistant-offered.ts';
import { pushRow } from './push-row.ts';

/** This code is only needed in the phone app. */
const onPhone = () => import('./phone-reminders.ts');

/**
 * The ids are the minutes as text, because a menu hands back the id of its entry. The row turns
 * "15" into the number 15 before it is stored.
 */
const leads = [0, 5, 10, 15, 30].map((minutes) => ({
  id: String(minutes),
  label: minutes === 0 ? 'At its time' : `${minutes} minutes before`,
}));

/**
 * Callers pass just the fields that change. Turning reminders off, for example, passes `enabled`
 * alone and leaves the hours out.
 */
function changeReminders({ store }: SettingsContext, changes: Partial<ReminderPrefs>): void {
  store.setReminders(changes);
}

/** The reason why this device shows no reminders, if there is one. */
function obstacle(context: SettingsContext, on: boolean): HTMLElement | undefined {
  if (isNativeApp()) {
    // Nothing else in this branch reads the answers to permission questions. Tracking them here
    // ties the note to them, so that it can be drawn again after an answer.
    track(permissionAnswers);
    const place = makeDiv('gs-test wrap-row');
    // The empty place is returned right away and filled in when the module has loaded. While
    // reminders are off, it stays empty.
    if (on) void onPhone().then(({ showPhoneObstacle }) => showPhoneObstacle(place, context));
    return place;
  }
  const permission = webNotificationPermission();
  const note = permissionNote(permission, on);
  // Only a refusal is marked as bad. A question that is still open gets the plain style, and
  // without a note nothing is drawn.
  return note ? makeDiv(permission === 'denied' ? 'gs-status is-bad' : 'gs-status', note) : undefined;
}

function reminderSwitch(context: SettingsContext, on: boolean): HTMLElement {
  const label = 'Notifications on this device';
  return explainedRow(
    label,
    // This is redrawn separately, so that the result of the test below stays while the person answers the browser's
    // question.
    [part('obstacle', () => obstacle(context, on)), makeDiv('', 'Off means off on all your devices.')],
    buildSwitchSelect({
      label,
      on,
      onWord: 'On',
      offWord: 'Off',
      flip: () => {
        // Turning reminders off needs only the setting. Turning them on also involves the
        // permission of the device, which the phone app and the browser ask for in different ways.
        if (on) changeReminders(context, { enabled: false });
        else if (isNativeApp()) void onPhone().then(({ turnOnAndAsk }) => turnOnAndAsk(context));
        else void turnRemindersOn(context.store);
      },
    }),
  );
}

async function sendTest(): Promise<string> {
  if (isNativeApp()) return (await onPhone()).testOnPhone();
  const sent = await sendTestWebNotification();
  // Any result other than "sent" is a state of the permission, and it gets the same wording as the
  // obstacle. Passing true fits, because the test row is drawn only while reminders are on.
  return sent === 'sent' ? 'Sent' : permissionNote(sent, true);
}

function testRow(): HTMLElement {
  // The click writes into this element directly, so the result stays until the row itself is drawn
  // again.
  const result = makeSpan('gs-status');
  result.role = 'status';
  const send = async () => {
    result.textContent = await sendTest();
  };
  return settingsRow(
    'Test',
    makeDiv('gs-test wrap-row', result, makeButton('mini-btn', send, 'Send a test')),
  );
}

/** The number of reminders that the phone has scheduled. */
function heldAlarmsRow(context: SettingsContext): HTMLElement {
  // The row is drawn in the phone app even while reminders are off, and its content arrives once
  // the module has loaded.
  const place = makeDiv('gs-test wrap-row');
  void onPhone().then(({ showHeldAlarms }) => showHeldAlarms(place, context));
  return settingsRow('Reminders held by Android', place);
}

function hourRow(
  context: SettingsContext,
  label: string,
  key: 'quietBefore' | 'quietAfter',
  hour: number,
): HTMLElement {
  // The entries run from 0 to 23, with the hour as the id and its clock text as the label, so
  // choosing "9 AM" stores 9.
  const hours = Array.from({ length: 24 }, (_, id) => ({ id: String(id), label: clockTextOfHours(id) }));
  return selectRow(label, String(hour), hours, (id) => changeReminders(context, { [key]: Number(id) }));
}

/** Whether and when the person gets reminders. */
export const remindersGroup: SettingsGroup = {
  id: 'reminders',
  section: 'notifications',
  label: 'Reminders',
  summary({ store }) {
    const { enabled, leadMinutes, quietBefore, quietAfter } = reminderSettings(store.data);
    if (!enabled) return 'Off';
    const lead = leadMinutes > 0 ? `${leadMinutes} minutes before` : 'at their time';
    // With a lead of 10 minutes and the hours 9 and 21, this reads "On · 10 minutes before · 9
    // AM–9 PM".
    return `On · ${lead} · ${clockTextOfHours(quietBefore)}–${clockTextOfHours(quietAfter)}`;
  },
  body(context) {
    const { data } = context.store;
    const { enabled, tasks, recaps, leadMinutes, quietBefore, quietAfter } = reminderSettings(data);
    // The opposite of the drawn value is stored under `key`, so one helper serves both tasks and
    // recaps.
    const flipRow = (label: string, key: 'tasks' | 'recaps', on: boolean) =>
      switchRow({ label, on, flip: () => changeReminders(context, { [key]: !on }) });
    return settingsCard(
      reminderSwitch(context, enabled),
      enabled && testRow(),
      experimentalOn(data) && pushRow(context),
      isNativeApp() && heldAlarmsRow(context),
      flipRow('Notify tasks with a time', 'tasks', tasks),
      // Whoever has switched it on can switch it off.
      (experimentalOn(data) || recaps) && flipRow('Recaps at their hour', 'recaps', recaps),
      enabled && [
        selectRow('Warning', String(leadMinutes), leads, (minutes) =>
          changeReminders(context, { leadMinutes: Number(minutes) }),
        ),
        hourRow(context, 'Not before', 'quietBefore', quietBefore),
        hourRow(context, 'Not after', 'quietAfter', quietAfter),
      ],
    );
  },
};

/** The kinds of reminders that are available. */
const groupsIn = (plan: PlanDocument) =>
  reminderGroups.filter(({ id }) => id !== 'assistant' || assistantOffered(plan));

/** Which kinds of reminders appear on which devices. */
export const reminderPlacesGroup: SettingsGroup = {
  id: 'where',
  section: 'notifications',
  label: 'Where they show',
  summary({ store: { data } }) {
    // Only the kinds on offer are checked. A route for the Assistant's reminders can't make this
    // "Custom" for a person who doesn't see that row.
    const isEverywhere = groupsIn(data).every((group) =>
      reminderDevices.every((device) => reminderOnDevice(data, group.id, device.id)),
    );
    return isEverywhere ? 'Everywhere' : 'Custom';
  },
  body(context) {
    const { data } = context.store;
    const rows = groupsIn(data).map((group) =>
      buildElement(
        'tr',
        null,
        buildElement('th', { scope: 'row' }, group.label),
        reminderDevices.map((device) => {
          const on = reminderOnDevice(data, group.id, device.id);
          const flip = () => {
            // The routes are read again at the click, because the new value is built from all of
            // them. Routes kept from the time of drawing could undo a switch flipped since.
            const { where } = reminderSettings(context.store.data);
            changeReminders(context, { where: withReminderRoute(where, group.id, device.id, !on) });
          };
          // The menu has no visible label of its own, so its name joins the row and the column, as
          // in "Habits on phone".
          const label = `${group.label} on ${device.label.toLowerCase()}`;
          // A watch shows only what the phone sends it.
          const disabled = device.id === 'watch' && !reminderOnDevice(data, group.id, 'phone');
          return buildElement('td', null, buildSwitchSelect({ label, on, flip, disabled }));
        }),
      ),
    );
    // The devices are in the same order as the cells of each row. The empty cell before them
    // stands above the names of the kinds.
    const heads = reminderDevices.map(({ label }) => buildElement('th', { scope: 'col' }, label));
    const table = buildElement(
      'table',
      { class: 'gs-where', 'aria-label': 'Where they show' },
      buildElement('thead', null, buildElement('tr', null, buildElement('td'), heads)),
      buildElement('tbody', null, rows),
    );
    return settingsCard(makeDiv('gs-scroll', table));
  },
};

/** The sounds of the application. */
export const soundsGroup: SettingsGroup = {
  id: 'sounds',
  section: 'notifications',
  label: 'Sounds',
  // A missing setting counts as on, here and in the body. Both must compare with false, or the
  // summary would contradict the switch.
  summary: ({ store }) => (store.data.settings.sounds === false ? 'No' : 'Yes'),
  body(context) {
    const on = context.store.data.settings.sounds !== false;
    const flip = () => changeSettings(context, { sounds: !on });
    return settingsCard(switchRow({ label: 'Sound when a task is done', on, flip }));
  },
};
