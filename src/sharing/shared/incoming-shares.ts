import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import type { Sharing } from '#shell/frame-pieces.ts';

/** The items that others share with the person, for the sidebar and other parts around the page. */
export function incomingSharing(): Sharing | undefined {
  const engine = getShareEngine();
  return (
    engine && {
      incoming: () =>
        engine.incoming().map(({ board_kind = 'list', ...share }) => ({ ...share, board_kind })),
      assignedToMe: () => engine.assignedToMe(),
    }
  );
}
