import './notebook-workspace.css';
import { latest } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import type { Notebook } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { notebookSheet } from './page-sheet.ts';
import { sectionList } from './section-list.ts';
import { addNotebookPage, type NotebookWorkspaceOptions, workspaceOf } from './workspace-parts.ts';

/** A notebook with its sections, the list of pages, and the open page for writing. */
export function renderNotebookWorkspace(
  store: PlanStore,
  notebook: Notebook,
  options: NotebookWorkspaceOptions,
): HTMLElement {
  const workspace = workspaceOf(store, notebook, options);
  const { section, page, compact, layout, showSections = true, showPages = true } = workspace;
  const isSide = layout ? layout === 'side' : !compact && notebook.layout !== 'top';
  const sheet = page
    ? notebookSheet(workspace, page, section !== undefined && store.sectionPages(section.id).length < 2)
    : makeDiv(
        'np-sheet is-empty',
        'No pages in this section.',
        section && makeButton('mini-btn', () => addNotebookPage(workspace, section.id), '+ Page'),
      );
  // A part of its own, because it is also redrawn while the person is writing on the page.
  const list = () =>
    part(`sections ${options.key}`, () =>
      sectionList(workspaceOf(store, latest(store.data.notepads, notebook), options), isSide),
    );
  const marks = ['np-work', isSide && 'is-side', compact && 'is-compact'];
  return buildElement(
    'div',
    { class: marks.filter(Boolean).join(' ') },
    (showSections || showPages) && list(),
    sheet,
  );
}
