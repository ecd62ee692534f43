import { flushRichSave } from '#notes/editor/drafts.ts';
import type { PaperLook } from '#notes/editor/editor-options.ts';
import type { Note, Notebook, NotebookSection } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { begunPage, currentNotebookPage, rememberNotebookPage, renamedSection } from './notebook-state.ts';

export interface NotebookWorkspaceOptions {
  /** The prefix for the keys of the editors, so that the same page can be edited in several places. */
  key: string;
  /** Whether there is little room. */
  compact?: boolean;
  /** Replaces the notebook's own layout. */
  layout?: 'side' | 'top' | undefined;
  showSections?: boolean;
  showPages?: boolean;
  look?: PaperLook | undefined;
}

/** An open notebook, with its open section and page. */
export interface Workspace extends NotebookWorkspaceOptions {
  store: PlanStore;
  notebook: Notebook;
  section: NotebookSection | undefined;
  page: Note | undefined;
}

/** The key of the editor for a page in this workspace. */
export const pageEditorKey = ({ key }: Pick<Workspace, 'key'>, { id }: Pick<Note, 'id'>): string =>
  `${key}:${id}`;

export function workspaceOf(
  store: PlanStore,
  notebook: Notebook,
  options: NotebookWorkspaceOptions,
): Workspace {
  return { ...options, store, notebook, ...currentNotebookPage(store, notebook) };
}

/** Saves the text of the open page. To be called before another page opens. */
export function saveOpenPage(workspace: Workspace): void {
  if (workspace.page) flushRichSave(pageEditorKey(workspace, workspace.page));
}

/** Opens a page of a section, by default the first one. It stays open when another page becomes the first. */
export function openSection(workspace: Workspace, sectionId: string, pageId?: string): void {
  const { store, notebook } = workspace;
  saveOpenPage(workspace);
  rememberNotebookPage(notebook.id, sectionId, pageId ?? store.sectionPages(sectionId)[0]?.id);
}

/** Adds an empty page to a section and opens it. */
export function addNotebookPage(workspace: Workspace, sectionId: string): void {
  const { store, notebook } = workspace;
  saveOpenPage(workspace);
  const page = store.batch('Added a page', () => store.addPage(notebook.id, sectionId));
  begunPage.id = page?.id;
  openSection(workspace, sectionId, page?.id);
}

/** Identifies a section that is being renamed, and the workspace where that happens. */
export const renamingKey = ({ key }: Pick<Workspace, 'key'>, sectionId: string): string =>
  `${key}:${sectionId}`;

/** Adds a section and lets the person type its name. */
export function addSection(workspace: Workspace): void {
  const { store, notebook } = workspace;
  const name = `Section ${notebook.sections.length + 1}`;
  saveOpenPage(workspace);
  const section = store.batch('Added a section', () => store.addSection(notebook.id, name));
  if (!section) return;
  renamedSection.value = renamingKey(workspace, section.id);
  begunPage.id = store.sectionPages(section.id)[0]?.id;
  openSection(workspace, section.id);
}
