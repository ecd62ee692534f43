/** The kinds of page that group and sort items. "block" are grids and lists of tasks. */
export type GroupingPage = 'board' | 'feed' | 'block';

type Names = Readonly<Record<GroupingPage, Readonly<Record<string, string>>>>;

/** What stored plans call a way of sorting, if that isn't its id. A "-" before the id reverses it. */
export const storedSortings: Names = {
  // On boards the person's own order decides between equal tasks anyway, and is never reversed.
  board: { manual: 'none', priority: 'starred' },
  feed: { day: 'due', time: 'due', timeOfDay: 'time', added: 'created' },
  block: { due: 'day', added: '-created', size: '-estimate', priority: 'impact' },
};
