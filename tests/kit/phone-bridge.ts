import { onTestFinished } from 'vitest';
import type {
  LocalNotificationsPlugin,
  NotificationAction,
  PhoneAlarm,
  PhonePermission,
  PressRelay,
} from '#device/phone/reminders-plugin.ts';
import type { PhoneBridge } from '#foundation/phone-app.ts';

/** A note as somebody has changed it on a widget. */
interface NoteEditOnWidget {
  id: string;
  title: string;
  body: string;
  base: string;
  at: number;
  sent?: boolean;
}

/** The contents of a simulated phone. Tests set them, and check what has become of them. */
interface PhoneContents {
  /** The present permission for notifications, and what the person answers when they are asked for it. */
  permission: PhonePermission;
  answer: PhonePermission;
  alarms: (PhoneAlarm & { snoozed?: boolean })[];
  /** The notifications on its screen. */
  shown: PhoneAlarm[];
  /** Buttons that were pressed and that the application has not handled yet. */
  presses: NotificationAction[];
  plainNotifications: Parameters<LocalNotificationsPlugin['schedule']>[0]['notifications'];
  pushToken: string;
  relay: PressRelay | undefined;
  settingsOpened: number;
  widgets: { id: number; kind: string; config?: string; w?: number; h?: number }[];
  noteEdits: NoteEditOnWidget[];
  /** What the widgets were given last. */
  widgetContent:
    | {
        items: { id: number; content: string }[];
        defaults: Record<string, string>;
        applied: { id: string; at: number }[];
      }
    | undefined;
  wentHome: number;
  /** What the phone app reports about itself and about the page in it. */
  app: { apkCommit?: string; nativeLevel?: number };
  webStatus: string;
  installStatus: string;
  installed: string[];
  icon: string;
  /** The address that is open over the page. */
  openPage: string | undefined;
  /** Plug-ins that this build of the phone app doesn't have, and plug-ins whose every call fails. */
  missing: string[];
  failing: string[];
  /** Every call that has reached a plug-in, such as "Reminders.schedule". */
  calls: string[];
}

/** Makes a phone. Journeys send the text of this function to a browser, so it must not use anything outside itself. */
function buildPhone() {
  const fresh = (): PhoneContents => ({
    permission: 'granted',
    answer: 'granted',
    alarms: [],
    shown: [],
    presses: [],
    plainNotifications: [],
    pushToken: 'push-token',
    relay: undefined,
    settingsOpened: 0,
    widgets: [],
    noteEdits: [],
    widgetContent: undefined,
    wentHome: 0,
    app: { apkCommit: 'installed', nativeLevel: 1 },
    webStatus: 'fine',
    installStatus: 'started',
    installed: [],
    icon: 'classic',
    openPage: undefined,
    missing: [],
    failing: [],
    calls: [],
  });

  const listeners: Record<string, ((event: never) => void)[]> = {};
  const tell = (event: string, told: object = {}) => {
    for (const listener of listeners[event] ?? []) listener(told as never);
  };

  /** Removes the notification with a title from the screen. */
  const takeShown = (title: string): PhoneAlarm => {
    const found = phone.shown.find((each) => each.title === title);
    if (!found) {
      const titles = phone.shown.map((each) => each.title).join(', ');
      throw new Error(`The phone does not show "${title}", but: ${titles || 'nothing'}`);
    }
    phone.shown = phone.shown.filter((each) => each !== found);
    return found;
  };

  const phone = {
    ...fresh(),

    /** Rings everything that is due by now, without the application. Returns the titles. */
    ring(now = Date.now()): string[] {
      const due = phone.alarms.filter(({ at }) => at <= now).sort((one, other) => one.at - other.at);
      phone.alarms = phone.alarms.filter((alarm) => !due.includes(alarm));
      phone.shown = phone.shown.filter(({ key }) => !due.some((alarm) => alarm.key === key)).concat(due);
      return due.map(({ title }) => title);
    },

    /** Presses a button on the notification with a title. */
    press(title: string, action: string, at = Date.now()): void {
      const alarm = takeShown(title);
      if (!alarm.actions.includes(action)) {
        throw new Error(`"${title}" has no button "${action}", but: ${alarm.actions.join(', ')}`);
      }
      const { kind, objectId } = alarm;
      phone.presses.push({ action, kind, objectId, at });
      if (action === 'snooze') phone.alarms.push({ ...alarm, at: at + 3_600_000, snoozed: true });
      tell('Reminders.actions');
    },

    /** Taps the notification with a title. */
    tap(title: string): void {
      tell('Reminders.tap', { url: takeShown(title).url });
    },

    /** Taps a link on a widget. */
    tapWidget(url: string): void {
      tell('Reminders.tap', { url });
    },

    /** Makes the widgets ask for their content. */
    refreshWidgets(): void {
      tell('Widgets.refresh');
    },

    /** Opens an address that belongs to the phone app. */
    openAddress(url: string): void {
      tell('App.appUrlOpen', { url });
    },

    /** Makes it a phone that nobody has used yet, except for the given contents. */
    reset(contents: Partial<PhoneContents> = {}): void {
      Object.assign(phone, fresh(), contents);
    },
  };

  type Calls = Record<string, (given: never) => unknown>;
  const pluginCalls: Record<string, Calls> = {
    Reminders: {
      pending: () => ({ alarms: phone.alarms.map(({ at, actions, route, ...told }) => told) }),
      cancel({ ids }: { ids: number[] }) {
        phone.alarms = phone.alarms.filter(({ id }) => !ids.includes(id));
      },
      schedule({ alarms }: { alarms: PhoneAlarm[] }) {
        // The phone identifies alarms only by their number.
        phone.alarms = phone.alarms
          .filter(({ id }) => !alarms.some((alarm) => alarm.id === id))
          .concat(alarms);
      },
      shown: () => ({ shown: phone.shown.map(({ kind, objectId }) => ({ kind, objectId })) }),
      clearShown({ kind, ids }: { kind: string; ids: string[] }) {
        const before = phone.shown.length;
        phone.shown = phone.shown.filter((each) => each.kind !== kind || !ids.includes(each.objectId));
        return { cleared: before - phone.shown.length };
      },
      pushToken: () => ({ token: phone.pushToken }),
      setRelay(relay: PressRelay | Record<string, never>) {
        phone.relay = 'token' in relay ? (relay as PressRelay) : undefined;
      },
      takeActions: () => ({ actions: phone.presses.splice(0) }),
      openSettings() {
        phone.settingsOpened += 1;
      },
    },
    LocalNotifications: {
      checkPermissions: () => ({ display: phone.permission }),
      requestPermissions() {
        phone.permission = phone.answer;
        return { display: phone.permission };
      },
      schedule({ notifications }: Parameters<LocalNotificationsPlugin['schedule']>[0]) {
        phone.plainNotifications.push(...notifications);
      },
    },
    Widgets: {
      list: () => ({ widgets: phone.widgets }),
      setConfig({ id, config }: { id: number; config: string }) {
        phone.widgets = phone.widgets.map((widget) => (widget.id === id ? { ...widget, config } : widget));
      },
      noteEdits: () => ({ edits: phone.noteEdits }),
      setContent(content: NonNullable<PhoneContents['widgetContent']>) {
        phone.widgetContent = content;
        const isApplied = ({ id, at }: NoteEditOnWidget) =>
          content.applied.some((edit) => edit.id === id && edit.at === at);
        phone.noteEdits = phone.noteEdits.filter((edit) => !isApplied(edit));
      },
      home() {
        phone.wentHome += 1;
      },
    },
    AppUpdate: {
      confirm: () => {},
      checkWeb: () => ({ status: phone.webStatus }),
      info: () => phone.app,
      installApk({ url }: { url: string }) {
        phone.installed.push(url);
        return { status: phone.installStatus };
      },
    },
    AppIcon: {
      get: () => ({ icon: phone.icon }),
      set({ icon }: { icon: string }) {
        phone.icon = icon;
      },
    },
    App: {},
    Browser: {
      open({ url }: { url: string }) {
        phone.openPage = url;
      },
      close() {
        phone.openPage = undefined;
      },
    },
  };

  /**
   * Everything is copied, because it crosses the real bridge as text: neither side can change what the other one has.
   */
  const copied = (value: unknown) => (value === undefined ? undefined : structuredClone(value));

  const bridge: PhoneBridge = {
    isNativePlatform: () => true,
    isPluginAvailable: (name) => name in pluginCalls && !phone.missing.includes(name),
    registerPlugin(name) {
      const calls = Object.entries(pluginCalls[name] ?? {}).map(([call, answer]) => [
        call,
        async (given: unknown) => {
          phone.calls.push(`${name}.${call}`);
          if (phone.failing.includes(name)) throw new Error(`The phone's ${name} fails.`);
          return copied(answer(copied(given) as never));
        },
      ]);
      return {
        ...Object.fromEntries(calls),
        addListener(event: string, listener: (told: never) => void) {
          const heard = `${name}.${event}`;
          listeners[heard] = [...(listeners[heard] ?? []), listener];
        },
      };
    },
  };
  return { phone, bridge };
}

/** A simulated phone. */
export type MadeUpPhone = ReturnType<typeof buildPhone>['phone'];

// A page gets each plug-in from the bridge only once, so all tests of a file share one phone.
const { phone, bridge } = buildPhone();

/** Runs the rest of a test inside the phone app, on a phone that nobody has used yet except for the given contents. */
export function openOnPhone(contents: Partial<PhoneContents> = {}): MadeUpPhone {
  phone.reset(contents);
  globalThis.phoneBridge = bridge;
  onTestFinished(() => {
    globalThis.phoneBridge = undefined;
  });
  return phone;
}

/**
 * A script that puts a page inside the phone app before the page starts. The phone is then the page's `madeUpPhone`.
 */
export const phoneScript = `({ phone: globalThis.madeUpPhone, bridge: globalThis.phoneBridge } = (${buildPhone})());`;
