import { beforeEach, expect, test, vi } from 'vitest';
import { todayKey } from '#foundation/dates.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { setClock } from '#kit/clock.ts';
import { redrawOnReturn } from './resume.ts';

let drawnOn = '';
let isDrawn = true;
const page = {
  drawnOn: () => drawnOn,
  isDrawn: () => isDrawn,
  catchUp: vi.fn(),
  draw: vi.fn(() => {
    drawnOn = todayKey();
  }),
  reload: vi.fn(),
};
redrawOnReturn(page);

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
  document.body.replaceChildren();
  awayFor(11);
  vi.clearAllMocks();
});

test('a page is drawn again after a long absence, not after a short one', () => {
  awayFor(5);
  expect(page.draw).not.toHaveBeenCalled();
  awayFor(11);
  expect(page.draw).toHaveBeenCalledOnce();
  expect(page.catchUp).toHaveBeenLastCalledWith(false);
});

test('a new day is drawn as soon as no text is in the way', async () => {
  const field = buildElement('input', { value: 'Call Ann' });
  document.body.append(field);
  field.focus();
  vi.setSystemTime('2024-05-04T00:01:00Z');
  dispatchEvent(new Event('focus'));
  expect([page.draw.mock.calls.length, page.catchUp.mock.lastCall]).toEqual([0, [true]]);
  field.blur();
  await expect.poll(() => page.draw.mock.calls.length).toBe(1);
  dispatchEvent(new Event('focus'));
  expect(page.draw).toHaveBeenCalledOnce();
});

test('a page that can’t be drawn begins anew', () => {
  isDrawn = false;
  dispatchEvent(new Event('focus'));
  expect(page.reload).toHaveBeenCalledOnce();
  page.draw.mockImplementationOnce(() => {
    throw new Error('no');
  });
  dispatchEvent(new Event('focus'));
  expect(page.reload).toHaveBeenCalledTimes(2);
});
