import { expect, test } from 'vitest';
import { computed, Reads, Trigger, track } from './signals.ts';

function cell(value: number) {
  const changes = new Trigger();
  return {
    read: () => {
      track(changes);
      return value;
    },
    write: (next: number) => {
      value = next;
      changes.note();
    },
  };
}

test('a result is valid until something changes that it has read', () => {
  const [one, other, unread] = [cell(1), cell(2), cell(3)];
  const sum = Reads.of(() => one.read() + other.read());
  unread.write(4);
  expect([sum.result, sum.reads.hold]).toEqual([3, true]);
  other.write(5);
  expect(sum.reads.hold).toBe(false);

  // A source that changes while it is being read makes the result outdated at once.
  expect(Reads.of(() => one.write(one.read() + 1)).reads.hold).toBe(false);
});

test('a computation that uses an answer only depends on the result, not on what the answer has read', () => {
  const amount = cell(2);
  const { result, reads } = Reads.of(() => computed(() => ({ isEven: amount.read() % 2 === 0 })));
  expect(result).toEqual({ isEven: true });
  amount.write(4);
  expect(reads.hold).toBe(true);
  amount.write(5);
  expect(reads.hold).toBe(false);
});
