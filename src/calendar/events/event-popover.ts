import './event-popover.css';
import { longDayOrYear } from '#foundation/dates.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { safeLink } from '#foundation/safe-link.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { effect } from '#foundation/ui/parts.ts';
import { openRowMenu, type RowMenuItem } from '#foundation/ui/row-menu.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { eventById, isBusyEvent, isEventPinned } from '#plan/calendar/calendar-events.ts';
import { sourceById } from '#plan/calendar/calendar-sources.ts';
import { hoursText } from '#plan/calendar/event-hours.ts';
import { eventColor } from '#plan/calendar/google-event-fields.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinToggle } from '#tasks/row/priority-pin.ts';
import { canChangeEvents } from './can-change.ts';
import { deleteEventWithUndo } from './delete-event.ts';
import { eventDetails, type FetchedDetails, fetchedDetails } from './event-details.ts';
import { type EventEditorOptions, openEventEditor } from './event-editor.ts';
import { replyRow } from './event-reply.ts';
import type { EventView } from './event-view.ts';
import { hideChoices } from './hide-event.ts';

/** Where the popover of an event opens. */
export interface EventPopoverOptions {
  /** The element that was pressed. */
  el: HTMLElement;
}

const unknownHue = 210;
const gap = 10;
const edge = 8;
const footRoom = 12;

/** Closes the open popover. */
let closeCurrent: (() => void) | undefined;

/** Closes the popover of an event if one is open. */
export function closeEventPopover(): void {
  closeCurrent?.();
}

const titleOf = ({ title }: CalendarEvent) => title.trim() || '(No title)';

const within = (wanted: number, room: number) => Math.max(edge, Math.min(wanted, room));

/**
 * Places the popover beside the element of the event. On a phone, or if there is no such element, it is in the middle
 * of the screen.
 */
export function placeEventPopover(popover: HTMLElement, { el }: EventPopoverOptions): void {
  const { innerWidth, innerHeight } = window;
  const { offsetWidth: width, offsetHeight: height } = popover;
  let left = (innerWidth - width) / 2;
  let top = Math.max(footRoom, (innerHeight - height) / 2);
  if (!isPhoneWidth() && el.isConnected) {
    const event = el.getBoundingClientRect();
    const right = event.right + gap;
    left = right + width > innerWidth - edge ? event.left - width - gap : right;
    top = within(event.top, innerHeight - height - footRoom);
  } else if (!isPhoneWidth() && popover.style.left) {
    // If a redraw has removed the event's element, the popover stays where it is.
    return;
  }
  popover.style.left = `${Math.round(within(left, innerWidth - width - edge))}px`;
  popover.style.top = `${Math.round(top)}px`;
}

function iconButton(
  label: string,
  path: string,
  run: (button: HTMLButtonElement) => void,
): HTMLButtonElement {
  const button = makeButton('icon-btn', () => run(button), buildIcon(path, 17));
  button.title = button.ariaLabel = label;
  return button;
}

/** The actions for the event as a whole. */
function actionBar({ store, event, leave }: EventView): HTMLElement {
  const { link, sourceId } = event;
  const isPinned = isEventPinned(store.data, event);
  const afterLeaving = (run: () => void) => () => {
    leave();
    run();
  };
  const pin = priorityPinToggle(
    isPinned,
    afterLeaving(() => store.setEventPinned(event.id, !isPinned)),
  );
  const page = safeLink(link);
  const items: RowMenuItem[] = [
    ...(page
      ? [{ label: 'Open in Google Calendar', run: () => window.open(page, '_blank', 'noopener') }]
      : []),
    ...hideChoices(store, event, leave),
  ];
  const options = iconButton('Options', iconPaths.more, (anchor) => openRowMenu({ anchor, items }));
  options.ariaHasPopup = 'menu';
  return makeDiv(
    'ep-bar',
    pin,
    canChangeEvents(store, sourceId) && [
      iconButton(
        'Edit event',
        iconPaths.pencil,
        afterLeaving(() => openEventEditor(store, { event })),
      ),
      iconButton(
        'Delete event',
        iconPaths.trash,
        afterLeaving(() => void deleteEventWithUndo(store, event)),
      ),
    ],
    options,
    iconButton('Close', iconPaths.x, leave),
  );
}

function content(view: EventView, { endLine, repeatLine, noticesRow }: FetchedDetails): Child {
  const { store, event } = view;
  const { date, allDay, sourceId } = event;
  const day = longDayOrYear(date);
  const when = allDay ? day : `${day} · ${hoursText(event)}`;
  return [
    actionBar(view),
    makeDiv(
      'ep-body',
      buildElement('h2', { class: 'ep-title' }, titleOf(event)),
      makeDiv('ep-when', when),
      endLine,
      repeatLine,
      !isBusyEvent(store.data, event) && makeDiv('ep-soft', 'Shown as free'),
      eventDetails(view, noticesRow),
      replyRow(view),
      !canChangeEvents(store, sourceId) && makeDiv('ep-soft', 'View only'),
    ),
  ];
}

/** Shows the details of an event beside it, together with its actions. */
export function openEventPopover(store: PlanStore, shown: CalendarEvent, options: EventPopoverOptions): void {
  closeEventPopover();
  const event = eventById(store.data, shown.id) ?? shown;
  const { el } = options;
  const popover = buildElement('section', { class: 'ep', role: 'dialog', tabIndex: -1 });
  const place = () => placeEventPopover(popover, options);
  const listening = new AbortController();

  const leave = () => closeFloating();
  let isOpen = true;
  const view: EventView = { store, event, leave, isOpen: () => isOpen };
  const fetched = fetchedDetails(view);
  effect(popover, () => {
    const now = eventById(store.data, event.id);
    // On a wide screen the popover belongs to the event beside it, so it closes when that event disappears.
    if (!now && popover.isConnected && !isPhoneWidth()) {
      leave();
      return;
    }
    const shown = now ?? event;
    const hue = sourceById(store.data, shown.sourceId)?.hue ?? unknownHue;
    popover.ariaLabel = titleOf(shown);
    popover.style.setProperty('--event', eventColor(shown) ?? hueColor(hue));
    setChildren(popover, content({ ...view, event: shown }, fetched));
  });
  const closeFloating = openFloating({
    element: popover,
    anchor: el,
    isCovering: isPhoneWidth(),
    place,
    onClose: () => {
      isOpen = false;
      if (closeCurrent === closeFloating) closeCurrent = undefined;
      listening.abort();
    },
  });
  closeCurrent = closeFloating;

  const onScroll = ({ target }: Event) => {
    if (isPhoneWidth() || !(target instanceof Node && target.contains(el))) return;
    const { top, bottom } = el.getBoundingClientRect();
    if (bottom < 0 || top > window.innerHeight) closeFloating();
    else place();
  };
  window.addEventListener('scroll', onScroll, { capture: true, signal: listening.signal });
  popover.focus({ preventScroll: true });
}

/** Opens an event from elsewhere. If it can't be changed, this is the popover, otherwise the editor. */
export function openEvent(store: PlanStore, options: EventEditorOptions): void {
  const { event } = options;
  if (!event || canChangeEvents(store, event.sourceId)) openEventEditor(store, options);
  else {
    const { activeElement, body } = document;
    const isPressed = activeElement instanceof HTMLElement && activeElement !== body;
    openEventPopover(store, event, { el: isPressed ? activeElement : makeSpan('') });
  }
}
