/** The pages that group and sort items. "tasks" are grids and lists of tasks, "grid" the grids of anything else. */
export type GroupingPage = 'board' | 'feed' | 'tasks' | 'grid';

type Names = Readonly<Record<GroupingPage, ReadonlyMap<string, string>>>;

const names = (of: Readonly<Record<string, string>> = {}) => new Map(Object.entries(of));

/** What stored plans call a grouping, where that isn't its id. */
export const storedGroupings: Names = {
  board: names(),
  feed: names({
    boardOnly: 'board',
    day: 'due',
    timeOfDay: 'time',
    type: 'itemKind',
    visionStage: 'goalCategory',
  }),
  tasks: names({ status: 'stage', type: 'taskKind', kind: 'taskKind' }),
  grid: names({ type: 'noteType' }),
};

/** What they call a way of sorting items. A "-" before the id reverses it. */
export const storedSortings: Names = {
  // On boards the person's own order decides between equal tasks anyway, and is never reversed.
  board: names({ manual: 'none', priority: 'starred' }),
  feed: names({ day: 'due', time: 'due', timeOfDay: 'time', added: 'created' }),
  tasks: names({ due: 'day', added: '-created', size: '-estimate', priority: 'impact' }),
  grid: names({ added: '-created' }),
};

/** What they call a way of sorting groups, on any page. */
export const storedGroupOrders = new Map(
  Object.entries({
    label: 'name',
    az: 'name',
    alpha: 'name',
    count: 'fullest',
    most: 'fullest',
    fewest: 'emptiest',
  } as const),
);
