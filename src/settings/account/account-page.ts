/*
 * Builds the account page out of one page context: the plan store supplies the name and the
 * picture, the sync engine supplies the email address and the sign-in state. Without a sync engine
 * the security section is left out, and the deletion card also needs an email address. The
 * security card is wrapped in a part of its own, apart from the rest of the page. A flag at module
 * level outlives a single rendering, so drawing the page again doesn't repeat the scroll to the
 * deletion card.
 */
import './account-page.css';
import { hasServerPart } from '#foundation/server-address.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { part } from '#foundation/ui/parts.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { renderDataCard } from '#settings/data/data-card.ts';
import { renderPictureButtons } from '#settings/picture-buttons.ts';
import { explainedRow, settingsCard } from '#settings/settings-card.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { buildFace, personName } from '#shell/rail/account-button.ts';
import { copyFromLiveCard } from './copy-from-live.ts';
import { openDeleteAccount } from './delete-account.ts';
import { securityCard } from './security-card.ts';

/** Whether the page has already scrolled to "Delete account" because of the address. This happens only once. */
let hasShownDeletion = false;

/**
 * The saved name is read once, when the field is built, and later edits are compared with that
 * value. An empty name is stored as it is; the heading then falls back to "You".
 */
function nameField({ store }: PageContext): HTMLElement {
  const { displayName } = store.data.settings;
  const field = textInput('Your name', displayName);
  field.autocomplete = 'name';
  field.ariaLabel = 'Your name';
  field.addEventListener('change', () => {
    const name = field.value.trim();
    if (name === displayName) return;
    store.updateSettings({ displayName: name });
  });
  // Leaving the field fires the change event, which saves the name. Enter during text composition
  // confirms the composed characters, so it must not end the editing.
  field.addEventListener('keydown', ({ key, isComposing }) => {
    if (key === 'Enter' && !isComposing) field.blur();
  });
  return field;
}

function head(context: PageContext): HTMLElement {
  const { store, sync } = context;
  return makeDiv(
    'acc-head',
    buildFace(store, personName(context)),
    makeDiv(
      '',
      buildElement('h1', { class: 'acc-name' }, store.data.settings.displayName || 'You'),
      buildElement('p', { class: 'acc-email' }, sync?.email || 'Not signed in'),
      renderPictureButtons(store),
    ),
  );
}

function deletionCard({ store, sync, googleSync, query, go }: PageContext): HTMLElement | undefined {
  if (!sync?.email || !hasServerPart('account')) return undefined;
  // A new account on this device shouldn't begin on this page.
  const open = () => openDeleteAccount(sync, store, googleSync, () => go('today'));
  const card = settingsCard(
    explainedRow(
      'Delete account',
      'Everything that is kept for you goes with it, for good.',
      makeButton('mini-btn is-danger', open, 'Delete account'),
    ),
  );
  // The flag is set before the frame is requested, so a second rendering in between doesn't ask
  // for another scroll.
  if (query === 'delete' && !hasShownDeletion) {
    hasShownDeletion = true;
    // The card isn't on the page yet.
    requestAnimationFrame(() => card.scrollIntoView({ block: 'center' }));
  }
  return card;
}

/** The account page: name and picture, sign-in, the person's data, and the button that deletes the account. */
export function renderAccountPage(context: PageContext): HTMLElement {
  const { store, sync } = context;
  return makeDiv(
    'view acc-page',
    head(context),
    settingsCard(settingsRow('Your name', nameField(context))),
    sync && [buildElement('h2', null, 'Sign-in and security'), part('security', () => securityCard(sync))],
    buildElement('h2', null, 'Your data'),
    copyFromLiveCard(store),
    renderDataCard(store),
    deletionCard(context),
  );
}
