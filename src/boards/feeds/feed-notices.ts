import { Changes, noteRead } from '#foundation/reads.ts';
import { afterTwoFrames } from '#foundation/ui/frames.ts';

const notices = new Map<string, string>();
const added = new Changes();

/** Has a Feed Box say something once, by the id of its block. */
export function sayInFeed(blockId: string, notice: string): void {
  notices.set(blockId, notice);
  added.note();
}

/** What a Feed Box that is being drawn has to say. Once the person has seen that, it is not drawn again. */
export function feedNotice(blockId: string): string | undefined {
  noteRead(added);
  const notice = notices.get(blockId);
  if (notice !== undefined) {
    afterTwoFrames(() => {
      if (notices.get(blockId) === notice) notices.delete(blockId);
    });
  }
  return notice;
}
