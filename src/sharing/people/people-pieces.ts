/*
 * Connects the sharing UI to tasks, boards, notebooks and the frame. The register calls run when
 * the module is loaded, and it exports nothing, so it has to be imported for its effect alone.
 */
import { registerBoardPieces } from '#boards/board-pieces.ts';
import { registerNotebookPieces } from '#notes/notebook/notebook-pieces.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { registerTaskParts } from '#tasks/task-parts.ts';
import { assigneeChip } from './assignee-face.ts';
import { planTaskAssigneeField } from './assignee-fields.ts';
import { planTaskAssigneeOption } from './assignee-options.ts';
import { shareSettingsPane } from './share-panel.ts';
import { sharedMark, sharedWith } from './shared-mark.ts';

// Registers the parts that show on tasks, boards and notebooks with whom they are shared.

registerTaskParts({
  assigneeChip: (store, task) => assigneeChip(planTaskAssigneeOption(store.data, task)),
  assigneeField: planTaskAssigneeField,
});
registerBoardPieces({
  shareSettingsPane: (_store, item) => shareSettingsPane(item),
  sharedWith: ({ kind, id }) => sharedWith(kind, id),
});
registerNotebookPieces({
  // Notebooks pass no kind, so it is set here. The panel finds the share and keys the invitation
  // draft by it.
  sharingPane: (_store, { id, name }) => shareSettingsPane({ kind: 'notebook', id, name }),
});
registerFramePieces({ sharedMark });
