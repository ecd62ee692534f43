// All rooms with screens are imported here. Each import registers the screens of a room, and menus then show them. The
// code for the first page is imported directly, and everything else loads later, before it is used.
import '#tasks/capture/compose-line.ts';
import '#tasks/capture/create-sheet.ts';
import '#tasks/capture/quick-add.ts';
import '#tasks/bulk-bar.ts';
import '#pages/engine/page.ts';
import '#pages/arrange/arrange-mode.ts';
import '#pages/arrange/resize.ts';
import '#pages/views-page.ts';
import '#boards/header/page-header.ts';
import '#boards/feeds/feed-box.ts';
import '#boards/strip/item-box.ts';
import '#notes/cards/note-compose.ts';
import '#notes/editor/rich-editor.ts';
import '#notes/editor/task-event-links.ts';
import './notes/sketch/note-sketches.ts';
import '#notes/notebook/notebook-state.ts';
import '#boards/spaces/space-switcher.ts';
import '#boards/linked/goal-columns.ts';
import './boards/linked/list-and-notebook-links.ts';
import '#boards/features/board-part-block.ts';
import '#boards/pages/new-list-draft.ts';
import '#calendar/enter.ts';
import '#assistant/enter.ts';
import '#planning/enter.ts';
import '#settings/enter.ts';
import { registerBoardPieces } from '#boards/board-pieces.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { canReachGoogle } from '#foundation/build-settings.ts';
import { calledLate, drawnLate } from '#foundation/ui/late.ts';
import { goalPieces } from '#goals/enter.ts';
import { registerPageTools } from '#pages/page-state.ts';
import { peoplePieces } from '#sharing/enter.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { registerCaptureParts } from '#tasks/capture/capture-parts.ts';

const attachments = aheadOfUse(() => import('#notes/attachments/item-attachments.ts'));
const attaching = aheadOfUse(() => import('#notes/attachments/attachments.ts'));
registerOpeners({
  openTaskWindow: calledLate(async () => {
    // The window shows the files of the task and its assignee.
    await Promise.all([attachments(), peoplePieces()]);
    return (await import('#tasks/window/task-window.ts')).openTaskWindow;
  }),
  openHabitWindow: calledLate(async () => (await import('#tasks/habits/habit-window.ts')).openHabitWindow),
  openNote: calledLate(async () => (await import('#notes/window/open-note.ts')).openNote),
  openPageSettings: calledLate(async () => {
    // The settings show with whom the page is shared, and the settings of a goal.
    await Promise.all([peoplePieces(), goalPieces()]);
    return (await import('#boards/settings/page-settings.ts')).openPageSettings;
  }),
});

registerCaptureParts({
  attachFiles: async (...details) => (await attaching()).attachFiles(...details),
});

registerPageTools({
  renderArrangeEditor: drawnLate(
    async () => (await import('#pages/arrange/arrange-editor.ts')).renderArrangeEditor,
  ),
  renderPaletteButton: drawnLate(async () => (await import('./pages/add-block.ts')).renderPaletteButton),
  openRowSettings: calledLate(async () => (await import('#pages/arrange/row-settings.ts')).openRowSettings),
  openBlockSettings: calledLate(
    async () => (await import('#pages/settings/block-settings.ts')).openBlockSettings,
  ),
});

registerPages({
  tasks: drawnLate(async () => (await import('#boards/pages/task-search.ts')).renderAllTasksPage),
  folder: drawnLate(async () => (await import('#boards/pages/folder-page.ts')).renderFolderPage),
  newboard: drawnLate(async () => (await import('#boards/pages/new-list.ts')).renderNewListPage),
  tag: drawnLate(async () => (await import('#boards/pages/tag-page.ts')).renderTagPage),
  tags: drawnLate(async () => (await import('#boards/pages/tags-page.ts')).renderTagsPage),
});

const askingAbout = aheadOfUse(() => import('#assistant/chat/ask-about.ts'));
registerBoardPieces({
  talkItOver: async (...details) => (await askingAbout()).askAssistantAbout(...details),
  renderBoardEvents: drawnLate(
    async () => (await import('#boards/features/board-events.ts')).renderBoardEvents,
  ),
  checkInControl: drawnLate(
    async () => (await import('#assistant/check-ins/follow-up-control.ts')).renderFollowUpControl,
  ),
});

if (canReachGoogle()) {
  const googleTasks = () => import('#boards/google/link-control.ts');
  registerBoardPieces({
    gtasksLinkControl: drawnLate(async () => (await googleTasks()).gtasksLinkControl),
    gtasksListPicker: drawnLate(async () => (await googleTasks()).gtasksListPicker),
    syncGtasksBoard: async (...details) => (await googleTasks()).syncGtasksBoard(...details),
  });
}

const notebookPages = () => import('#notes/notebook/notebook-pages.ts');
registerPages({
  notes: drawnLate(async () => (await notebookPages()).renderNotebookCards),
  notepad: drawnLate(async () => (await notebookPages()).renderNotebookPage),
  notepads: drawnLate(async () => (await notebookPages()).renderNewNotebookPage),
});
