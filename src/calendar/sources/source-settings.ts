/*
 * Builds the side window with the settings of one calendar: its name and sync, where its events
 * appear, and its colours. Controls save at once through the store, without a separate save step.
 * The window is opened with a function that looks the calendar up by its id for every drawing, so
 * the panes are built from the stored state. Handlers made during a drawing keep the values of
 * that drawing, except where they read the store again.
 */
import './source-settings.css';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { huePicker } from '#foundation/ui/colours.ts';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { configNote } from '#foundation/ui/setting-rows.ts';
import { openSideWindow, type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import { calendarName, isLocalCalendarId, sourceById } from '#plan/calendar/calendar-sources.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import { defaultEventType, eventTypeOptions } from '#plan/document/plan-constants.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { calendarTaskShade, taskShades } from '#plan/tasks/item-colours.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { linkChips } from '#tasks/pickers/object-link-chips.ts';
import { turnOnSourceSync } from './source-sync.ts';

const wide = { wide: true };

/** The pages on which events can be shown. */
const places = [
  { id: 'calendar', label: 'Calendar' },
  { id: 'today', label: 'Today' },
  { id: 'week', label: 'The week' },
] as const;

/** A toggle button for one option. */
function choice(isOn: boolean, label: Child, onPress: () => void, tip?: string): HTMLElement {
  // `aria-pressed` tells a screen reader what the `on` class shows by colour. The button doesn't
  // switch itself; it relies on being drawn again with a new `isOn`.
  return buildElement(
    'button',
    {
      class: isOn ? 'mini-btn on' : 'mini-btn',
      type: 'button',
      title: tip,
      'aria-pressed': String(isOn),
      onClick: onPress,
    },
    label,
  );
}

function nicknameField({ name, nickname }: CalendarSource, save: (nickname: string) => void): HTMLElement {
  // The real name is passed beside the nickname, so that the field can show what applies without
  // one.
  const field = textInput(name, nickname);
  field.ariaLabel = 'Nickname in Orvane';
  // `change` fires when the field is left after an edit, not for every letter, so a half-typed
  // nickname isn't stored.
  field.addEventListener('change', () => {
    const typed = field.value.trim();
    // A missing nickname counts as empty. Typing only spaces where there was none therefore saves
    // nothing, while clearing an existing one passes on an empty string, which the caller stores
    // as undefined.
    if (typed !== (nickname ?? '')) save(typed);
  });
  field.addEventListener('keydown', (event) => {
    // Leaving the field makes the browser fire `change`, which saves. While an input method is
    // composing, Enter only confirms the composed text and must not end the editing.
    if (event.key === 'Enter' && !event.isComposing) field.blur();
  });
  return field;
}

/** Whether the events of a calendar can be loaded again. If not, turning the calendar off would lose them for good. */
function canBeFetched({ id, ics }: CalendarSource): boolean {
  // The local calendar has no source outside the plan. An ICS calendar can be read by its address
  // without a Google client; the others need one.
  return !isLocalCalendarId(id) && (Boolean(ics) || googleClient().isConfigured());
}

/** The settings of a calendar. */
export function calendarSettingsPanes(store: PlanStore, source: CalendarSource): SidePane[] {
  // A calendar without a stored shade is treated as 'light', so that choice appears pressed.
  const { id, name, ics, enabled, hue, showIn, taskShade = 'light' } = source;
  const change = (changes: Changes<CalendarSource>) => store.updateSource(id, changes);
  const type = defaultEventType(source);
  const linkedLists = listBoards(store.data)
    .filter(({ calendarId }) => calendarId === id)
    .map((board) => board.name);

  return [
    {
      id: 'general',
      label: 'General',
      body: [
        settingsRow('Calendar name', name),
        settingsRow('Nickname', [
          nicknameField(source, (nickname) => change({ nickname: nickname || undefined })),
          configNote(
            isLocalCalendarId(id) || ics
              ? 'Leave blank to use the name above.'
              : 'Shown in Orvane only. Google keeps its own name.',
          ),
        ]),
        canBeFetched(source) &&
          settingsRow(
            'Sync',
            buildSwitchSelect({
              label: 'Sync this calendar',
              on: enabled,
              // Turning off only changes the store. Turning on also has to fetch, which
              // `turnOnSourceSync` does.
              flip: () => (enabled ? store.setSourceSync(id, false) : turnOnSourceSync(store, id)),
            }),
          ),
        settingsRow('Linked to', linkChips(store, { kind: 'calendar', id }, 'Link to this calendar'), wide),
      ],
    },
    {
      id: 'events',
      label: 'Events',
      body: [
        settingsRow(
          'Appears on',
          makeDiv(
            'check-list',
            places.map((place) => {
              // A place counts as shown unless it is stored as false. With `showIn` missing, all
              // three buttons are on, and pressing Today stores only `{ today: false }`.
              const isShown = showIn?.[place.id] !== false;
              // The other places are read from the store at the press, not from the drawing.
              // Otherwise a second press before a redraw would write back the old value of the
              // first.
              return choice(isShown, place.label, () =>
                change({ showIn: { ...sourceById(store.data, id)?.showIn, [place.id]: !isShown } }),
              );
            }),
          ),
          wide,
        ),
        settingsRow(
          'Otherwise events are',
          makeDiv(
            'check-list',
            eventTypeOptions.map(({ id: picked, label, hint }) =>
              choice(
                type === picked,
                label,
                () => change({ defaultType: picked, consumesCapacity: picked !== 'marker' }),
                hint,
              ),
            ),
          ),
          wide,
        ),
      ],
    },
    {
      id: 'color',
      label: 'Color',
      body: [
        settingsRow(
          'Color',
          huePicker({ value: hue, onPick: (picked) => change({ hue: picked ?? hue }) }),
          wide,
        ),
        settingsRow(
          'Task color',
          [
            makeDiv(
              'check-list',
              taskShades.map((shade) => {
                // Each swatch combines the calendar's own hue with the shade it offers, so the
                // choices preview the actual colours.
                const swatch = buildElement('span', {
                  class: 'cal-shade',
                  style: { '--dot': calendarTaskShade({ hue, taskShade: shade.id }) },
                });
                return choice(taskShade === shade.id, [swatch, shade.label], () =>
                  change({ taskShade: shade.id }),
                );
              }),
            ),
            configNote(`Tasks on ${linkedLists.join(', ') || 'lists linked to this calendar'}.`),
          ],
          wide,
        ),
      ],
    },
  ];
}

/** The key of the side window with the settings of a calendar. */
export function sourceWindowKey(id: string): string {
  // The list of calendars uses the same key to mark the gear of the open window. 'tasks' is also
  // passed here as an id, for the row of the person's tasks.
  return `calendar:${id}`;
}

export function openSourceSettings(store: PlanStore, id: string): void {
  openSideWindow({
    key: sourceWindowKey(id),
    // Runs for every drawing, so a new nickname or colour also reaches the title. If the calendar
    // has been removed meanwhile, there is nothing to draw and null is returned.
    draw: () => {
      const source = sourceById(store.data, id);
      if (!source) return null;
      return {
        kind: 'Calendar',
        name: calendarName(source),
        glyph: buildElement('span', {
          class: 'cal-source-dot',
          style: { '--dot': hueColor(source.hue ?? 210) },
        }),
        panes: calendarSettingsPanes(store, source),
      };
    },
  });
}
