import { beforeEach, expect, test, vi } from 'vitest';
import { minutesNow, thisHour, todayKey } from '#foundation/dates.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { redrawOnReturn } from './resume.ts';

let drawnOn = '';
let isDrawn = true;
const page = {
  drawnOn: () => drawnOn,
  isDrawn: () => isDrawn,
  catchUp: vi.fn(),
  reload: vi.fn(),
};
redrawOnReturn(page);
const draw = vi.fn(() => {
  drawnOn = todayKey();
});

function setVisible(visible: boolean): void {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visible ? 'visible' : 'hidden');
  document.dispatchEvent(new Event('visibilitychange'));
}

function awayFor(minutes: number): void {
  setVisible(false);
  vi.setSystemTime(Date.now() + minutes * 60_000);
  setVisible(true);
}

beforeEach(() => {
  setClock('2024-05-03T12:00:00Z');
  drawnOn = todayKey();
  isDrawn = true;
  const place = makeDiv('');
  document.body.replaceChildren(place);
  effect(place, draw);
  awayFor(11);
  vi.clearAllMocks();
});

test('a page is redrawn after a long absence, but not after a short one', () => {
  awayFor(5);
  expect(draw).not.toHaveBeenCalled();
  awayFor(11);
  expect(draw).toHaveBeenCalledOnce();
  expect(page.catchUp).toHaveBeenLastCalledWith(false);
});

test('a new day causes a single redraw', () => {
  vi.setSystemTime('2024-05-04T00:01:00Z');
  dispatchEvent(new Event('focus'));
  expect([draw.mock.calls.length, page.catchUp.mock.lastCall]).toEqual([1, [true]]);
  dispatchEvent(new Event('focus'));
  expect(draw).toHaveBeenCalledOnce();
});

test('a new day is caught up with after a change has already redrawn the page', () => {
  vi.setSystemTime('2024-05-04T00:01:00Z');
  draw();
  dispatchEvent(new Event('focus'));
  expect(page.catchUp).toHaveBeenLastCalledWith(true);
});

test('what was drawn from the hour changes with it, not with the minute', () => {
  const place = makeDiv('');
  document.body.append(place);
  effect(place, () => {
    place.textContent += ` ${minutesNow(thisHour()) / 60}`;
  });
  for (const time of ['12:40', '12:59', '13:02']) {
    vi.setSystemTime(`2024-05-03T${time}:00Z`);
    dispatchEvent(new Event('focus'));
    drawNow();
  }
  expect(place.textContent).toBe(' 12 13');
});

test('if a redraw fails or shows nothing, the page is reloaded', () => {
  draw.mockImplementationOnce(() => void dispatchEvent(new Event('error')));
  awayFor(11);
  expect(page.reload).toHaveBeenCalledOnce();
  isDrawn = false;
  dispatchEvent(new Event('focus'));
  expect(page.reload).toHaveBeenCalledTimes(2);
});
