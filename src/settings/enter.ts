import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';
import './install-prompt.ts';
import './trash/trash-drop.ts';
import { openWidget } from './widgets/open-widget.ts';

// Global Settings and what else stands above all rooms. Its screens load ahead of their use.

const settings = aheadOfUse(() => import('./settings-page.ts'));
const trash = aheadOfUse(() => import('./trash/trash-page.ts'));
const account = aheadOfUse(() => import('./account/account-page.ts'));
// Nobody but a few ever opens it.
const administration = () => import('./admin/admin-page.ts');
const help = aheadOfUse(() => import('./help/help-page.ts'));
const feedback = aheadOfUse(() => import('./help/feedback-sheet.ts'));
registerPages({
  settings: () => placeFor(settings),
  trash: () => placeFor(trash),
  start: () => placeFor(help),
  admin: () => placeFor(administration),
  profile: () => placeFor(account),
});
registerFramePieces({ loadSettings: settings });
registerOpeners({
  openFeedbackSheet: async (options) => (await feedback()).openFeedbackSheet(options),
  setOpenWidget(widget) {
    openWidget.value = widget;
  },
});
