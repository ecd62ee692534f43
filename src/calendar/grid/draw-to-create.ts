import type { DayKey } from '#foundation/basic-types.ts';
import { clockOf, clockText, minutesOf } from '#foundation/dates.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { calendarSources, isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import { followPointer } from './follow-pointer.ts';
import {
  clampSlotStart,
  clampToGrid,
  floorToSlot,
  lastMinute,
  previewExtent,
  slotMinutes,
} from './grid-geometry.ts';
import { endGesture, gridGesture, type TimeGridContext } from './time-grid-context.ts';

const drawnPx = 5;
const usualMinutes = 60;

const draftClass = 'tg-draft';

/**
 * The stretch of a day that the keys have come to. It outlasts a redraw, goes along to another day, and is moved on by
 * what is made, which it would cover otherwise.
 */
export const keyMark = { start: 9 * 60, length: slotMinutes };

/** Takes what stands for something that is being made off the page. */
export function clearGridPlaceholders(): void {
  for (const draft of document.querySelectorAll(`.${draftClass}`)) draft.remove();
}

/** Two minutes of a day as they are shown while something is drawn or moved. */
export function stretchText(from: number, to: number): string {
  return `${clockText(clockOf(from))} – ${clockText(clockOf(to))}`;
}

/** A light box that shows where on a day something will be. */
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

/** Whether there is a calendar that takes new events. */
export function canMakeEvents(plan: PlanDocument): boolean {
  const { connectedAs, lastSyncedAt } = plan.calendar ?? {};
  const isGoogleThere = Boolean(connectedAs && lastSyncedAt);
  return calendarSources(plan).some(
    ({ id, writable }) => writable && (isLocalCalendarId(id) || isGoogleThere),
  );
}

const narrowDayPx = 320;

/** Where the sheet for something new opens: beside a narrow day, which it would cover; else where the pointer is. */
function anchorBeside(
  column: HTMLElement | undefined,
  pointer: { x: number; y: number } | undefined,
): { x: number; y: number; width?: number } | undefined {
  const { left: x = 0, width = innerWidth } = column?.getBoundingClientRect() ?? {};
  return !pointer || width > narrowDayPx ? pointer : { x, y: pointer.y, width };
}

/** Shows where on a day something will be that is being made. */
function showDraft(
  context: TimeGridContext,
  day: Element | null | undefined,
  start: number,
  minutes: number,
  title = '',
): void {
  clearGridPlaceholders();
  const end = Math.min(lastMinute, start + minutes);
  const draft = previewBox(context, start, end, title || '(No title)', stretchText(start, end));
  draft.classList.add(draftClass);
  day?.append(draft);
}

/**
 * Opens the Create sheet for a time that was chosen on the grid, or for a whole day, where something stands for what
 * is being made until the sheet closes.
 */
export function openGridCreate(
  context: TimeGridContext,
  column: HTMLElement | undefined,
  date: DayKey,
  start: number,
  lengthMin?: number,
  allDayCell?: HTMLElement,
): void {
  const { store } = context;
  const anchor = anchorBeside(column ?? allDayCell, gridGesture.draftAnchor);
  clearGridPlaceholders();
  if (allDayCell) allDayCell.append(makeDiv(`tg-chip ${draftClass}`, '(No title)'));
  else if (column) showDraft(context, column, start, lengthMin ?? usualMinutes);
  const isEvent = canMakeEvents(store.data);
  openScreen('openNew', store, {
    kind: isEvent ? 'event' : 'task',
    order: [...(isEvent ? (['event'] as const) : []), 'task', ...(allDayCell ? [] : (['zone'] as const))],
    slot: allDayCell
      ? { date, allDay: true }
      : { date, start: clockOf(start), ...(lengthMin !== undefined && { lengthMin }) },
    ...(anchor && { anchor }),
    ...(column && {
      onTyped: (title, { day, allDay, start: clock, minutes }) => {
        const shown = allDay ? null : column.parentElement?.querySelector(`.tg-day[data-date="${day}"]`);
        showDraft(context, shown, minutesOf(clock), minutes, title);
      },
    }),
    toast: shellToast(store),
    onClose: (hasAdded) => {
      if (hasAdded && !allDayCell) {
        keyMark.start = start + (lengthMin ?? usualMinutes);
        keyMark.length = slotMinutes;
      }
      clearGridPlaceholders();
    },
  });
  gridGesture.draftAnchor = undefined;
}

/** Lets a press on an empty stretch of a day make something there, and a drawn one say how long it takes. */
export function bindDrawToCreate(context: TimeGridContext, column: HTMLElement, day: DayKey): void {
  const minuteAt = (clientY: number) => floorToSlot(context, clientY - column.getBoundingClientRect().top);

  // What lies behind the boxes leaves the hours as free as they are.
  const isFree = ({ target }: Event) =>
    target === column || (target instanceof Element && target.matches('.zone-band'));

  column.addEventListener('pointerdown', (press) => {
    if (press.button !== 0 || !isFree(press)) return;
    const anchor = minuteAt(press.clientY);
    let ghost: HTMLElement | undefined;
    let [from, to] = [anchor, anchor];
    let last: { clientX: number; clientY: number } = press;
    let isHeld = false;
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
    if (!isFree(press) || gridGesture.justDragged) return;
    const { clientX: x, clientY: y } = press;
    gridGesture.draftAnchor = { x, y };
    openGridCreate(context, column, day, clampSlotStart(context, minuteAt(y)));
  });
}
