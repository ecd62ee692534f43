import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';
import './install-prompt.ts';

// Global Settings and what else stands above all rooms. Its screens load ahead of their use.

const settings = aheadOfUse(async () => {
  await import('./find-settings.ts');
  return import('./settings-page.ts');
});
registerPages({ settings: ({ rerender }) => placeFor(settings, rerender) });
