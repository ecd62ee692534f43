import './zone-card.css';
import { clockText, dayNameShort, isToday, minutesNow, padClock, todayKey } from '#foundation/dates.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { showLightToast, undoToast } from '#foundation/ui/toasts.ts';
import { fillZone, tasksWaitingForZone } from '#plan/calendar/auto-schedule.ts';
import type { ZoneOccurrence } from '#plan/calendar/zones.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openZoneEditor } from './zone-editor.ts';
import { zoneLinkNames } from './zone-links.ts';

const namedTasks = 5;
/** In pixels: where the card stands in relation to the pointer, and its distance to the edge of the window. */
const [pointerGap, abovePointer, edge] = [12, 20, 8];

/** Schedules the tasks that are waiting for a zone, as far as there is room. */
function fillWithTasks(store: PlanStore, zone: ZoneOccurrence): void {
  const { block, date } = zone;
  const now = isToday(date) ? padClock(minutesNow()) : undefined;
  const { placed } = fillZone(store.data, zone, tasksWaitingForZone(store.data, zone), { now });
  if (!placed.length) {
    showLightToast(`No room left in ${block.name}`);
    return;
  }
  store.batch('Filled a dedicated zone', () => {
    for (const { id, start } of placed) store.scheduleForDay(id, date, start);
  });
  undoToast(store, `Placed ${plural(placed.length, 'task')} in ${block.name}`);
}

/**
 * Opens the details and actions of a zone on one day, beside the point at which its name on the calendar was pressed.
 */
export function openZoneCard(
  store: PlanStore,
  zone: ZoneOccurrence,
  anchor: HTMLElement,
  { x, y }: Record<'x' | 'y', number>,
): void {
  const { block, date, from, win, start, end } = zone;
  const weekday = dayNameShort(date);
  const waiting = tasksWaitingForZone(store.data, zone);
  const links = zoneLinkNames(store.data, block);
  const thenClose = (run: () => void) => () => {
    close();
    run();
  };
  const skip = () => {
    store.deleteTimeBlock(block.id, from, win);
    undoToast(store, `Skipped ${block.name} on ${weekday}`);
  };
  const edit = () => openZoneEditor(store, { block });
  const fill = () => fillWithTasks(store, zone);
  const card = buildElement(
    'section',
    {
      class: 'zone-card',
      role: 'dialog',
      'aria-label': block.name,
      tabIndex: -1,
      style: { '--zone': hueColor(block.hue) },
    },
    buildElement('h2', null, block.name),
    makeDiv('zone-card-when', `${weekday} ${clockText(start)} – ${clockText(end)}`),
    links.length > 0 &&
      makeDiv(
        'zone-card-links',
        links.map((name) => makeSpan('chip', name)),
      ),
    waiting.length > 0 && [
      buildElement('h3', null, `Waiting for this time · ${waiting.length}`),
      buildElement(
        'ul',
        null,
        waiting.slice(0, namedTasks).map(({ title }) => buildElement('li', null, title)),
      ),
    ],
    makeDiv(
      'zone-card-foot',
      makeButton('mini-btn', thenClose(skip), 'Skip this day'),
      makeButton('mini-btn', thenClose(edit), 'Edit'),
      waiting.length > 0 &&
        date >= todayKey() &&
        makeButton('mini-btn is-main', thenClose(fill), 'Fill with tasks'),
    ),
  );
  const place = () => {
    const { offsetWidth: width, offsetHeight: height } = card;
    const within = (wanted: number, room: number) => Math.max(edge, Math.min(wanted, room - edge));
    card.style.left = `${within(x + pointerGap, innerWidth - width)}px`;
    card.style.top = `${within(y - abovePointer, innerHeight - height)}px`;
  };
  const close = openFloating({ element: card, anchor, place });
  card.focus({ preventScroll: true });
}
