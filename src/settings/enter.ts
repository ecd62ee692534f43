import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';
import './install-prompt.ts';
import './trash/trash-drop.ts';

// Global Settings and what else stands above all rooms. Its screens load ahead of their use.

const settings = aheadOfUse(async () => {
  await import('./find-settings.ts');
  return import('./settings-page.ts');
});
const trash = aheadOfUse(() => import('./trash/trash-page.ts'));
registerPages({
  settings: ({ rerender }) => placeFor(settings, rerender),
  trash: ({ rerender }) => placeFor(trash, rerender),
});
