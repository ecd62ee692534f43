import { expect, test } from 'vitest';
import {
  boxExtent,
  clampSlotStart,
  floorToSlot,
  gridGeometry,
  leastPlacedMinutes,
  minuteToY,
  yToMinute,
} from './grid-geometry.ts';

const whole = gridGeometry({ allHours: true });
const day = gridGeometry({});

test('if all hours are shown, the night hours have half the height', () => {
  expect([390, 1410, 1440].map((minute) => minuteToY(whole, minute))).toEqual([161, 931.5, 943]);
  expect(gridGeometry({ allHours: true, row: 20 }).rowAt(3)).toBe(14);
  // In a chosen range of hours, all rows have the same height, even at night.
  expect(gridGeometry({ startHour: 4, endHour: 24 }).rowAt(4)).toBe(46);
  expect([minuteToY(day, 0), minuteToY(day, 1440)]).toEqual([0, 828]);
});

test('positions and minutes can be converted both ways', () => {
  for (const minute of [0, 15, 359, 360, 361, 750, 1379, 1395]) {
    expect(yToMinute(whole, minuteToY(whole, minute))).toBeCloseTo(minute);
  }
});

test('the hours are higher if the text is larger', () => {
  const large = gridGeometry({ allHours: true }, 2);
  expect([large.rowAt(12), large.rowAt(3)]).toEqual([92, 46]);
  expect(boxExtent(large, 540, 600)).toMatchObject({ isShort: false, lines: 2 });
  expect(leastPlacedMinutes(large)).toBe(23);
});

test('nothing starts so late that there is no half hour left', () => {
  expect([floorToSlot(day, 828), clampSlotStart(day, floorToSlot(day, 828))]).toEqual([1440, 1410]);
  expect(clampSlotStart(gridGeometry({ endHour: 22 }), 1320)).toBe(1290);
  expect(floorToSlot(day, -20)).toBe(360);
});

test('the box of a short event is high enough to be readable', () => {
  expect(boxExtent(day, 540, 555)).toEqual({ top: 140, height: 16, isShort: true, lines: 1 });
  expect(boxExtent(day, 540, 600)).toEqual({ top: 140, height: 43, isShort: false, lines: 2 });
  expect([46, 48, 44, 40, 38, 20].map((row) => leastPlacedMinutes({ row, textScale: 1 }))).toEqual([
    25, 24, 26, 29, 30, 30,
  ]);
});
