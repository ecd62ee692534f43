import {
  subscribePush,
  unsubscribePush,
  type WebPushResult,
  type WebPushState,
  webPushState,
  webPushStateLabels,
} from '#device/web-push.ts';
import { Trigger, track } from '#foundation/signals.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { explainedRow } from '#settings/settings-card.ts';
import type { SettingsContext } from '#settings/settings-groups.ts';

const label = 'Let Assistant reach me when Orvane is closed';

/** The state of push notifications in this browser, for the person who is signed in. */
interface Shown {
  readonly userId: string | null | undefined;
  /** Undefined while it is being checked. */
  readonly state?: WebPushState;
  readonly error?: string | undefined;
  readonly isBusy?: boolean;
}

const changes = new Trigger();
let shown: Shown | undefined;

/** The switch for messages of the Assistant that arrive in this browser while the application is closed. */
export function pushRow({ sync }: SettingsContext): HTMLElement | undefined {
  track(changes);
  if (!sync) return undefined;
  const { userId } = sync;
  const show = (next: Omit<Shown, 'userId'>) => {
    shown = { userId, ...next };
    changes.note();
  };
  if (shown?.userId !== userId) shown = undefined;
  if (!shown) {
    shown = { userId };
    void webPushState(sync).then(
      (state) => show({ state }),
      () => show({ state: 'unsupported' }),
    );
  }
  const { state, error, isBusy = false } = shown;
  const isOn = state === 'on';
  const flip = async () => {
    show({ state: isOn ? 'on' : 'off', isBusy: true });
    const change: Promise<WebPushResult> = isOn
      ? unsubscribePush((method, path) => sync.rest(method, path))
      : subscribePush(sync);
    show(
      await change.catch(({ message }) => ({
        state: 'off' as const,
        error: `Could not subscribe: ${message}`,
      })),
    );
  };
  return explainedRow(
    label,
    [state ? webPushStateLabels[state] : 'Checking…', error && makeDiv('gs-status is-bad', error)],
    buildSwitchSelect({
      label,
      on: isOn,
      onWord: 'On',
      offWord: 'Off',
      busyWord: isBusy ? '…' : undefined,
      disabled: isBusy || (state !== 'on' && state !== 'off'),
      flip: () => void flip(),
    }),
  );
}
