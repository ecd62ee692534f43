import './clock.css';
import {
  dayNameLong,
  dayNumber,
  isClock12h,
  isValidTimeZone,
  monthName,
  ordinalText,
  zoneCityName,
} from '#foundation/dates.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { whileShown } from '#foundation/ui/while-shown.ts';
import type {
  BlockContext,
  BlockSettingsContext,
  BlockSettingsRows,
  LateBlockKind,
} from '#pages/block-kinds.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import { deviceDay } from '#plan/pages/device-days.ts';

const layouts = [
  { id: 'stack', label: 'Time, then date' },
  { id: 'date-first', label: 'Date, then time' },
  { id: 'line', label: 'One line' },
  { id: 'time', label: 'Time only' },
  { id: 'side', label: 'Side by side' },
  { id: 'small', label: 'Small, one line' },
] as const;

type ClockLayout = (typeof layouts)[number]['id'];

const aligns = [
  { id: 'left', label: 'Left' },
  { id: 'center', label: 'Center' },
  { id: 'right', label: 'Right' },
] as const;

const secondClockZones = [
  ...['America/Los_Angeles', 'America/Denver', 'America/Phoenix', 'America/Chicago', 'America/New_York'],
  ...['America/Anchorage', 'Pacific/Honolulu', 'America/Toronto', 'America/Mexico_City', 'America/Sao_Paulo'],
  ...['Europe/London', 'Europe/Dublin', 'Europe/Paris', 'Europe/Berlin', 'Europe/Madrid', 'Europe/Rome'],
  ...['Europe/Athens', 'Europe/Moscow', 'Africa/Johannesburg', 'Asia/Dubai', 'Asia/Kolkata'],
  ...['Asia/Singapore', 'Asia/Shanghai', 'Asia/Hong_Kong', 'Asia/Tokyo', 'Asia/Seoul'],
  ...['Australia/Sydney', 'Pacific/Auckland'],
];

const layoutOf = ({ layout }: BlockConfig) => layouts.find(({ id }) => id === layout)?.id ?? 'stack';
const alignOf = ({ align }: BlockConfig) => aligns.find(({ id }) => id === align)?.id ?? 'center';
const isOneLine = (layout: ClockLayout) => layout === 'line' || layout === 'small';

/**
 * The date for layouts that have it in one line with the time: "Friday, Oct 2nd". Other languages use their own format.
 */
export function clockDateLine(now: Date, language = navigator.language): string {
  if (!/^en\b/i.test(language)) {
    return now.toLocaleDateString(language, { weekday: 'long', month: 'short', day: 'numeric' });
  }
  const day = deviceDay(now);
  return `${dayNameLong(day)}, ${monthName(day).slice(0, 3)} ${ordinalText(dayNumber(day))}`;
}

/** Formats times in a time zone, by default that of the device. */
function timeFormat(withSeconds: boolean, timeZone?: string): Intl.DateTimeFormat {
  const isTwelve = isClock12h();
  return new Intl.DateTimeFormat(undefined, {
    hour: isTwelve ? 'numeric' : '2-digit',
    minute: '2-digit',
    hourCycle: isTwelve ? 'h12' : 'h23',
    ...(withSeconds && { second: '2-digit' }),
    ...(timeZone && { timeZone }),
  });
}

/** The parts of a clock in order, each with its class and text. */
function clockParts(layout: ClockLayout, time: string, date: string): [className: string, text: string][] {
  if (isOneLine(layout)) return [['clock-line', `${date}, ${time}`]];
  const parts: [string, string][] = [
    ['clock-time', time],
    ['clock-date', date],
  ];
  if (layout === 'time') return parts.slice(0, 1);
  return layout === 'date-first' ? parts.reverse() : parts;
}

const leastScale = 0.35;
const leastRoom = 20;

/** Scales a clock down if it is larger than its room. */
function fitToRoom(room: HTMLElement, clock: HTMLElement): void {
  const observer = new ResizeObserver(() => {
    if (!clock.isConnected) {
      observer.disconnect();
      return;
    }
    const sizes = [
      [room.clientWidth, clock.offsetWidth],
      [room.clientHeight, clock.offsetHeight],
    ] as const;
    const ratios = sizes.map(([has, needs]) => (has > leastRoom && has < needs ? has / needs : 1));
    const scale = Math.max(leastScale, Math.min(...ratios));
    clock.style.scale = scale < 1 ? scale.toFixed(3) : '';
  });
  observer.observe(room);
  observer.observe(clock);
}

/** The time and date on the device. Settings can add the time in another time zone. */
function renderClock({ block }: Pick<BlockContext, 'block'>): HTMLElement {
  const { seconds, zone2 } = block.config;
  const layout = layoutOf(block.config);
  const here = timeFormat(seconds === true);
  const zone = typeof zone2 === 'string' && zone2 && isValidTimeZone(zone2) ? zone2 : undefined;
  const there = zone && timeFormat(seconds === true, zone);
  const date = (now: Date) =>
    isOneLine(layout)
      ? clockDateLine(now)
      : now.toLocaleDateString(undefined, { weekday: 'long', month: 'long', day: 'numeric' });
  const say = (): [string, string][] => {
    const now = new Date();
    const parts = clockParts(layout, here.format(now), date(now));
    return there ? [...parts, ['clock-there', `${zoneCityName(zone)} · ${there.format(now)}`]] : parts;
  };
  const lines = say().map(([className, text]) => makeDiv(className, text));
  const clock = makeDiv(`clock is-${layout}`, lines);
  const room = makeDiv(`clock-room is-${alignOf(block.config)}`, clock);
  whileShown(room, 1000, () => {
    for (const [index, [, text]] of say().entries()) {
      const line = lines[index];
      if (line && line.textContent !== text) line.textContent = text;
    }
  });
  fitToRoom(room, clock);
  return room;
}

/** Buttons for the layouts, each with a picture of the clock. */
function layoutButtons({ block, write }: BlockSettingsContext): HTMLElement {
  const current = layoutOf(block.config);
  const align = alignOf(block.config);
  return makeDiv(
    'clock-layouts',
    layouts.map(({ id, label }) => {
      const date = isOneLine(id) ? 'Friday, Oct 2nd' : 'Friday, October 2';
      const parts = clockParts(id, '11:14 AM', date).map(([className, text]) => makeSpan(className, text));
      const button = makeButton(
        id === current ? 'clock-layout on' : 'clock-layout',
        () => write({ layout: id }),
        makeSpan(`clock-room is-${align}`, makeSpan(`clock is-${id}`, parts)),
        makeSpan('', label),
      );
      button.ariaLabel = label;
      button.ariaPressed = String(id === current);
      return button;
    }),
  );
}

function settings(context: BlockSettingsContext): BlockSettingsRows {
  const { block, write } = context;
  const { seconds, zone2 } = block.config;
  const zones = secondClockZones.map((id) => ({ id, label: zoneCityName(id) }));
  return {
    content: [
      settingsRow('Layout', layoutButtons(context), { wide: true }),
      selectRow('Align', alignOf(block.config), aligns, (align) => write({ align })),
      switchRow({
        label: 'Seconds',
        on: seconds === true,
        onWord: 'Shown',
        offWord: 'Hidden',
        flip: () => write({ seconds: seconds !== true }),
      }),
      selectRow('Second clock', String(zone2 ?? ''), [{ id: '', label: 'None' }, ...zones], (zone) =>
        write({ zone2: zone }),
      ),
    ],
  };
}

export const clockBlock: LateBlockKind = { draw: renderClock, settings };
