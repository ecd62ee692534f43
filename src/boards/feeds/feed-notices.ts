import { Trigger, track } from '#foundation/signals.ts';
import { afterTwoFrames } from '#foundation/ui/after-paint.ts';

const notices = new Map<string, string>();
const added = new Trigger();

/** Shows a message in a Feed Box once. The box is given by the id of its block. */
export function sayInFeed(blockId: string, notice: string): void {
  notices.set(blockId, notice);
  added.note();
}

/** The message that a Feed Box should show now. After it has been on the screen, the next redraw leaves it out. */
export function feedNotice(blockId: string): string | undefined {
  track(added);
  const notice = notices.get(blockId);
  if (notice !== undefined) {
    afterTwoFrames(() => {
      if (notices.get(blockId) === notice) notices.delete(blockId);
    });
  }
  return notice;
}
