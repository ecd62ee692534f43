import { Remembered, RememberedMap, RememberedSet } from '#foundation/reads.ts';
import { recordById } from '#foundation/records.ts';
import type { Note, Notebook, NotebookSection } from '#plan/document/note-types.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';

// What the screens of notebooks remember, for as long as the application runs.

/** By notebook the section and the page that were open there last. */
const openPages = new RememberedMap<string, { sectionId: string; pageId: string | undefined }>();

/** The sections whose pages are listed though they are not open. */
export const unfoldedSections = new RememberedSet<string>();

/** The section that is being renamed, with the screen where that happens. */
export const renamedSection = new Remembered<string | undefined>(undefined);

/** The page whose colours are open. */
export const colouredPage = new Remembered<string | undefined>(undefined);

/** The page that was just added, whose title is written next. Its first drawing uses that up, so nothing follows it. */
export const begunPage: { id: string | undefined } = { id: undefined };

/** The notebook shows this section and page from now on; without a page the first one of the section. */
export function rememberNotebookPage(notebookId: string, sectionId: string, pageId?: string): void {
  openPages.set(notebookId, { sectionId, pageId });
}

/** The notebook shows its first section and page from now on. */
export function forgetNotebookPage(notebookId: string): void {
  openPages.delete(notebookId);
}

/** The section and the page that are open in a notebook: those opened last, else the first ones there are. */
export function currentNotebookPage(
  store: PlanStore,
  notebook: Notebook,
): { section: NotebookSection | undefined; page: Note | undefined } {
  const last = openPages.get(notebook.id);
  const section = recordById(notebook.sections, last?.sectionId) ?? notebook.sections[0];
  const pages = section ? store.sectionPages(section.id) : [];
  return { section, page: pages.find(({ id }) => id === last?.pageId) ?? pages[0] };
}

registerOpeners({ presetNotebookPage: rememberNotebookPage });
