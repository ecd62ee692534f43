import { describe, expect, test } from 'vitest';
import type { Lane } from '#plan/document/board-types.ts';
import {
  appendLane,
  bandSlot,
  defaultLaneId,
  ensureImpliedLane,
  impliedLaneId,
  lanesInSlot,
  lanesOf,
  lanesOverSlots,
  placeLaneIn,
  removeLaneFrom,
  renameLaneIn,
  slotOfImpliedLane,
  stepLaneIn,
  swimlaneSlotOf,
  unassignedLaneId,
} from './lanes.ts';

const lane = (id: string, order: number, slot?: string): Lane =>
  slot ? { id, name: id, order, slot } : { id, name: id, order };
const ids = (lanes: Lane[]) => lanes.map((each) => each.id).join(' ');
// Stored out of order and with a gap, as merging two devices can leave them.
const stored = [lane('c', 7), lane('a', 0), lane('b', 3)];

describe('lanes that are not stored', () => {
  test('a board without lanes has one column for all its tasks', () => {
    const board = { id: 'l-1' };
    expect(lanesOf(board)).toEqual([{ id: 'lane-first-l-1', name: 'Tasks', order: 0, slot: 'main' }]);
    expect(defaultLaneId(lanesOf(board))).toBe('lane-first-l-1');
    expect(defaultLaneId(stored)).toBe(unassignedLaneId);
  });

  test('a strip without lanes gets one, after the stored ones', () => {
    const board = { id: 'l-1', lanes: stored };
    expect(ids(lanesOverSlots(board, ['main', bandSlot]))).toBe('a b c lane-band-l-1');
    expect(lanesInSlot(board, bandSlot)).toMatchObject([{ id: 'lane-band-l-1', name: 'Header' }]);
    expect(lanesInSlot(board, swimlaneSlotOf('main'))).toMatchObject([{ name: 'All' }]);
  });

  test('the id of an implied lane tells its strip', () => {
    for (const slot of ['main', bandSlot, 'notes', swimlaneSlotOf('main')]) {
      expect(slotOfImpliedLane('l-1', impliedLaneId('l-1', slot))).toBe(slot);
    }
    for (const id of ['ln-1', 'lane-first-l-2', 'lane-l-1', 'lane--l-1']) {
      expect(slotOfImpliedLane('l-1', id)).toBeNull();
    }
  });

  test('an implied lane is stored only under its own id, and only once', () => {
    const id = impliedLaneId('l-1', bandSlot);
    const withBand = ensureImpliedLane(stored, 'l-1', id, bandSlot);
    expect(ids(withBand)).toBe(`${id} a b c`);
    expect(withBand[0]).toMatchObject({ name: 'Header', order: 0 });
    expect(ids(ensureImpliedLane(withBand, 'l-1', id, bandSlot))).toBe(`${id} a b c`);
    expect(ids(ensureImpliedLane(stored, 'l-1', 'ln-other', bandSlot))).toBe('a b c');
  });
});

test('every change leaves the lanes in order, numbered from 0', () => {
  const cases: [Lane[], string][] = [
    [appendLane(stored, 'd', '  '), 'a b c d'],
    [removeLaneFrom(stored, 'b'), 'a c'],
    [removeLaneFrom([lane('only', 0)], 'only'), 'only'],
    [stepLaneIn(stored, 'a', 1), 'b a c'],
    [stepLaneIn(stored, 'a', -1), 'a b c'],
    [stepLaneIn(stored, 'c', 1), 'a b c'],
    [stepLaneIn(stored, 'gone', 1), 'a b c'],
    [placeLaneIn(stored, 'c', 'a', false), 'c a b'],
    [placeLaneIn(stored, 'a', 'b', true), 'b a c'],
    [placeLaneIn(stored, 'a', 'gone', true), 'a b c'],
    [placeLaneIn(stored, 'a', 'a', true), 'a b c'],
  ];
  for (const [lanes, expected] of cases) {
    expect(ids(lanes)).toBe(expected);
    expect(lanes.map((each) => each.order)).toEqual(lanes.map((_, index) => index));
  }
  expect(appendLane(stored, 'd', ' ').at(-1)?.name).toBe('Untitled');
  expect(renameLaneIn(stored, 'a', ' New ')[0]?.name).toBe('New');
  expect(renameLaneIn(stored, 'a', ' ')[0]?.name).toBe('a');
  expect(ids(stored)).toBe('c a b');
});
