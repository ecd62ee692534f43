import type { Rolldown } from 'vite';

// Which file of the build something comes in. What is needed at the same time comes in the same one: a poor line pays for
// each file that it is asked for, and for all in it that is not needed yet.

type Graph = Pick<Rolldown.PluginContext, 'getModuleInfo'>;

/** Whether one of the beginnings can't do without a file: it is imported from there, and by nothing that loads later. */
function isNeededBy(beginnings: RegExp, id: string, graph: Graph, seen = new Set<string>()): boolean {
  if (seen.has(id)) return false;
  seen.add(id);
  if (beginnings.test(id)) return true;
  const importers = graph.getModuleInfo(id)?.importers ?? [];
  return importers.some((each) => isNeededBy(beginnings, each, graph, seen));
}

const application = /\/src\/application\.ts$/;

/** What Today of a new account draws a moment after the rest of it. */
const restOfToday =
  /\/src\/(pages\/(schedule\/schedule-block|blocks\/picture)|planning\/(coach\/(coach-block|coach-host|current-cards)|focus\/(focus-overlay|open-focus)))\.ts$/;

/** The plan with its rules changes less often than the screens, and comes beside them. */
const rulesAndStore = /\/src\/(store\/|foundation\/[^/]+\.ts$|plan\/)/;

/** The files in the order of need; what one has taken is in none of the others. */
export const filesByNeed = [
  { tags: ['$initial'], name: 'entry' },
  {
    debugName: 'plan',
    test: rulesAndStore,
    name: (id, graph) => (isNeededBy(application, id, graph) ? 'plan' : null),
  },
  {
    debugName: 'application',
    name: (id, graph) => (isNeededBy(application, id, graph) ? 'application' : null),
  },
  { debugName: 'today', name: (id, graph) => (isNeededBy(restOfToday, id, graph) ? 'today' : null) },
  // A file for each room, in which nothing leads up to a higher one.
  {
    debugName: 'rooms',
    name: (id) => (rulesAndStore.test(id) ? 'rules' : (/\/src\/(\w+)\//.exec(id)?.[1] ?? null)),
  },
] satisfies Rolldown.CodeSplittingGroup[];
