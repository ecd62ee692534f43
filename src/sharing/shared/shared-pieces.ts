import { getShareEngine, isSharingAvailable } from '#cloud/sharing/current-share-engine.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { renderAssignedToMe } from './assigned-to-me.ts';

// Registers the parts that show shared items on the pages of the person's own plan.

registerFramePieces({
  renderAssignedToMe({ go, ...options }) {
    const engine = isSharingAvailable() ? getShareEngine() : undefined;
    return engine ? renderAssignedToMe(engine, go, options) : null;
  },
});
