import { expect, test } from 'vitest';
import { answer, ChangeSignal, noteRead, Reads } from './reads.ts';

/** A number that can be read and changed. */
function cell(value: number) {
  const changes = new ChangeSignal();
  return {
    read: () => {
      noteRead(changes);
      return value;
    },
    write: (next: number) => {
      value = next;
      changes.note();
    },
  };
}

test('what was read holds until one of it changes', () => {
  const [one, other, unread] = [cell(1), cell(2), cell(3)];
  const sum = Reads.of(() => one.read() + other.read());
  unread.write(4);
  expect([sum.result, sum.reads.hold]).toEqual([3, true]);
  other.write(5);
  expect(sum.reads.hold).toBe(false);

  // What changes while something reads it is changed for it.
  expect(Reads.of(() => one.write(one.read() + 1)).reads.hold).toBe(false);
});

test('who asks a question depends on the answer alone', () => {
  const amount = cell(2);
  const { result, reads } = Reads.of(() => answer(() => ({ isEven: amount.read() % 2 === 0 })));
  expect(result).toEqual({ isEven: true });
  amount.write(4);
  expect(reads.hold).toBe(true);
  amount.write(5);
  expect(reads.hold).toBe(false);
});
