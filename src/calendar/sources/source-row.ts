/*
 * Draws one row of the calendar list and connects it to the store. The general row knows nothing
 * about where its state lives: callers pass the current state with the functions for changing it,
 * so other things than calendars can be listed the same way. The row of a calendar merges two
 * stored flags, one for syncing and one for hiding, into a single checkbox.
 */
import './source-row.css';
import { hueColor } from '#foundation/hue-colours.ts';
import { buildElement, makeButton, makeSpan } from '#foundation/ui/element.ts';
import { smallCheckbox } from '#foundation/ui/fields.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { isSideWindowOpen } from '#foundation/ui/side-window.ts';
import { calendarName } from '#plan/calendar/calendar-sources.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openSourceSettings, sourceWindowKey } from './source-settings.ts';
import { turnOnSourceSync } from './source-sync.ts';

/**
 * A row in the list of calendars: a checkbox for its visibility, its colour and name, and a button for its settings.
 */
export interface CalendarRow {
  name: string;
  /** The accessible name of its checkbox. */
  shows: string;
  isOn: boolean;
  /** Undefined if its items have various colours. */
  colour: string | undefined;
  windowKey: string;
  flip: () => void;
  openSettings: () => void;
}

export function calendarRow({
  name,
  shows,
  isOn,
  colour,
  windowKey,
  flip,
  openSettings,
}: CalendarRow): HTMLElement {
  const box = smallCheckbox(isOn, shows);
  // The handler doesn't get the new state of the checkbox. `flip` has to work it out from the
  // state the row was drawn with.
  box.addEventListener('change', flip);
  const says = `${name} Settings`;
  // The gear is marked while the side window with this key is open, so `windowKey` must be the key
  // that `openSettings` uses.
  const gear = makeButton(
    isSideWindowOpen(windowKey) ? 'side-act cal-source-gear on' : 'side-act cal-source-gear',
    openSettings,
    buildIcon(iconPaths.gear, 14),
  );
  gear.title = says;
  gear.ariaLabel = says;
  return buildElement(
    'div',
    { class: isOn ? 'nav-row cal-source' : 'nav-row cal-source is-off', style: { '--dot': colour } },
    buildElement(
      'label',
      { class: 'cal-source-name' },
      box,
      makeSpan(colour ? 'cal-source-dot' : 'cal-source-dot is-mixed'),
      makeSpan('nav-label one-line', name),
    ),
    gear,
  );
}

/** The row of a calendar in the list. */
export function calendarSourceRow(store: PlanStore, source: CalendarSource): HTMLElement {
  const { id, enabled, hidden, hue } = source;
  const name = calendarName(source);
  const isOn = enabled && !hidden;
  return calendarRow({
    name,
    shows: `Show ${name}`,
    isOn,
    colour: hueColor(hue),
    windowKey: sourceWindowKey(id),
    // Unticking only hides the calendar and leaves its sync on. Ticking clears `hidden`, and also
    // starts the sync if that was off: with `enabled` false and `hidden` true, both change.
    flip: () => {
      store.updateSource(id, { hidden: isOn });
      if (!enabled) turnOnSourceSync(store, id);
    },
    openSettings: () => openSourceSettings(store, id),
  });
}
