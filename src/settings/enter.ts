import { drawnLate } from '#foundation/ui/late.ts';
import { registerPages } from '#shell/page-builders.ts';
import './install-prompt.ts';

// Registers Global Settings, the account page and others with the rest of the application. Their screens load later,
// before they are used.

registerPages({
  settings: drawnLate(async () => (await import('./settings-page.ts')).renderSettingsPage),
  trash: drawnLate(async () => (await import('./trash/trash-page.ts')).renderTrashPage),
  start: drawnLate(async () => (await import('./help/help-page.ts')).renderHelpPage),
  // Only administrators open this page.
  admin: drawnLate(async () => (await import('./admin/admin-page.ts')).renderAdminPage, { isRare: true }),
  profile: drawnLate(async () => (await import('./account/account-page.ts')).renderAccountPage),
});
