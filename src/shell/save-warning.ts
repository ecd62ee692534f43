import './save-warning.css';
import { clockTextOfMoment } from '#foundation/dates.ts';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import type { ShellCore } from './shell-core.ts';

/** Whether the account has all changes, so that closing the tab loses nothing. */
export const isAllInAccount = ({ sync }: ShellCore): boolean =>
  Boolean(sync?.facts.connected && !sync.hasUnsynced);

/**
 * The warning that the device can't save anything at the moment. Pressing it tries again, or loads the newer version of
 * the application.
 */
export function saveWarning(shell: ShellCore): HTMLElement | undefined {
  const { store } = shell;
  const { isOutdated, saveError, saveErrorAt } = store;
  if (isOutdated) {
    return makeButton(
      'save-warning',
      () => location.reload(),
      buildElement('strong', null, 'Reload to update'),
      buildElement(
        'span',
        null,
        'A newer version of Orvane saved this plan, so this tab saves no more. Nothing here is lost.',
      ),
    );
  }
  if (!saveError) return undefined;
  const since = saveErrorAt ? clockTextOfMoment(saveErrorAt) : 'a moment ago';
  const place = isAllInAccount(shell) ? 'this tab and your account' : 'this tab';
  const retry = async () => {
    await store.flush();
  };
  const button = makeButton(
    'save-warning',
    () => void retry(),
    buildElement('strong', null, 'Not saving'),
    buildElement(
      'span',
      null,
      `Changes since ${since} are only in ${place}. Storage said: ${saveError}. Tap to try again.`,
    ),
  );
  return button;
}
