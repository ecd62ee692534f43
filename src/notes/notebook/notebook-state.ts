import { recordById } from '#foundation/records.ts';
import { Signal, SignalMap, SignalSet } from '#foundation/signals.ts';
import type { Note, Notebook, NotebookSection } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

// State of the notebook screens. It is kept for as long as the application runs.

/** The section and page that were last open in each notebook. */
const openPages = new SignalMap<string, { sectionId: string; pageId: string | undefined }>();

/** Sections whose pages are listed although they aren't open. */
export const unfoldedSections = new SignalSet<string>();

/** The section that is being renamed, identified by `renamingKey`. */
export const renamedSection = new Signal<string | undefined>(undefined);

/** The page whose colour picker is open. */
export const colouredPage = new Signal<string | undefined>(undefined);

/**
 * The page that was just added and whose title is written next. The first drawing of the page resets it, so it isn't a
 * `Signal`.
 */
export const begunPage: { id: string | undefined } = { id: undefined };

/** Makes a notebook show a section and a page. Without a page, it is the first one of the section. */
export function rememberNotebookPage(notebookId: string, sectionId: string, pageId?: string): void {
  openPages.set(notebookId, { sectionId, pageId });
}

/** Makes a notebook show its first section and page again. */
export function forgetNotebookPage(notebookId: string): void {
  openPages.delete(notebookId);
}

/** The open section and page of a notebook: the last ones, or else the first ones. */
export function currentNotebookPage(
  store: PlanStore,
  notebook: Notebook,
): { section: NotebookSection | undefined; page: Note | undefined } {
  const last = openPages.get(notebook.id);
  const section = recordById(notebook.sections, last?.sectionId) ?? notebook.sections[0];
  const pages = section ? store.sectionPages(section.id) : [];
  return { section, page: pages.find(({ id }) => id === last?.pageId) ?? pages[0] };
}
