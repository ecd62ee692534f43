import './zone-editor.css';
import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { everyWeekday, todayKey, weekdayOf } from '#foundation/dates.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { sameContent } from '#foundation/plain-values.ts';
import { latest } from '#foundation/records.ts';
import { reactive } from '#foundation/signals.ts';
import { huePicker } from '#foundation/ui/colours.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeGroup,
  setChildren,
} from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { effect } from '#foundation/ui/parts.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { actionToast, undoToast } from '#foundation/ui/toasts.ts';
import {
  groupZoneWindows,
  movedOfWindows,
  windowsOfHours,
  type ZoneHours,
  zoneWindows,
} from '#plan/calendar/zone-hours.ts';
import type { TimeBlock, ZoneWindow } from '#plan/document/calendar-types.ts';
import { mergeJsonValues } from '#plan/sync/merge-values.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { ownWeekOrder, weekdayButtons } from '#tasks/pickers/weekday-buttons.ts';
import { keptField } from '#tasks/settled-field.ts';
import { type ZoneLinks, zoneLinkChips } from './zone-links.ts';

/** The initial values of a new zone. */
type ZoneSeed = Partial<Pick<TimeBlock, 'date' | 'start' | 'end' | 'name' | 'boardIds'>>;

/** A zone while it is being edited. Its name is in the field. */
interface ZoneDraft extends ZoneLinks {
  name: string;
  hue: number;
  hours: ZoneHours[];
}

const newHue = 214;
const usualHours = { start: '09:00', end: '17:00' };

function draftOf(zone: TimeBlock | undefined, seed: ZoneSeed): ZoneDraft {
  const { date = todayKey(), start = '09:00', end = '11:00', boardIds = [] } = seed;
  const first = { days: [weekdayOf(date)], start, end };
  return {
    name: zone?.name ?? seed.name ?? '',
    hue: zone?.hue ?? newHue,
    hours: zone ? groupZoneWindows(zoneWindows(zone)) : [first],
    boardIds: [...(zone?.boardIds ?? boardIds)],
    pillarIds: [...(zone?.pillarIds ?? [])],
    habitIds: [...(zone?.habitIds ?? [])],
  };
}

/** A set of hours: its days, its start and end, and a button to remove it. */
function hoursRow(draft: ZoneDraft, hours: ZoneHours): HTMLElement {
  const replace = (...next: ZoneHours[]) => {
    draft.hours = draft.hours.flatMap((each) => (each === hours ? next : each));
  };
  const setDays = (days: Weekday[]) => replace({ ...hours, days });
  const isEveryDay = hours.days.length === everyWeekday.length;
  const everyDay = makeButton(
    isEveryDay ? 'mini-btn on' : 'mini-btn',
    () => setDays(isEveryDay ? [] : [...everyWeekday]),
    'Every day',
  );
  everyDay.ariaPressed = String(isEveryDay);
  // Only the draft changes, because the field already shows the new time.
  const timeField = (side: 'start' | 'end', label: string) => {
    const field = keptField('time', hours[side], label, (time) => {
      hours[side] = time;
    });
    field.step = String(15 * 60);
    return field;
  };
  const cross = removeButton('Remove these hours', () => replace(), {
    title: 'Remove these hours',
  });
  return makeDiv(
    'zone-hours',
    makeGroup('zone-days wrap-row', 'Days', weekdayButtons(hours.days, setDays), everyDay),
    makeDiv('zone-times wrap-row', timeField('start', 'Start'), 'to', timeField('end', 'End'), cross),
  );
}

function line(name: string, ...control: Child[]): HTMLElement {
  return buildElement('section', { class: 'zone-line' }, buildElement('h3', null, name), control);
}

/** Opens the editor for a dedicated zone, or for a new one with initial values. */
export function openZoneEditor(
  store: PlanStore,
  { block, seed = {} }: { block?: TimeBlock; seed?: ZoneSeed } = {},
): void {
  const zone = block && latest(store.data.timeBlocks, block);
  const opened = draftOf(zone, seed);
  const draft = reactive(draftOf(zone, seed));
  const typed = (): ZoneDraft => ({ ...draft, name: name.value });
  let isDecided = false;
  let close = () => {};
  const isBuiltIn = zone?.dns === true;
  const body = makeDiv('zone-editor');
  const refusal = buildElement('p', { class: 'name-error', role: 'alert' });
  const swatch = makeDiv('zone-swatch');

  const addHours = () => {
    const taken = new Set(draft.hours.flatMap(({ days }) => days));
    const free = ownWeekOrder().find((day) => !taken.has(day));
    const { start, end } = draft.hours.at(-1) ?? usualHours;
    draft.hours = [...draft.hours, { days: free === undefined ? [] : [free], start, end }];
  };
  const pickHue = (hue: number | null) => {
    draft.hue = hue ?? draft.hue;
  };
  const fill = () => {
    swatch.style.setProperty('--zone', isBuiltIn ? 'var(--ink)' : hueColor(draft.hue));
    setChildren(
      body,
      line(
        'Hours',
        draft.hours.map((hours) => hoursRow(draft, hours)),
        makeButton('text-btn is-adder zone-add', addHours, '+ Add other hours'),
      ),
      !isBuiltIn && [
        line('Color', huePicker({ value: draft.hue, onPick: pickHue })),
        line('Linked to', zoneLinkChips(store.data, draft)),
      ],
      refusal,
      makeDiv(
        'key-sheet-foot',
        zone && !isBuiltIn && makeButton('mini-btn is-danger zone-delete', remove, 'Delete'),
        makeButton('mini-btn is-main', save, 'Save'),
      ),
    );
  };

  const remove = () => {
    if (!zone) return;
    store.deleteTimeBlock(zone.id);
    isDecided = true;
    close();
    undoToast(store, `Deleted ${zone.name}`);
  };
  const save = () => {
    const current = zone && latest(store.data.timeBlocks, zone);
    // Another device may have changed the zone meanwhile.
    const next = current ? (mergeJsonValues(opened, typed(), draftOf(current, seed)) as ZoneDraft) : typed();
    const windows = windowsOfHours(next.hours, current ? zoneWindows(current) : [], () => store.id('w'));
    const [first] = windows;
    if (!first) {
      refusal.textContent = 'Pick at least one day, with a start and an end';
      return;
    }
    saveZone(store, next, windows, first, current, seed.date);
    isDecided = true;
    close();
  };

  const name = textInput('Name, like Work or Fitness', opened.name);
  name.classList.add('zone-name');
  name.ariaLabel = 'Name';
  name.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    save();
  });

  const head = isBuiltIn
    ? makeDiv('zone-head', swatch, buildElement('h2', null, 'Do not schedule'))
    : makeDiv('zone-head', swatch, name, buildElement('h2', null, 'Dedicated zone'));
  const show = () => {
    effect(body, fill);
    close = openSheet({
      kind: 'zone-editor-back',
      head,
      body,
      ...(!zone && { focus: name }),
      onClose() {
        if (!isDecided && !sameContent(typed(), opened)) actionToast('Discarded', 'Undo', show);
      },
    });
  };
  show();
}

function saveZone(
  store: PlanStore,
  { name, hue, boardIds, pillarIds, habitIds }: ZoneDraft,
  windows: ZoneWindow[],
  { start, end }: ZoneWindow,
  zone: TimeBlock | undefined,
  date: DayKey = todayKey(),
): void {
  const hours = { windows, start, end, repeat: [] };
  const links = { name: name.trim() || 'Dedicated zone', hue, boardIds, pillarIds, habitIds };
  if (!zone) {
    store.addTimeBlock({ date, ...hours, ...links });
    return;
  }
  store.updateTimeBlock(zone.id, {
    ...hours,
    ...(!zone.dns && links),
    ...(zone.moved && { moved: movedOfWindows(zone.moved, windows) }),
  });
}
