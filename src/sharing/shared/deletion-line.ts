import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { configNote } from '#foundation/ui/setting-rows.ts';

/**
 * Tells whoever is writing in a shared task or page that somebody has deleted it. Empty until then. It is drawn also
 * while the person is writing beside it.
 */
export function deletionLine(engine: ShareEngine, shareId: string, recordId: string): HTMLElement {
  return followedDiv('', () => {
    const says = engine.deletionOf(shareId, recordId);
    return says ? [configNote(`${says} You can still copy what you write here.`)] : [];
  });
}
