// All rooms are entered here. What they offer each other and the frame stands in whole tables, so that the compiler
// finds what is missing. The code for the first page is imported directly. Everything else loads before it is used.
import '#tasks/capture/quick-add.ts';
import '#boards/feeds/feed-box.ts';
import '#boards/strip/item-box.ts';
import '#notes/editor/task-event-links.ts';
import '#boards/features/board-part-block.ts';
import { dockUnread } from '#assistant/chat/dock-unread.ts';
import { type BoardPieces, registerBoardPieces } from '#boards/board-pieces.ts';
import { confirmDeleteList } from '#boards/delete-list.ts';
import { openListGroupSort, pageSettingsEntry, renderPageHeaderBar } from '#boards/header/page-header.ts';
import { renderListLinkedStrip, renderNotebookLinkedStrip } from '#boards/linked/list-and-notebook-links.ts';
import { presetNewListName } from '#boards/pages/new-list-draft.ts';
import { renderSpaceSwitcher } from '#boards/spaces/space-switcher.ts';
import { calendarFramePieces, calendarOpeners } from '#calendar/enter.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { canReachGoogle } from '#foundation/build-settings.ts';
import { calledLate, drawnLate } from '#foundation/ui/late.ts';
import { goalPieces, hasGoalPieces } from '#goals/enter.ts';
import { renderNoteCompose } from '#notes/cards/note-compose.ts';
import { flushRichSave } from '#notes/editor/drafts.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import { type NotebookPieces, registerNotebookPieces } from '#notes/notebook/notebook-pieces.ts';
import { rememberNotebookPage } from '#notes/notebook/notebook-state.ts';
import { newSketchNote, openSketchDraft, sketchPreview } from '#notes/sketch/note-sketches.ts';
import { closeArrange, isArrangeOpen, renderArrangeTopControls } from '#pages/arrange/arrange-mode.ts';
import { renderDashboard } from '#pages/engine/page.ts';
import { type PageTools, registerPageTools } from '#pages/page-state.ts';
import { renderViewsPage } from '#pages/views-page.ts';
import { coachPanel } from '#planning/enter.ts';
import { attachTrashDrop } from '#settings/trash/trash-drop.ts';
import { openWidget } from '#settings/widgets/open-widget.ts';
import { peoplePieces } from '#sharing/enter.ts';
import { type FramePieces, registerFramePieces } from '#shell/frame-pieces.ts';
import { type Openers, registerOpeners } from '#shell/openers.ts';
import { type PagePieces, registerPagePieces, registerPages } from '#shell/page-builders.ts';
import { type CaptureParts, registerCaptureParts } from '#tasks/capture/capture-parts.ts';
import { renderTaskComposeLine } from '#tasks/capture/compose-line.ts';
import { openNew } from '#tasks/capture/create-sheet.ts';
import '#assistant/enter.ts';
import '#settings/enter.ts';

aheadOfUse(() => import('#tasks/bulk-bar.ts'));
const attachments = aheadOfUse(() => import('#notes/attachments/item-attachments.ts'));
const attaching = aheadOfUse(() => import('#notes/attachments/attachments.ts'));
const askingAbout = aheadOfUse(() => import('#assistant/chat/ask-about.ts'));
const resizing = aheadOfUse(() => import('#pages/arrange/resize.ts'));

registerOpeners({
  ...calendarOpeners,
  openNew,
  newSketchNote,
  presetNewListName,
  presetNotebookPage: rememberNotebookPage,
  openTaskWindow: calledLate(async () => {
    // The window shows the files of the task and its assignee.
    await Promise.all([attachments(), peoplePieces()]);
    return (await import('#tasks/window/task-window.ts')).openTaskWindow;
  }),
  openSharedTask: calledLate(async () => (await import('#sharing/shared/shared-page.ts')).openSharedTask),
  openHabitWindow: calledLate(async () => (await import('#tasks/habits/habit-window.ts')).openHabitWindow),
  openGoalPopover: calledLate(async () => (await import('#goals/popover/goal-popover.ts')).openGoalPopover),
  openNote: calledLate(async () => (await import('#notes/window/open-note.ts')).openNote),
  openPageSettings: calledLate(async () => {
    // The settings show with whom the page is shared, and the settings of a goal.
    await Promise.all([peoplePieces(), goalPieces()]);
    return (await import('#boards/settings/page-settings.ts')).openPageSettings;
  }),
  openFeedbackSheet: calledLate(
    async () => (await import('#settings/help/feedback-sheet.ts')).openFeedbackSheet,
  ),
  setOpenWidget(widget) {
    openWidget.value = widget;
  },
} satisfies Openers);

registerFramePieces({
  ...calendarFramePieces,
  renderSpaceSwitcher,
  attachTrashDrop,
  confirmDeleteList,
  pageSettingsEntry,
  openListGroupSort,
  coachPanel,
  assistantHasUnread: dockUnread,
  arranging: { isOpen: isArrangeOpen, close: closeArrange },
} satisfies FramePieces);

registerPagePieces({
  renderDashboard,
  renderPageHeaderBar,
  renderNoViewsPage: renderViewsPage,
  renderTaskComposeLine,
  renderNoteComposer: renderNoteCompose,
  renderListLinkedStrip,
  hasGoalPieces,
} satisfies PagePieces);

registerNotebookPieces({ renderLinkedStrip: renderNotebookLinkedStrip } satisfies NotebookPieces);

registerCaptureParts({
  attachFiles: async (...details) => (await attaching()).attachFiles(...details),
  createRichEditor,
  flushRichSave,
  openSketchEditor: openSketchDraft,
  sketchPreview,
} satisfies CaptureParts);

registerPageTools({
  renderArrangeTopControls,
  attachResizeHandles(grid, ...rest) {
    // The handles are invisible until the pointer is over them.
    const attach = async () => (await resizing()).attachResizeHandles(grid, ...rest);
    grid.addEventListener('pointerenter', () => void attach(), { once: true });
  },
  renderArrangeEditor: drawnLate(
    async () => (await import('#pages/arrange/arrange-editor.ts')).renderArrangeEditor,
  ),
  renderPaletteButton: drawnLate(async () => (await import('./pages/add-block.ts')).renderPaletteButton),
  openRowSettings: calledLate(async () => (await import('#pages/arrange/row-settings.ts')).openRowSettings),
  openBlockSettings: calledLate(
    async () => (await import('#pages/settings/block-settings.ts')).openBlockSettings,
  ),
} satisfies PageTools);

registerBoardPieces({
  talkItOver: async (...details) => (await askingAbout()).askAssistantAbout(...details),
  renderBoardEvents: drawnLate(
    async () => (await import('#boards/features/board-events.ts')).renderBoardEvents,
  ),
  checkInControl: drawnLate(
    async () => (await import('#assistant/check-ins/follow-up-control.ts')).renderFollowUpControl,
  ),
} satisfies BoardPieces);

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
  tasks: drawnLate(async () => (await import('#boards/pages/task-search.ts')).renderAllTasksPage),
  folder: drawnLate(async () => (await import('#boards/pages/folder-page.ts')).renderFolderPage),
  newboard: drawnLate(async () => (await import('#boards/pages/new-list.ts')).renderNewListPage),
  tag: drawnLate(async () => (await import('#boards/pages/tag-page.ts')).renderTagPage),
  tags: drawnLate(async () => (await import('#boards/pages/tags-page.ts')).renderTagsPage),
});
