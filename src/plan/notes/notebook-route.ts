import type { Notebook } from '#plan/document/note-types.ts';

/** The page and query that show a notebook the way it is read: page by page, or as cards. */
export function notebookRoute({ id, view }: Pick<Notebook, 'id' | 'view'>): [page: string, query: string] {
  return view === 'pages' ? ['notepad', id] : ['notes', `nb:${id}`];
}
