import { deviceTimeZone, zoneCityName, zonesDiffer } from '#foundation/dates.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { followChanges } from '#foundation/ui/redraw.ts';
import { afterNextToast, whenReplaced } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';

const zoneAskedKey = 'orvane.zoneAsked';

/** Whether the person has already chosen to keep the plan's zone on a device in the other one. */
function zoneAlreadyAsked(pair: string): boolean {
  try {
    return localStorage.getItem(zoneAskedKey) === pair;
  } catch {
    return false;
  }
}

function rememberZoneAsked(pair: string): void {
  try {
    localStorage.setItem(zoneAskedKey, pair);
  } catch {
    // The question is asked again at the next start.
  }
}

/** If the device is in another time zone than the plan, asks which one to use, until somebody has answered. */
export function askAboutTimeZone(store: PlanStore): void {
  const planZone = store.data.settings.timeZone;
  const deviceZone = deviceTimeZone();
  if (!planZone || !zonesDiffer(planZone, deviceZone)) return;
  const pair = `${planZone}|${deviceZone}`;
  if (zoneAlreadyAsked(pair) || document.querySelector('.zone-ask')) return;

  const here = zoneCityName(deviceZone);
  const there = zoneCityName(planZone);
  const answer = (label: string, takesDevice: boolean) =>
    makeButton(
      'toast-act',
      () => {
        bar.remove();
        // After the device's zone was taken, the zones only differ again when another device has changed the plan's. On
        // the way home from the next journey, that has to be asked again.
        if (takesDevice) store.updateSettings({ timeZone: deviceZone });
        else rememberZoneAsked(pair);
      },
      label,
    );
  const bar = makeDiv(
    'toast toast-choices zone-ask',
    makeSpan('toast-text', `This device is on ${here} time; Orvane is using ${there} time.`),
    makeSpan('toast-acts', answer(`Use ${here}`, true), answer(`Keep ${there}`, false)),
  );
  bar.role = 'status';
  document.body.append(bar);
  whenReplaced(bar, () => afterNextToast(() => askAboutTimeZone(store)));
  // Another device may have answered meanwhile.
  followChanges(bar, () => {
    if (store.data.settings.timeZone !== planZone) bar.remove();
  });
}
