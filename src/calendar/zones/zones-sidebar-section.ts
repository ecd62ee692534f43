import './zones-sidebar-section.css';
import { calendarRow } from '#calendar/sources/source-row.ts';
import { todayKey } from '#foundation/dates.ts';
import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { smallCheckbox } from '#foundation/ui/fields.ts';
import { zonesOf } from '#plan/calendar/zones.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openZoneEditor } from './zone-editor.ts';
import { zonesHelpButton } from './zones-help-button.ts';
import { zonesShown } from './zones-shown.ts';

const openKey = 'orvane.zonesOpen';

function zoneRow(store: PlanStore, zone: TimeBlock): HTMLElement {
  const { id, name, hue, dns } = zone;
  const hidden = () => store.data.settings.zonesHidden ?? [];
  const isOn = !hidden().includes(id);
  const row = calendarRow({
    name,
    shows: `Show ${name}`,
    isOn,
    colour: dns ? 'var(--ink-faint)' : hueColor(hue),
    windowKey: `zone:${id}`,
    flip: () => {
      const others = hidden().filter((other) => other !== id);
      store.updateSettings({ zonesHidden: isOn ? [...others, id] : others });
    },
    openSettings: () => openZoneEditor(store, { block: zone }),
  });
  row.classList.toggle('is-off', !isOn || !zonesShown(store));
  return row;
}

/** The dedicated zones in the calendar's sidebar, with their visibility, and a button for adding one. */
export function zonesSidebarSection(store: PlanStore): HTMLElement {
  const isShown = zonesShown(store);
  const isOpen = readStoredText(openKey) === '1';
  const box = smallCheckbox(isShown, 'Show Dedicated zones');
  box.addEventListener('change', () => store.updateSettings({ timeBlocksHidden: isShown }));
  const fold = () => writeStoredText(openKey, isOpen ? '0' : '1');
  // This button is always the first one, so that the focus returns to it although other buttons appear and disappear.
  const caret = makeButton('zones-caret side-act is-steady', fold, isOpen ? '▾' : '▸');
  caret.ariaLabel = isOpen ? 'Hide the zones' : 'Show the zones';
  caret.ariaExpanded = String(isOpen);
  const name = makeButton('zones-head-name', fold, 'Dedicated zones');
  const zones = [...zonesOf(store.data)].sort((a, b) => Number(a.dns ?? false) - Number(b.dns ?? false));
  const addZone = () => openZoneEditor(store, { seed: { date: todayKey(), start: '09:00', end: '11:00' } });
  return makeDiv(
    'zones-side',
    makeDiv(
      isShown ? 'nav-row zones-head' : 'nav-row zones-head is-off',
      box,
      name,
      zonesHelpButton(),
      caret,
    ),
    isOpen && [
      zones.map((zone) => zoneRow(store, zone)),
      makeButton('text-btn is-adder', addZone, '+ Dedicated zone'),
    ],
  );
}
