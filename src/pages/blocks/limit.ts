import { makeDiv } from '#foundation/ui/element.ts';

/** How many things a block shows at most, with what it shows when nothing was chosen. */
export function limitOf(value: unknown, usual: number): number {
  const limit = Number(value);
  return limit > 0 ? limit : usual;
}

/** Says how many things a block holds beyond those it shows. */
export function moreLine(count: number): HTMLElement | undefined {
  return count > 0 ? makeDiv('dash-more', `${count} more not shown`) : undefined;
}
