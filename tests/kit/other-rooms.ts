import { type BoardPieces, registerBoardPieces } from '#boards/board-pieces.ts';
import { type NotebookPieces, registerNotebookPieces } from '#notes/notebook/notebook-pieces.ts';
import { type PageTools, registerPageTools } from '#pages/page-state.ts';
import { type FramePieces, registerFramePieces } from '#shell/frame-pieces.ts';
import { type Openers, registerOpeners } from '#shell/openers.ts';
import { type PagePieces, registerPagePieces } from '#shell/page-builders.ts';
import { type CaptureParts, registerCaptureParts } from '#tasks/capture/capture-parts.ts';

// A screen is tested without the other rooms. What it takes from them is empty and does nothing, unless a test
// registers the real one.

const element = () => document.createElement('div');
const nothing = () => undefined;
const none = () => null;

/**
 * The type asks for every opener by name, so a new one does not compile until it is added here.
 */
const openers: Record<keyof Openers, () => void> = {
  openNew: nothing,
  openTaskWindow: nothing,
  openSharedTask: nothing,
  openHabitWindow: nothing,
  openPageSettings: nothing,
  openGoalPopover: nothing,
  openZoneEditor: nothing,
  openEventEditor: nothing,
  openEventPopover: nothing,
  deleteEventWithUndo: nothing,
  openNote: nothing,
  newSketchNote: nothing,
  openFeedbackSheet: nothing,
  setCalendarCursor: nothing,
  presetNewListName: nothing,
  setOpenWidget: nothing,
  presetNotebookPage: nothing,
};
registerOpeners(openers);

// With satisfies, a missing or wrongly typed piece is an error here and not first in a test.
registerFramePieces({
  renderSpaceSwitcher: none,
  attachTrashDrop: nothing,
  confirmDeleteList: nothing,
  renderCalendarSidebar: element,
  // Gives a promise, so that a caller can wait for it or chain to it.
  syncCalendars: async () => {},
  coachPanel: { isOpen: () => false, open: nothing, hasSuggestions: () => false },
  assistantHasUnread: () => false,
  pageSettingsEntry: none,
  arranging: { isOpen: () => false, close: nothing },
  openListGroupSort: nothing,
} satisfies FramePieces);

registerPagePieces({
  renderDashboard: element,
  renderPageHeaderBar: nothing,
  renderNoViewsPage: element,
  renderTaskComposeLine: element,
  renderNoteComposer: element,
  renderListLinkedStrip: nothing,
  // Unlike the other questions here, which are answered with false, this one gets a yes.
  hasGoalPieces: () => true,
} satisfies PagePieces);

registerBoardPieces({
  renderBoardEvents: element,
  checkInControl: element,
  talkItOver: nothing,
} satisfies BoardPieces);

registerNotebookPieces({ renderLinkedStrip: element } satisfies NotebookPieces);

registerPageTools({
  renderArrangeEditor: element,
  renderArrangeTopControls: element,
  openRowSettings: nothing,
  attachResizeHandles: nothing,
  renderPaletteButton: element,
  openBlockSettings: nothing,
} satisfies PageTools);

registerCaptureParts({
  // Resolves at once without attaching anything.
  attachFiles: async () => {},
  createRichEditor: element,
  flushRichSave: nothing,
  openSketchEditor: nothing,
  sketchPreview: element,
} satisfies CaptureParts);
