import './day-chips.css';
import { moveKeys } from '#calendar/page/cell-keys.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { eventById } from '#plan/calendar/calendar-events.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { GoalDateMark } from '#plan/goals/milestones.ts';
import { type DayItem, dayMarks, eventDayItem } from '#plan/planning/day-items.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';

function open(store: PlanStore, { kind, id }: DayItem, el: HTMLElement): void {
  if (kind === 'goal' || kind === 'milestone') openScreen('openGoalPopover', store, id, el);
  else if (kind === 'habit') openScreen('openHabitWindow', store, id);
  else if (kind === 'event') {
    const event = eventById(store.data, id);
    if (event) openScreen('openEventPopover', store, event, { el });
  } else openScreen('openTaskWindow', store, id);
}

/** An item of a day as a chip that opens it. Tasks can be dragged to another day. */
export function dayChip(store: PlanStore, item: DayItem): HTMLElement {
  const { kind, id, text, tip, pinned, reached, allDay, colour } = item;
  const isTask = kind === 'task' || kind === 'due';
  const chip = buildElement(
    'button',
    {
      class: ['day-chip', `is-${kind}`, pinned && 'is-pinned', reached && 'is-reached', allDay && 'is-allday']
        .filter(Boolean)
        .join(' '),
      type: 'button',
      title: tip,
      style: { '--ev': colour },
      'aria-keyshortcuts': isTask && moveKeys,
      onClick: () => open(store, item, chip),
    },
    makeSpan('day-chip-text', text),
  );
  return isTask ? makeDraggable(chip, id) : chip;
}

/** An event as a chip, in its colour and with its time. */
export function eventChip(store: PlanStore, event: CalendarEvent): HTMLElement {
  return dayChip(store, eventDayItem(store.data, event));
}

/** The first few items as chips, followed by the number of the others. */
export function fewChips(store: PlanStore, items: readonly DayItem[], most: number): HTMLElement[] {
  const more = items.length - most;
  return [
    ...items.slice(0, most).map((item) => dayChip(store, item)),
    ...(more > 0 ? [makeSpan('day-chips-more', `+${more} more`)] : []),
  ];
}

const mostMarks = 3;

/** The goal dates and pinned items of a day, as a few chips. Undefined if there are none. */
export function renderDayMarks(
  store: PlanStore,
  day: DayKey,
  marks: readonly GoalDateMark[],
): HTMLElement | undefined {
  const items = dayMarks(store.data, day, marks);
  return items.length ? makeDiv('day-marks', fewChips(store, items, mostMarks)) : undefined;
}
