import { ownSignal } from '#foundation/ui/parts.ts';

/** Lets a row that is being drawn stay where it was scrolled to before. The key is unique within the surrounding part. */
export function keepScrolled(key: string, row: HTMLElement): void {
  const place = ownSignal(key, { left: 0 }).value;
  // By then, the row is on the page.
  queueMicrotask(() => {
    row.scrollLeft = place.left;
  });
  row.addEventListener('scroll', () => {
    // It may have been redrawn since it was scrolled.
    if (row.isConnected) place.left = row.scrollLeft;
  });
}
