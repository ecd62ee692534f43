/*
 * Draws sidebar pins as buttons in a block and offers the settings that narrow them down. The pins
 * come from the store; the block's config only picks a folder and a limit.
 */
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import { limitField, recordRow } from '#foundation/ui/setting-rows.ts';
import type { BlockContext, BlockSettingsContext } from '#pages/block-kinds.ts';
import { quietText } from '#pages/blocks/empty-block-text.ts';
import { limitOf } from '#pages/blocks/limit.ts';
import type { Shortcut } from '#plan/document/layout-types.ts';
import { openShortcut } from '#shell/find/open-shortcut.ts';
import { routeText } from '#shell/hooks.ts';
import { shortcutIconPath } from '#shell/tables/icons.ts';

function pinTile({ store, host }: BlockContext, pin: Shortcut): HTMLElement {
  const { name, missing } = store.shortcutTarget(pin);
  // Without a `host`, a pin that needs to go to a page does nothing.
  const go = (page: string, query?: string) => host?.go(routeText(page, query));
  const tile = makeButton(
    missing ? 'dash-pin is-gone' : 'dash-pin',
    () => !missing && openShortcut({ store, go }, pin),
    buildIcon(shortcutIconPath(pin), 15),
    makeSpan('dash-line-name', name),
  );
  // A web link shows its address as the tooltip, because its name need not tell where it leads.
  const points = pin.targetType === 'link' ? pin.targetId : name;
  tile.title = missing ? 'What this pointed at is gone.' : points;
  return tile;
}

/** The links that are pinned in the sidebar, or those in one of its folders. */
export function renderPinsBlock(context: BlockContext): HTMLElement {
  const { folderId, limit } = context.block.config;
  // Filtering makes a new array, so sorting it in place leaves the order in the store alone. An
  // empty `folderId` lets all pins through.
  const pins = context.store.data.shortcuts
    .filter((pin) => !folderId || pin.folderId === folderId)
    .sort((a, b) => a.order - b.order);
  if (pins.length === 0) {
    return quietText(folderId ? 'Nothing in that folder.' : 'Pin a list to the sidebar to see it here.');
  }
  // The limit cuts after sorting, so the first pins by order remain. The fallback of 8 has to
  // match the one in `pinsSettingsRows`, or the field would show another limit than the block
  // uses.
  return makeDiv(
    'dash-pins',
    pins.slice(0, limitOf(limit, 8)).map((pin) => pinTile(context, pin)),
  );
}

/** The settings for which links of the sidebar a block shows. */
export function pinsSettingsRows({ store, block, write }: BlockSettingsContext): HTMLElement[] {
  const { folderId, limit } = block.config;
  // The copy keeps `sort` from reordering the folders in the store.
  const folders = [...store.data.shortcutFolders]
    .sort((a, b) => a.order - b.order)
    .map(({ id, name }) => ({ id, label: name }));
  return [
    recordRow('Folder', folderId, 'All of them', folders, (id) => write({ folderId: id })),
    limitField(limitOf(limit, 8), (typed) => write({ limit: typed })),
  ];
}
