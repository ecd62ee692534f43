import { Signal } from '#foundation/signals.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { SettingsContext, SettingsGroup } from './settings-groups.ts';

/** The panel that a phone shows. Undefined stands for the first one. */
const shownPanel = new Signal<string | undefined>(undefined);

function renderPanel(group: SettingsGroup, context: SettingsContext): HTMLElement {
  return buildElement(
    'section',
    { class: 'gs-panel', 'aria-label': group.label },
    buildElement('h2', { class: 'gs-panel-name' }, group.label),
    group.body(context),
  );
}

/** Groups as panels side by side. A phone shows one at a time, with tabs to switch between them. */
export function renderPanels(panels: readonly SettingsGroup[], context: SettingsContext): HTMLElement {
  const draw = (group: SettingsGroup) => part(group.id, () => renderPanel(group, context));
  if (!isPhoneWidth()) {
    const half = Math.ceil(panels.length / 2);
    const halves = [panels.slice(0, half), panels.slice(half)];
    return makeDiv(
      'gs-panels',
      halves.map((some) => makeDiv('gs-panels-half', some.map(draw))),
    );
  }

  const shown = panels.find(({ id }) => id === shownPanel.value) ?? panels[0];
  const choices = panels.map(({ id, panel = '' }) => ({ id, label: panel }));
  const choose = (id: string) => {
    shownPanel.value = id;
  };
  return makeDiv(
    'gs-panels',
    buildSegments('Part of the Assistant’s settings', choices, shown?.id ?? '', choose),
    shown && draw(shown),
  );
}
