import { getShareEngine, isSharingAvailable } from '#cloud/sharing/current-share-engine.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { renderAssignedToMe } from './assigned-to-me.ts';

// What others share with the person, as the pages of their own plan show it.

registerFramePieces({
  renderAssignedToMe({ go, ...options }) {
    const engine = isSharingAvailable() ? getShareEngine() : undefined;
    return engine ? renderAssignedToMe(engine, go, options) : null;
  },
});
