import { recordById } from '#foundation/records.ts';
import type { Note, Notebook, NotebookSection } from '#plan/document/note-types.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the screens of notebooks remember from one drawing to the next, for as long as the application runs. */
interface NotebookState {
  /** By notebook the section and the page that were open there last. */
  pages: Map<string, { sectionId: string; pageId: string | undefined }>;
  /** The sections whose pages are listed though they are not open. */
  unfolded: Set<string>;
  /** The section that is being renamed, with the screen where that happens. */
  renaming: string | undefined;
  /** The page whose colours are open. */
  colourOpen: string | undefined;
  /** The page that was just added, whose title is written next. */
  begun: string | undefined;
}

/** The one state of notebooks. */
export const notebookState: NotebookState = {
  pages: new Map(),
  unfolded: new Set(),
  renaming: undefined,
  colourOpen: undefined,
  begun: undefined,
};

/** The notebook shows this section and page from the next drawing on; without a page the first one of the section. */
export function rememberNotebookPage(notebookId: string, sectionId: string, pageId?: string): void {
  notebookState.pages.set(notebookId, { sectionId, pageId });
}

/** The section and the page that are open in a notebook: those opened last, else the first ones there are. */
export function currentNotebookPage(
  store: PlanStore,
  notebook: Notebook,
): { section: NotebookSection | undefined; page: Note | undefined } {
  const last = notebookState.pages.get(notebook.id);
  const section = recordById(notebook.sections, last?.sectionId) ?? notebook.sections[0];
  const pages = section ? store.sectionPages(section.id) : [];
  return { section, page: pages.find(({ id }) => id === last?.pageId) ?? pages[0] };
}

registerOpeners({ presetNotebookPage: rememberNotebookPage });
