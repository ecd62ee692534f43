import './day-strip.css';
import { itemTick } from '#calendar/grid/item-tick.ts';
import { clockText, minutesOf, todayKey } from '#foundation/dates.ts';
import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { isSheetWidth } from '#foundation/ui/screen-mode.ts';
import { eventsOnDate, isEventVisible } from '#plan/calendar/calendar-events.ts';
import type { SavedFocusSession } from '#plan/document/settings-types.ts';
import { type BusyItem, busyItems, eventSpan } from '#plan/planning/focus-picks.ts';
import { focusedTask, minuteText } from '#plan/planning/focus-session.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { setTaskDone } from '#tasks/row/tick-press.ts';
import { shownMinute } from './focus-ticker.ts';
import { clockNow } from './session-changes.ts';

// Shows today's events and tasks beside the focus session.

const shownKey = 'orvane.focusDay';

const isChosen = new Signal<boolean | undefined>(undefined);

/** Whether the hours are shown. This is as chosen on this device. At first, they are shown only on wide screens. */
function isDayShown(): boolean {
  const stored = readStoredText(shownKey);
  return isChosen.value ?? (stored ? stored === '1' : !isSheetWidth());
}

function showDay(isShown: boolean): void {
  isChosen.value = isShown;
  writeStoredText(shownKey, isShown ? '1' : '0');
}

const endOfDay = 24 * 60;
const shownMinutes = 7 * 60;
const taskBoxMinutes = 15;
const shortestSessionMinutes = 5;

/** The part of the day that is shown, in minutes after midnight. */
interface Stretch {
  readonly from: number;
  readonly to: number;
  /** The start and end of the focus session. */
  readonly session: Pick<BusyItem, 'start' | 'end'>;
}

function stretchAround(session: SavedFocusSession, minute: number): Stretch {
  const { startMin: start } = session;
  const from = Math.max(0, Math.floor(Math.min(start, minute) / 60) * 60 - 60);
  const end = Math.max(clockNow(session).endMinute, start + shortestSessionMinutes);
  return { from, to: Math.min(endOfDay, from + shownMinutes), session: { start, end } };
}

/** Draws a block from one minute to another, or nothing if it is outside the shown part. */
function blockAt(className: string, { from, to }: Stretch, start: number, end: number, ...content: Child[]) {
  if (end <= from || start >= to) return undefined;
  const [top, bottom] = [Math.max(start, from) - from, Math.min(end, to) - from];
  return buildElement(
    'div',
    { class: `fm-block ${className}`, style: { '--from': top, '--minutes': bottom - top } },
    content,
  );
}

/**
 * Draws a block for anything except the session. If both are at the same time, the block leaves space for the session.
 */
function otherAt(className: string, stretch: Stretch, start: number, end: number, ...content: Child[]) {
  const isBeside = start < stretch.session.end && end > stretch.session.start;
  return blockAt(isBeside ? `${className} is-beside` : className, stretch, start, end, content);
}

function hourLines({ from, to }: Stretch): HTMLElement[] {
  return Array.from({ length: (to - from) / 60 }, (_, index) =>
    buildElement(
      'div',
      { class: 'fm-hour', style: { '--from': index * 60 } },
      makeSpan('', minuteText(from + index * 60)),
    ),
  );
}

function eventBlocks({ store: { data } }: PlanningContext, stretch: Stretch): (HTMLElement | undefined)[] {
  return eventsOnDate(data, todayKey()).map((event) => {
    const minutes = eventSpan(event);
    if (!minutes || !isEventVisible(data, event)) return undefined;
    const { start, end } = minutes;
    return otherAt(
      event.free ? 'is-event is-free' : 'is-event',
      stretch,
      start,
      end,
      makeSpan('fm-block-title one-line', event.title),
      makeSpan('fm-block-time', `${minuteText(start)}–${minuteText(end)}`),
    );
  });
}

function taskBlocks(
  { store }: PlanningContext,
  focused: string,
  stretch: Stretch,
): (HTMLElement | undefined)[] {
  return tasksOfDay(store.data, todayKey(), 'calendar').map(({ id, title, status, scheduledStart }) => {
    if (status !== 'open' || !scheduledStart || id === focused) return undefined;
    const start = minutesOf(scheduledStart);
    const tick = itemTick('off', `Mark ${title} done`, () => setTaskDone(store, id));
    return otherAt(
      'is-task',
      stretch,
      start,
      start + taskBoxMinutes,
      tick,
      makeSpan('fm-block-title one-line', title),
      makeSpan('fm-block-time', clockText(scheduledStart)),
    );
  });
}

/** The hours around the session, with events and tasks. */
function hours(
  context: PlanningContext,
  session: SavedFocusSession,
  overlaps: readonly BusyItem[],
): HTMLElement {
  const minute = shownMinute.value;
  const stretch = stretchAround(session, minute);
  const { start: begun, end: ending } = stretch.session;
  const title = focusedTask(context.store.data, session)?.title;
  const others = [...eventBlocks(context, stretch), ...taskBlocks(context, session.taskId, stretch)];
  const isShared = others.some((other) => other?.classList.contains('is-beside'));
  return buildElement(
    'div',
    { class: 'fm-hours', style: { '--minutes': stretch.to - stretch.from } },
    hourLines(stretch),
    makeDiv('fm-others', others),
    blockAt(
      isShared ? 'is-focus is-shared' : 'is-focus',
      stretch,
      begun,
      ending,
      makeSpan('fm-block-title one-line', 'Focus'),
      makeSpan('', title),
    ),
    overlaps.map(({ start, end }) =>
      blockAt('is-over', stretch, Math.max(start, begun), Math.min(end, ending)),
    ),
    blockAt('is-now', stretch, minute, minute + 1),
  );
}

/** In 5 min, In 2 hr, In 1 hr 15 min */
function waitText(minutes: number): string {
  const [whole, rest] = [Math.floor(minutes / 60), minutes % 60];
  return ['In', whole > 0 && `${whole} hr`, rest > 0 && `${rest} min`].filter(Boolean).join(' ');
}

/** The next event or timed task of today. */
function nextItem({ store }: PlanningContext, minute: number): HTMLElement {
  const next = busyItems(store.data, todayKey(), minute + 1, endOfDay).find(({ start }) => start > minute);
  return makeDiv(
    'fm-next-item',
    makeSpan('fm-label', 'Next Calendar Item'),
    buildElement('b', null, next?.title ?? 'Nothing else today'),
    next && makeSpan('fm-place', `${minuteText(next.start)} · ${waitText(next.start - minute)}`),
  );
}

/** Today around the session. Folded, it shows only the next item. */
export function renderDayStrip(
  context: PlanningContext,
  session: SavedFocusSession,
  overlaps: readonly BusyItem[],
): HTMLElement {
  const isShown = isDayShown();
  const toggle = makeButton(
    'mini-btn',
    () => {
      showDay(!isShown);
    },
    isShown ? 'Hide calendar' : 'Show calendar',
  );
  toggle.ariaExpanded = String(isShown);
  if (isShown) {
    return buildElement(
      'section',
      { class: 'fm-day', 'aria-label': 'Today' },
      makeDiv('fm-day-head', buildElement('h3', null, 'Today'), toggle),
      hours(context, session, overlaps),
    );
  }
  return buildElement(
    'section',
    { class: overlaps.length > 0 ? 'fm-day is-folded is-over' : 'fm-day is-folded', 'aria-label': 'Today' },
    toggle,
    makeDiv('fm-bar'),
    nextItem(context, shownMinute.value),
  );
}
