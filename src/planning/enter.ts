import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';

// Planning, focus and review as the rest of the application knows them. Their screens load ahead of their use.

const planner = aheadOfUse(() => import('./planner-page.ts'));
registerPages({ planner: ({ rerender }) => placeFor(planner, rerender) });

const cleanUp = aheadOfUse(() => import('./clean-up/clean-up-page.ts'));
registerPages({ reviewnow: ({ rerender }) => placeFor(cleanUp, rerender) });
