import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import type { Sharing } from '#shell/frame-pieces.ts';

/** What others share with the person, as the frame around the page lists it. */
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
