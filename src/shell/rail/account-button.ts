import { signOutChecked } from '#cloud/account/sign-out.ts';
import { cachedImageUrl, loadImageUrl } from '#cloud/image-store.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { openRowMenu, type RowMenuItem } from '#foundation/ui/row-menu.ts';
import { initialsOf } from '#plan/settings/initials.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The person's picture, or their initials. */
export function buildFace(store: PlanStore, name: string): HTMLSpanElement {
  const face = makeSpan('face');
  face.ariaHidden = 'true';
  const showInitials = () => {
    // The initials are drawn by the style sheet, so that they don't become part of the button's name.
    face.dataset.initials = initialsOf(name);
    face.replaceChildren();
  };
  const show = (src: string | null) => {
    if (!src) return;
    const picture = buildElement('img', { class: 'face-img', src, alt: '' });
    // The picture may not be uploaded yet, so that only the device on which it was added can show it.
    picture.addEventListener('error', showInitials);
    delete face.dataset.initials;
    face.replaceChildren(picture);
  };
  showInitials();
  const { avatarImageId } = store.data.settings;
  const known = avatarImageId && cachedImageUrl(avatarImageId);
  if (known) show(known);
  else if (avatarImageId) void loadImageUrl(avatarImageId).then(show);
  return face;
}

/** The person's name, or otherwise their email address. */
export function personName({ store, sync }: Pick<ShellCore, 'store' | 'sync'>): string {
  return store.data.settings.displayName.trim() || sync?.email || 'You';
}

/** Signs out. If changes would be lost by that, the person is asked first. */
export function signOut({ sync, store }: ShellCore): void {
  if (sync) signOutChecked(sync, store);
}

/** The person's picture at the top of the rail, with the account menu. */
export function buildAccountButton(shell: ShellCore): HTMLButtonElement {
  const { store, sync, current, go } = shell;
  const name = sync?.email || store.data.settings.displayName;
  const pages: readonly (readonly [page: string, label: string])[] = [
    ['profile', 'Account'],
    ['settings', 'Global Settings'],
  ];
  const items: RowMenuItem[] = pages
    .filter(([page]) => shell.allowed(page))
    .map(([page, label]) => ({ label, run: () => go(page) }));
  if (sync?.email) items.push({ label: 'Sign out', run: () => signOut(shell) });

  const title = name ? `${name} — your account` : 'Your account';
  const button = buildElement(
    'button',
    {
      class: current === 'profile' || current === 'settings' ? 'rail-me on' : 'rail-me',
      type: 'button',
      title,
      'aria-label': title,
      'aria-haspopup': 'menu',
      disabled: items.length === 0,
      onClick: () => openRowMenu({ anchor: button, items }),
    },
    buildFace(store, name),
  );
  return button;
}
