import './notebook-pages.css';
import { compareKeys } from '#foundation/ordering.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { memo } from '#foundation/ui/parts.ts';
import { renderNoteCard } from '#notes/cards/note-card.ts';
import { renderNoteCompose } from '#notes/cards/note-compose.ts';
import { renderNoteWall } from '#notes/cards/note-wall.ts';
import type { Note, NotebookSection } from '#plan/document/note-types.ts';
import { isBlankNotebookPage } from '#plan/notes/blank-page.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type NotebookPlace, notebookColour, notebookHeader } from './notebook-header.ts';
import { openNotebookSettings } from './notebook-settings.ts';
import { renderNotebookWorkspace } from './notebook-workspace.ts';

const cardsPrefix = 'nb:';

const headerOf = (place: NotebookPlace) => notebookHeader(place, () => openNotebookSettings(place));

const heading = (text: string) => buildElement('h2', { class: 'nb-part' }, text);

/** The pages of a notebook by section. Pages whose section was deleted come last. */
function bySection(sections: readonly NotebookSection[], pages: readonly Note[]): [name: string, Note[]][] {
  if (sections.length < 2) return [['', [...pages]]];
  const isIn = ({ id }: NotebookSection, { sectionId }: Note) => sectionId === id;
  return [
    ...sections.map((section): [string, Note[]] => [
      section.name,
      pages.filter((page) => isIn(section, page)),
    ]),
    ['', pages.filter((page) => !sections.some((section) => isIn(section, page)))],
  ];
}

/** A notebook as a wall of cards. */
export function renderNotebookCards({ store, query, go }: PageContext): HTMLElement {
  const id = query.slice(cardsPrefix.length);
  const notebook = store.notepad(id);
  if (!notebook) {
    return makeDiv(
      'view',
      buildElement('h1', { class: 'page-title' }, 'Notes'),
      emptyText('That notebook is gone.'),
    );
  }
  const pages = store
    .notebookPages(id)
    .filter((page) => !isBlankNotebookPage(page))
    .sort((a, b) => compareKeys(b.updatedAt ?? b.createdAt, a.updatedAt ?? a.createdAt));
  const isPinned = ({ pinned, starred }: Note) => Boolean(pinned || starred);
  const pinned = pages.filter(isPinned);
  const others = pages.filter((page) => !isPinned(page));
  const wall = (part: string, some: readonly Note[]) =>
    renderNoteWall(`${query}:${part}`, some, (page) => renderNoteCard(store, page, true));
  return makeDiv(
    'view nb-cards',
    headerOf({ store, notebook, view: 'cards', go }),
    renderNoteCompose(store, { notebookId: id }),
    pages.length === 0 && makeDiv('dash-quiet', 'None'),
    pinned.length > 0 && [heading('Priority Pin'), wall('pinned', pinned)],
    pinned.length > 0 && others.length > 0 && notebook.sections.length < 2 && heading('Others'),
    bySection(notebook.sections, others).map(
      ([name, some]) => some.length > 0 && [name && heading(name), wall(name, some)],
    ),
  );
}

/** A notebook in the page view. */
export function renderNotebookPage({ store, query, go }: PageContext): HTMLElement {
  const notebook = store.notepad(query);
  if (!notebook) {
    return makeDiv(
      'view',
      emptyText('This notebook is not here any more.'),
      makeButton('mini-btn', () => go('notepads'), 'All notebooks'),
    );
  }
  const page = makeDiv(
    'view nb-page',
    headerOf({ store, notebook, view: 'pages', go }),
    renderNotebookWorkspace(store, notebook, { key: `page:${notebook.id}`, look: notebook.look }),
  );
  page.style.setProperty('--np-colour', notebookColour(notebook));
  return page;
}

/** The form for a new notebook. Its name is kept while something else changes. */
const newNotebookForm = memo(
  () => 'new notebook',
  (store: PlanStore, go: PageContext['go']): HTMLElement => {
    const name = textInput('Name it — Move, Work, Ideas…');
    name.ariaLabel = 'Name';
    name.autofocus = true;
    const create = () => {
      const notebook = store.batch('Added a notebook', () => store.addNotepad(name.value));
      go(...notebookRoute(notebook));
    };
    const leave = () => go('notes');
    name.addEventListener('keydown', (event) => {
      event.stopPropagation();
      if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
      event.preventDefault();
      if (event.key === 'Enter') create();
      else leave();
    });
    queueMicrotask(() => name.focus());
    return makeDiv(
      'view nb-new',
      buildElement('h1', { class: 'page-title' }, 'New notebook'),
      name,
      makeDiv(
        'nb-new-foot',
        makeButton('mini-btn is-main', create, 'Create'),
        makeButton('mini-btn', leave, 'Cancel'),
      ),
    );
  },
);

/** The page for creating a notebook. */
export function renderNewNotebookPage({ store, go }: PageContext): HTMLElement {
  return newNotebookForm(store, go);
}
