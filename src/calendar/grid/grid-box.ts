import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { buildIcon, pinIconPath } from '#foundation/ui/icons.ts';
import type { ShownChange } from '#plan/calendar/moved-event-times.ts';
import type { GridPlacement } from '#plan/calendar/overlaps.ts';
import { type BoxExtent, boxExtent } from './grid-geometry.ts';
import { type GridGeometry, gridGesture } from './time-grid-context.ts';

export interface GridBoxOptions {
  /** The record that it shows, as "event:<id>". */
  record: string;
  /** The classes for its type and state. */
  classes: readonly (string | false)[];
  color: string;
  title: string;
  /** Symbols before the title. */
  marks?: Child;
  time: string;
  tip: string;
  tick?: Child;
  /** Whether it can be resized at its lower edge. */
  resizes?: boolean;
  open: () => void;
}

/** A box on the grid, with the elements that a drag changes. */
export interface GridBox {
  element: HTMLElement;
  /** The element that shows its time. */
  time: HTMLElement;
  /** Whether its length can be changed. */
  resizes: boolean;
}

/** The mark for items with the Priority Pin. */
export function pinMark(): HTMLSpanElement {
  return buildElement(
    'span',
    { class: 'tg-pin', role: 'img', 'aria-label': 'Priority Pin' },
    buildIcon(pinIconPath, 11),
  );
}

/** Sets the position and size of a box. */
export function placeBox(element: HTMLElement, { top, height, isShort, lines }: BoxExtent): void {
  element.style.top = `${top}px`;
  element.style.height = `${height}px`;
  element.style.setProperty('--lines', String(lines));
  element.classList.toggle('is-short', isShort);
}

/** Shows the time of an item. For a period, the end is hidden if there isn't enough room. */
export function sayTime(element: HTMLElement, text: string): void {
  const [start = '', end] = text.split('–', 2);
  setChildren(element, start, end && makeSpan('', `–${end}`));
}

/** Creates the box of an item that lasts from one minute to another, beside those that it overlaps with. */
export function gridBox(
  grid: GridGeometry,
  [from, to]: readonly [from: number, to: number],
  { col, of, span }: GridPlacement,
  options: GridBoxOptions,
): GridBox {
  const { record, classes, color, title, marks, tip, tick, resizes = false, open } = options;
  const time = makeSpan('tg-time');
  sayTime(time, options.time);
  const press = () => {
    if (!gridGesture.justDragged) open();
  };
  const opener = makeButton('tg-open', press, makeSpan('tg-title', marks, title), time);
  opener.title = tip;
  const share = span / of;
  const width = share < 0.4 ? 'is-third' : share < 0.7 && 'is-half';
  const all = ['tg-box', width, resizes && 'has-edge', ...classes];
  const element = makeDiv(all.filter(Boolean).join(' '), tick, opener);
  element.dataset.record = record;
  // A popover that was opened from the box returns the focus to the box, which passes it on to its button.
  element.addEventListener('focus', () => opener.focus({ preventScroll: true }));
  element.style.setProperty('--item', color);
  element.style.left = `${(col * 100) / of}%`;
  element.style.width = `calc(${(span * 100) / of}% - 3px)`;
  placeBox(element, boxExtent(grid, from, to));
  return { element, time, resizes };
}

/** Where an item can be dropped outside the hours, as a selector, and what a drop there does. */
export interface DropOff {
  on: string;
  drop: (place: HTMLElement) => void;
}

/** An item whose time can be changed by dragging. */
export interface BoxDrag {
  startMin: number;
  lengthMin: number;
  /**
   * What the box shows of a change before it is saved: the minute of its day at which the item begins, which is
   * negative if that is on an earlier day, and its time in words. By default that of the box itself.
   */
  preview?: (change: ShownChange) => { from: number; says: string };
  /** Saves the change. The box stays where it was dropped until the returned promise has settled. */
  commit: (change: ShownChange) => unknown;
  /** Called if the item is dropped on the left half of an event. */
  link?: (eventBox: HTMLElement) => void;
  dropOff?: DropOff;
}
