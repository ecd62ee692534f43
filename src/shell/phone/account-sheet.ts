import { type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import { buildFace, personName } from '#shell/rail/account-button.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { spaceChip } from '#shell/space-chip.ts';
import { type PhoneMenuItem, phoneMenu } from './account-menu.ts';
import { sheetLine, sheetRow } from './sheet-rows.ts';

function whoAmI(shell: ShellCore): HTMLElement {
  const name = personName(shell);
  const email = shell.sync?.email;
  return makeDiv(
    'psheet-me',
    buildFace(shell.store, name),
    makeDiv('', makeDiv('psheet-name', name), email && email !== name && makeDiv('psheet-email', email)),
  );
}

function syncStatus({ sync, google, go }: ShellCore): HTMLElement | undefined {
  const badge = sync && framePieces.syncStatusBadge?.(sync, google);
  if (!badge) return undefined;
  return sheetRow({
    label: badge.label,
    mark: makeSpan(`sync-dot is-${badge.state}`),
    run: () => go('settings', 'connections'),
  });
}

function menuRow({ label, icon, on, dot, go }: PhoneMenuItem): HTMLElement {
  return sheetRow({ label, mark: buildIcon(iconPaths[icon], 16), on, dot, run: go });
}

/** The sheet behind the person's picture: their account, and the tabs that don't fit into the tab bar. */
export function meSheet(shell: ShellCore): Child {
  const menu = phoneMenu(shell);
  const space = spaceChip(shell);
  const status = syncStatus(shell);
  const isPaired = menu.some(({ sync }) => sync);
  return [
    whoAmI(shell),
    sheetLine(),
    space && [space, sheetLine()],
    menu.map((item) => [
      item.apart && sheetLine(),
      item.sync && status ? makeDiv('psheet-pair', menuRow(item), status) : menuRow(item),
    ]),
    !isPaired && status,
  ];
}
