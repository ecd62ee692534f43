// Every room that has screens is entered here: importing a file registers what it holds, and from then on menus lead
// there. What the first page shows comes with it; what it only leads to loads ahead of its use.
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
import '#notes/sketch/on-notes.ts';
import '#notes/notebook/notebook-state.ts';
import '#boards/spaces/space-switcher.ts';
import '#boards/linked/goal-columns.ts';
import '#boards/linked/linked-strips.ts';
import '#boards/features/board-part-block.ts';
import '#boards/pages/new-list-draft.ts';
import '#calendar/enter.ts';
import '#assistant/enter.ts';
import '#goals/enter.ts';
import '#planning/enter.ts';
import '#settings/enter.ts';
import { registerBoardPieces } from '#boards/board-pieces.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { buildConfig, isDemoHost } from '#foundation/build-settings.ts';
import { pageTools, registerPageTools } from '#pages/page-state.ts';
import { peoplePieces } from '#sharing/enter.ts';
import { registerOpeners } from '#shell/openers.ts';
import { type PageBuilder, registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';
import { registerCaptureParts } from '#tasks/capture/capture-parts.ts';

const attachments = aheadOfUse(() => import('#notes/attachments/item-attachments.ts'));
const attaching = aheadOfUse(() => import('#notes/attachments/attachments.ts'));
const taskWindow = aheadOfUse(async () => {
  // The window shows the files of its task, and who has it.
  await Promise.all([attachments(), peoplePieces()]);
  return import('./tasks/window/task-window.ts');
});
const habitWindow = aheadOfUse(() => import('#tasks/habits/habit-window.ts'));
const noteWindow = aheadOfUse(() => import('#notes/window/open-note.ts'));
const pageSettings = aheadOfUse(async () => {
  // They say with whom the page is shared.
  await peoplePieces();
  return import('#boards/settings/page-settings.ts');
});
registerOpeners({
  openTaskWindow: async (...details) => (await taskWindow()).openTaskWindow(...details),
  openHabitWindow: async (...details) => (await habitWindow()).openHabitWindow(...details),
  openNote: async (...details) => (await noteWindow()).openNote(...details),
  openPageSettings: async (...details) => (await pageSettings()).openPageSettings(...details),
});

registerCaptureParts({
  attachFiles: async (...details) => (await attaching()).attachFiles(...details),
});

const arranging = aheadOfUse(() => import('#pages/page-tools.ts'));
registerPageTools({
  renderArrangeEditor: (_store, _layout) => placeFor(arranging),
  async openBlockSettings(...details) {
    await arranging();
    pageTools.openBlockSettings?.(...details);
  },
});

const boardPages = aheadOfUse(() => import('#boards/board-pages.ts'));
const boardPage: PageBuilder = () => placeFor(boardPages);
registerPages({ tasks: boardPage, folder: boardPage, newboard: boardPage, tag: boardPage, tags: boardPage });

const askingAbout = aheadOfUse(() => import('#assistant/chat/ask-about.ts'));
registerBoardPieces({
  talkItOver: async (...details) => (await askingAbout()).askAssistantAbout(...details),
});

const boardEvents = aheadOfUse(() => import('#boards/features/board-events.ts'));
registerBoardPieces({ renderBoardEvents: () => placeFor(boardEvents) });

const followUps = aheadOfUse(async () => {
  const { renderFollowUpControl } = await import('#assistant/check-ins/follow-up-control.ts');
  registerBoardPieces({ checkInControl: renderFollowUpControl });
});
registerBoardPieces({ checkInControl: (_store, _kind, _id) => placeFor(followUps) });

if (buildConfig.googleClientId && !isDemoHost()) {
  const googleTasks = aheadOfUse(() => import('#boards/google/link-control.ts'));
  const control = () => placeFor(googleTasks);
  registerBoardPieces({
    gtasksLinkControl: control,
    gtasksListPicker: control,
  });
}

const notebookPages = aheadOfUse(() => import('#notes/notebook/notebook-pages.ts'));
const notebookPage: PageBuilder = () => placeFor(notebookPages);
registerPages({ notes: notebookPage, notepad: notebookPage, notepads: notebookPage });
