import type { DayKey } from '#foundation/basic-types.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { buildIcon, pinIconPath } from '#foundation/ui/icons.ts';
import type { GridPlacement } from '#plan/calendar/overlaps.ts';
import { type BoxExtent, boxExtent } from './grid-geometry.ts';
import { type GridGeometry, gridGesture } from './time-grid-context.ts';

/** What a box on the grid is made of. */
export interface GridBoxOptions {
  /** What it shows, as "event:<id>". */
  record: string;
  /** The classes that say what it is and in which state. */
  classes: readonly (string | false)[];
  color: string;
  title: string;
  /** Marks before the title. */
  marks?: Child;
  time: string;
  tip: string;
  tick?: Child;
  /** Its length can be changed at its lower edge. */
  resizes?: boolean;
  open: () => void;
}

/** A box on the grid, with the parts that a drag changes. */
export interface GridBox {
  element: HTMLElement;
  /** Says when it is. */
  time: HTMLElement;
  /** Whether its length can be changed. */
  resizes: boolean;
}

/** The Priority Pin as a mark on what has it. */
export function pinMark(): HTMLSpanElement {
  return buildElement(
    'span',
    { class: 'tg-pin', role: 'img', 'aria-label': 'Priority Pin' },
    buildIcon(pinIconPath, 11),
  );
}

/** Puts a box to the minutes that it shows. */
export function placeBox(element: HTMLElement, { top, height, isShort, lines }: BoxExtent): void {
  element.style.top = `${top}px`;
  element.style.height = `${height}px`;
  element.style.setProperty('--lines', String(lines));
  element.classList.toggle('is-short', isShort);
}

/** Writes when something is; of a stretch, the end is left out where there is no room for it. */
export function sayTime(element: HTMLElement, text: string): void {
  const [start = '', end] = text.split('–', 2);
  setChildren(element, start, end && makeSpan('', `–${end}`));
}

/** Makes the box of something that goes from one minute to another, beside what it overlaps. */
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
  // What it has opened gives it the focus back.
  element.addEventListener('focus', () => opener.focus({ preventScroll: true }));
  element.style.setProperty('--item', color);
  element.style.left = `${(col * 100) / of}%`;
  element.style.width = `calc(${(span * 100) / of}% - 3px)`;
  placeBox(element, boxExtent(grid, from, to));
  return { element, time, resizes };
}

/** What a drag makes of the time of something. */
export interface BoxChange {
  start: number;
  length: number;
  mode: 'move' | 'resize';
  /** The day it was taken to, when that is another. */
  day: DayKey | undefined;
}

/** Something whose time is changed by hand. */
export interface BoxDrag {
  startMin: number;
  lengthMin: number;
  /** Takes the change over; while it still asks, the box waits where it was let go. */
  commit: (change: BoxChange) => unknown;
  /** Let go over the left half of an event. */
  link?: (eventBox: HTMLElement) => void;
  /** What else takes it when it is let go there: a selector, and what then happens. */
  dropOff?: { on: string; drop: (target: HTMLElement) => void };
}
