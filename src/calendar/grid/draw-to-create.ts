import type { DayKey } from '#foundation/basic-types.ts';
import { clockOf, clockText, minutesOf } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { calendarSources, isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { followPointer, isBesideBox } from './follow-pointer.ts';
import {
  clampSlotStart,
  clampToGrid,
  dayMinutes,
  floorToSlot,
  previewExtent,
  slotMinutes,
} from './grid-geometry.ts';
import { endGesture, gridGesture, type TimeGridContext } from './time-grid-context.ts';

const drawnPx = 5;
const usualMinutes = 60;

/** The preview of a new item on the grid. It is shown until the Create sheet closes. */
interface GridDraft {
  readonly day: DayKey;
  /** Undefined for an all-day item. */
  readonly stretch?: readonly [from: number, to: number];
  readonly title: string;
}

const draftMade = new Signal<GridDraft | undefined>(undefined);

/**
 * The period of a day that is selected by keyboard, in minutes. It survives redraws and moving to another day. After an
 * item was created, it moves on, because it would cover that item.
 */
export const keyMark = { start: 9 * 60, length: slotMinutes };

/** The text for a period that is being drawn or moved. It may end on the next day. */
export function stretchText(from: number, to: number): string {
  return `${clockText(clockOf(from))} – ${clockText(clockOf(to % dayMinutes))}`;
}

/** A light box that previews an item on a day. */
export function previewBox(
  context: TimeGridContext,
  from: number,
  to: number,
  ...words: string[]
): HTMLElement {
  const { top, height } = previewExtent(context, from, to);
  const box = makeDiv(
    'tg-ghost',
    words.map((text) => makeSpan('', text)),
  );
  box.style.top = `${top}px`;
  box.style.height = `${height}px`;
  return box;
}

/** Whether there is a calendar to which events can be added. */
function canMakeEvents(plan: PlanDocument): boolean {
  const { connectedAs, lastSyncedAt } = plan.calendar;
  const isGoogleThere = Boolean(connectedAs && lastSyncedAt);
  return calendarSources(plan).some(
    ({ id, writable }) => writable && (isLocalCalendarId(id) || isGoogleThere),
  );
}

const narrowDayPx = 320;

/**
 * Where the Create sheet opens: beside the day if the day is narrow, so that it doesn't cover it, else at the pointer.
 */
function anchorBeside(
  column: HTMLElement | undefined,
  pointer: { x: number; y: number } | undefined,
): { x: number; y: number; width?: number } | undefined {
  const { left: x = 0, width = innerWidth } = column?.getBoundingClientRect() ?? {};
  return !pointer || width > narrowDayPx ? pointer : { x, y: pointer.y, width };
}

function showDraft(day: DayKey, start: number, minutes: number, title = ''): void {
  draftMade.value = { day, stretch: [start, start + minutes], title };
}

/** The preview of a new item on a day, or in the all-day row above it. */
export function draftOnDay(context: TimeGridContext, day: DayKey, isAllDay: boolean): HTMLElement {
  const drawn = (draft: GridDraft | undefined) => {
    if (draft?.day !== day || isAllDay === Boolean(draft.stretch)) return undefined;
    const title = draft.title || '(No title)';
    return draft.stretch
      ? previewBox(context, ...draft.stretch, title, stretchText(...draft.stretch))
      : makeDiv('tg-chip', title);
  };
  // A part of its own, so that the rest of the day isn't redrawn while the person types a title.
  return part(`draft ${day}`, () => makeDiv('tg-draft', drawn(draftMade.value)));
}

/**
 * Opens the Create sheet for a time on the grid, or for a whole day. A preview of the new item is shown on the grid
 * until the sheet closes.
 */
export function openGridCreate(
  { store }: Pick<TimeGridContext, 'store'>,
  column: HTMLElement | undefined,
  date: DayKey,
  start: number,
  lengthMin?: number,
  allDayCell?: HTMLElement,
): void {
  const anchor = anchorBeside(column ?? allDayCell, gridGesture.draftAnchor);
  let end = start + (lengthMin ?? usualMinutes);
  if (column) showDraft(date, start, end - start);
  else draftMade.value = { day: date, title: '' };
  const isEvent = canMakeEvents(store.data);
  openScreen('openNew', store, {
    kind: isEvent ? 'event' : 'task',
    order: [...(isEvent ? (['event'] as const) : []), 'task', ...(allDayCell ? [] : (['zone'] as const))],
    slot: allDayCell
      ? { date, allDay: true }
      : { date, start: clockOf(start), ...(lengthMin !== undefined && { lengthMin }) },
    ...(anchor && { anchor }),
    onTyped: (title, { day, allDay, start: clock, minutes }) => {
      if (allDay) draftMade.value = { day, title };
      else {
        end = minutesOf(clock) + minutes;
        showDraft(day, minutesOf(clock), minutes, title);
      }
    },
    toast: shellToast(store),
    onClose: (hasAdded) => {
      if (hasAdded && !allDayCell) {
        keyMark.start = end;
        keyMark.length = slotMinutes;
      }
      draftMade.value = undefined;
    },
  });
  gridGesture.draftAnchor = undefined;
}

/** Lets the person create an item for a whole day by pressing its cell. */
export function bindPressToCreate(store: PlanStore, cell: HTMLElement, day: DayKey): void {
  cell.addEventListener('click', ({ target, clientX: x, clientY: y }) => {
    if (target !== cell) return;
    gridGesture.draftAnchor = { x, y };
    openGridCreate({ store }, undefined, day, 0, undefined, cell);
  });
}

/** Lets the person create an item by pressing an empty time of a day, or by drawing from its start to its end. */
export function bindDrawToCreate(context: TimeGridContext, column: HTMLElement, day: DayKey): void {
  const minuteAt = (clientY: number) => floorToSlot(context, clientY - column.getBoundingClientRect().top);

  // A zone band is behind the boxes, and a press on it counts as a press on free time.
  const isFree = ({ target }: Event) =>
    target === column || (target instanceof Element && target.matches('.zone-band'));
  // If a press starts on a box and ends beside it, the browser reports a click on the column that contains both.
  let isBegunFree = true;
  let isHeld = false;
  column.addEventListener(
    'pointerdown',
    (press) => {
      isBegunFree = isFree(press);
      isHeld = false;
    },
    true,
  );
  // Otherwise the finger that was held here would also press what has opened under it.
  column.addEventListener('touchend', (event) => isHeld && event.preventDefault());

  column.addEventListener('pointerdown', (press) => {
    if (press.button !== 0 || !press.isPrimary || !(isFree(press) || isBesideBox(press))) return;
    const anchor = minuteAt(press.clientY);
    let ghost: HTMLElement | undefined;
    let [from, to] = [anchor, anchor];
    let last: { clientX: number; clientY: number } = press;
    const show = () => {
      ghost?.remove();
      ghost = previewBox(context, from, to, stretchText(from, to));
      column.append(ghost);
    };
    followPointer(press, {
      begins: (_dx, dy) => Math.abs(dy) >= drawnPx,
      onHold: () => {
        isHeld = true;
        to = anchor + slotMinutes;
        show();
      },
      onMove: (at) => {
        last = at;
        const minute = minuteAt(at.clientY);
        from = clampSlotStart(context, Math.min(anchor, minute));
        to = Math.max(from + slotMinutes, clampToGrid(context, Math.max(anchor, minute) + slotMinutes));
        show();
      },
      onEnd: (isBegun, isDone) => {
        ghost?.remove();
        if (!isBegun && !isHeld) return;
        endGesture();
        if (!isDone) return;
        gridGesture.draftAnchor = { x: last.clientX, y: last.clientY };
        openGridCreate(context, column, day, clampSlotStart(context, from), isBegun ? to - from : undefined);
      },
    });
  });
  column.addEventListener('click', (press) => {
    const isWhole = isBegunFree;
    isBegunFree = true;
    if (!isFree(press) || !isWhole || gridGesture.justDragged) return;
    const { clientX: x, clientY: y } = press;
    gridGesture.draftAnchor = { x, y };
    openGridCreate(context, column, day, clampSlotStart(context, minuteAt(y)));
  });
}
