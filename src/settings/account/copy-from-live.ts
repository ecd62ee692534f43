import { copyFromLive } from '#cloud/developer-copy.ts';
import { buildConfig, isDevBuild } from '#foundation/build-settings.ts';
import { Signal } from '#foundation/signals.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, type Child } from '#foundation/ui/element.ts';
import { explainedRow, looseOnCard, settingsCard } from '#settings/settings-card.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The progress or result of the last copy. */
const report = new Signal('');

/** The card that copies the live data of a developer to the development version. It exists only there. */
export function copyFromLiveCard(store: PlanStore): Child {
  const { appOrigin } = buildConfig;
  if (!isDevBuild() || appOrigin === location.origin) return undefined;
  const tell = (message: string) => {
    report.value = message;
  };
  const copy = () => {
    tell(`Waiting for ${new URL(appOrigin).host}…`);
    copyFromLive(store, tell);
  };
  return settingsCard(
    explainedRow(
      'Copy your live data into dev',
      'Live is not changed. A backup of your dev data downloads first.',
      confirmButton({ label: 'Copy from live', confirm: 'Replace everything on dev', onConfirm: copy }),
    ),
    report.value && looseOnCard(buildElement('p', { class: 'gs-blurb', role: 'status' }, report.value)),
  );
}
