import { drawKeptLayer } from './kept-layer.ts';
import type { PlayPalette } from './play-colours.ts';

type Channels = readonly [red: number, green: number, blue: number];
type Phase = 'night' | 'dawn' | 'noon' | 'dusk';
type KeyHour = readonly [hour: number, phase: Phase];

const midnight: KeyHour = [24, 'night'];

/** The hours at which the sky has exactly the colours of a phase. In between, they are blended. */
const keyHours: readonly KeyHour[] = [
  [0, 'night'],
  [5, 'night'],
  [7, 'dawn'],
  [11, 'noon'],
  [16, 'noon'],
  [19, 'dusk'],
  [21, 'night'],
  midnight,
];

/** The colours at the top and at the bottom of the sky. */
const skies: Readonly<Record<PlayPalette, Readonly<Record<Phase, readonly [string, string]>>>> = {
  light: {
    night: ['#e6ebf4', '#f0f3f9'],
    dawn: ['#eef4fc', '#fbf1e8'],
    noon: ['#eef4fe', '#f9fbff'],
    dusk: ['#eeebf6', '#f9e9dc'],
  },
  blue: {
    night: ['#0e2560', '#173a8f'],
    dawn: ['#1a469e', '#5577c4'],
    noon: ['#1b4ab0', '#3466cc'],
    dusk: ['#14317a', '#71598a'],
  },
  dark: {
    night: ['#060c1d', '#132242'],
    dawn: ['#0d1730', '#33304a'],
    noon: ['#101c38', '#1c2d55'],
    dusk: ['#0b1428', '#35283e'],
  },
};

const gridLines: Readonly<Record<PlayPalette, readonly [colour: string, fine: number, coarse: number]>> = {
  light: ['31,79,191', 0.05, 0.1],
  blue: ['255,255,255', 0.06, 0.12],
  dark: ['127,212,255', 0.05, 0.1],
};

/**
 * The opacity of the sun and the moon, on a bright sky and on a dark one. On a dark sky, a fainter sun would look grey.
 */
const strengths = { sun: [0.7, 0.9], moon: [0.45, 0.6] } as const;

const starCount = 45;
const sunrise = 6;
const sunset = 20;

function channelsOf(colour: string): Channels {
  const value = Number.parseInt(colour.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

function blend(from: string, to: string, share: number): string {
  const [start, end] = [channelsOf(from), channelsOf(to)];
  return `rgb(${start.map((channel, at) => Math.round(channel + ((end[at] ?? 0) - channel) * share))})`;
}

/** The colours at the top and at the bottom of the sky. `hours` is the time of day. */
export function skyColours(palette: PlayPalette, hours: number): [top: string, foot: string] {
  const last = keyHours.findLastIndex(([hour]) => hour <= hours);
  const [from, phase] = keyHours[last] ?? midnight;
  const [to, nextPhase] = keyHours[last + 1] ?? midnight;
  const share = (hours - from) / (to - from);
  const [sky, nextSky] = [skies[palette][phase], skies[palette][nextPhase]];
  return [blend(sky[0], nextSky[0], share), blend(sky[1], nextSky[1], share)];
}

/** The sun or the moon at a time of day in hours: its position as shares of the width and height, and its colour. */
export function skyLight(hours: number): { isDay: boolean; x: number; y: number; colour: string } {
  const isDay = hours >= sunrise && hours < sunset;
  const way = isDay
    ? (hours - sunrise) / (sunset - sunrise)
    : ((hours + 24 - sunset) % 24) / (24 - sunset + sunrise);
  const isLow = hours < 9 || hours > 17;
  return {
    isDay,
    x: 0.08 + 0.84 * way,
    y: 0.62 - 0.5 * Math.sin(Math.PI * way),
    colour: isDay ? (isLow ? '#ffc98f' : '#fff0c4') : '#e9efff',
  };
}

function paintStars(
  surface: CanvasRenderingContext2D,
  width: number,
  height: number,
  palette: PlayPalette,
): void {
  for (let star = 0; star < starCount; star++) {
    surface.fillStyle =
      palette === 'light' ? 'rgba(31,79,191,.25)' : `rgba(255,255,255,${0.25 + ((37 * star) % 10) / 30})`;
    // Multiples of these two numbers are spread evenly without a visible pattern.
    const [across, down] = [(star * 0.7549) % 1, (star * 0.5698) % 1];
    surface.fillRect(width * across, (height / 2) * down, 1.4, 1.4);
  }
}

function paintGrid(
  surface: CanvasRenderingContext2D,
  width: number,
  height: number,
  palette: PlayPalette,
): void {
  const [colour, fine, coarse] = gridLines[palette];
  surface.lineWidth = 1;
  for (const [step, alpha] of [
    [11, fine],
    [55, coarse],
  ] as const) {
    surface.strokeStyle = `rgba(${colour},${alpha})`;
    surface.beginPath();
    for (let x = 0.5; x < width; x += step) {
      surface.moveTo(x, 0);
      surface.lineTo(x, height);
    }
    for (let y = 0.5; y < height; y += step) {
      surface.moveTo(0, y);
      surface.lineTo(width, y);
    }
    surface.stroke();
  }
}

function paintSky(
  surface: CanvasRenderingContext2D,
  width: number,
  height: number,
  palette: PlayPalette,
  hours: number,
): void {
  const [top, foot] = skyColours(palette, hours);
  const air = surface.createLinearGradient(0, 0, 0, height);
  air.addColorStop(0, top);
  air.addColorStop(1, foot);
  surface.fillStyle = air;
  surface.fillRect(0, 0, width, height);

  const light = skyLight(hours);
  if (!light.isDay) paintStars(surface, width, height, palette);
  surface.save();
  surface.globalAlpha = strengths[light.isDay ? 'sun' : 'moon'][palette === 'light' ? 0 : 1];
  surface.fillStyle = light.colour;
  surface.shadowColor = light.colour;
  surface.shadowBlur = 40;
  surface.beginPath();
  surface.arc(width * light.x, height * light.y, 20, 0, 2 * Math.PI);
  surface.fill();
  surface.restore();
  paintGrid(surface, width, height, palette);
}

/** Fills a scene with the sky for the current time on the device. */
export function drawSky(
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  palette: PlayPalette,
): void {
  const now = new Date();
  const hours = now.getHours() + now.getMinutes() / 60;
  drawKeptLayer(context, 'sky', `${palette} ${hours}`, { width, height }, (surface) =>
    paintSky(surface, width, height, palette, hours),
  );
}
