import type { Rolldown } from 'vite';

// Decides in which file of the build each module goes. Modules that are needed at the same time are in the same file:
// on a slow connection, every further file costs time, and so does code in it that isn't needed yet.

type Graph = Pick<Rolldown.PluginContext, 'getModuleInfo'>;

/**
 * Whether a module is needed by one of the entry modules: it is imported from there directly or indirectly, but not by
 * a dynamic import.
 */
function isNeededBy(beginnings: RegExp, id: string, graph: Graph, seen = new Set<string>()): boolean {
  if (seen.has(id)) return false;
  seen.add(id);
  if (beginnings.test(id)) return true;
  const importers = graph.getModuleInfo(id)?.importers ?? [];
  return importers.some((each) => isNeededBy(beginnings, each, graph, seen));
}

const application = /\/src\/application\.ts$/;

/** What the Today page of a new account draws a moment after everything else. */
const restOfToday =
  /\/src\/(pages\/(schedule\/schedule-block|blocks\/picture)|planning\/(coach\/(coach-block|coach-host|current-cards)|focus\/(focus-overlay|open-focus)))\.ts$/;

/**
 * The plan and its rules change less often than the screens, so they are in a separate file that can be cached for
 * longer.
 */
const rulesAndStore = /\/src\/(store\/|foundation\/[^/]+\.ts$|plan\/)/;

/** The files, in the order in which they are needed. Each module goes into the first file that matches. */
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
  // One file per room. A room never imports from a higher one.
  {
    debugName: 'rooms',
    name: (id) => (rulesAndStore.test(id) ? 'rules' : (/\/src\/(\w+)\//.exec(id)?.[1] ?? null)),
  },
] satisfies Rolldown.CodeSplittingGroup[];
