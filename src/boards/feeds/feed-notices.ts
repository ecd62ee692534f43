/** What Feed Boxes say once, at their next drawing, by the id of their block. */
export const feedNotices = new Map<string, string>();

/** Gives the notice of a Feed Box, which is then said. */
export function takeFeedNotice(blockId: string): string | undefined {
  const notice = feedNotices.get(blockId);
  feedNotices.delete(blockId);
  return notice;
}
