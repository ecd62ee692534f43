import { flushRichSave } from '#notes/editor/drafts.ts';
import type { PaperLook } from '#notes/editor/editor-options.ts';
import type { Note, Notebook, NotebookSection } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { begunPage, currentNotebookPage, rememberNotebookPage, renamedSection } from './notebook-state.ts';

/** How the pages of a notebook are laid out. */
export interface NotebookWorkspaceOptions {
  /** Begins the keys of the editors, so that the same page can be written on in several places. */
  key: string;
  /** There is little room. */
  compact?: boolean;
  /** In place of the notebook's own layout. */
  layout?: 'side' | 'top' | undefined;
  showSections?: boolean;
  showPages?: boolean;
  look?: PaperLook | undefined;
}

/** A notebook whose pages are on the screen, with what is open in it. */
export interface Workspace extends NotebookWorkspaceOptions {
  store: PlanStore;
  notebook: Notebook;
  section: NotebookSection | undefined;
  page: Note | undefined;
}

/** Names what is written on a page of the workspace. */
export const pageEditorKey = ({ key }: Pick<Workspace, 'key'>, { id }: Pick<Note, 'id'>): string =>
  `${key}:${id}`;

/** What a notebook shows now. */
export function workspaceOf(
  store: PlanStore,
  notebook: Notebook,
  options: NotebookWorkspaceOptions,
): Workspace {
  return { ...options, store, notebook, ...currentNotebookPage(store, notebook) };
}

/** Saves what is written on the open page, which is about to give way to another one. */
export function leavePage(workspace: Workspace): void {
  if (workspace.page) flushRichSave(pageEditorKey(workspace, workspace.page));
}

/** Opens a section, at one of its pages if asked. */
export function openSection(workspace: Workspace, sectionId: string, pageId?: string): void {
  leavePage(workspace);
  rememberNotebookPage(workspace.notebook.id, sectionId, pageId);
}

/** Adds an empty page to a section and opens it. */
export function addPage(workspace: Workspace, sectionId: string): void {
  const { store, notebook } = workspace;
  leavePage(workspace);
  const page = store.batch('Added a page', () => store.addPage(notebook.id, sectionId));
  begunPage.id = page?.id;
  openSection(workspace, sectionId, page?.id);
}

/** Which section is being renamed, and where. */
export const renamingKey = ({ key }: Pick<Workspace, 'key'>, sectionId: string): string =>
  `${key}:${sectionId}`;

/** Adds a section, which then waits for its name. */
export function addSection(workspace: Workspace): void {
  const { store, notebook } = workspace;
  const name = `Section ${notebook.sections.length + 1}`;
  leavePage(workspace);
  const section = store.batch('Added a section', () => store.addSection(notebook.id, name));
  if (!section) return;
  renamedSection.value = renamingKey(workspace, section.id);
  begunPage.id = store.sectionPages(section.id)[0]?.id;
  openSection(workspace, section.id);
}
