import { makeDiv } from '#foundation/ui/element.ts';

/** The largest number of items that a block shows: the stored value, or `usual` if there is none. */
export function limitOf(value: unknown, usual: number): number {
  const limit = Number(value);
  return limit > 0 ? limit : usual;
}

/** Says how many more items a block has than it shows. */
export function moreLine(count: number): HTMLElement | undefined {
  return count > 0 ? makeDiv('dash-more', `${count} more not shown`) : undefined;
}
