import { hueColor } from '#foundation/hue-colours.ts';
import { makeSpan } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import { normalizeWebAddress } from '#foundation/web-addresses.ts';
import { boardColor } from '#plan/lists/board-colour.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { pageDisplayTitle } from '#plan/notes/note-title.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import { ownViewKey } from '#plan/pages/layout-keys.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import { linkPages, type PageLink, type PageLinkType } from '#plan/pages/page-links.ts';
import { routeText } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** How a tile shows its link. */
export interface LinkTileInfo {
  readonly name: string;
  /** Whether the target of the link no longer exists, or is not a valid web address. */
  readonly missing: boolean;
  readonly colour: string | undefined;
  readonly glyph: Element;
  readonly href: string | undefined;
}

/** The target of a link. */
interface Target {
  readonly name: string;
  readonly colour?: string | undefined;
  readonly glyph: Element;
  readonly href: string;
}

const icon = (name: IconName) => buildIcon(iconPaths[name], 15);
const hrefOf = (page: string, query?: string) => `#${routeText(page, query)}`;

function boardTarget({ data }: PlanStore, target: string): Target | undefined {
  const board = listBoards(data, { includeHidden: true }).find(({ kind, id }) => `${kind}:${id}` === target);
  if (!board) return undefined;
  const colour = boardColor(data, board);
  const glyph = board.glyph ? renderGlyph(board.glyph, colour, 16) : makeSpan('launch-dot');
  return { name: board.name, colour, glyph, href: hrefOf(board.kind, board.id) };
}

function notebookTarget(store: PlanStore, id: string): Target | undefined {
  const notebook = store.notepad(id);
  if (!notebook) return undefined;
  const { name, hue, glyph } = notebook;
  const colour = typeof hue === 'number' ? hueColor(hue) : undefined;
  const href = hrefOf(...notebookRoute(notebook));
  return { name, colour, glyph: renderGlyph(glyph || '📓', colour, 16), href };
}

function pageTarget(store: PlanStore, id: string): Target | undefined {
  const place = store.findPage(id);
  if (!place) return undefined;
  return { name: pageDisplayTitle(place.page), glyph: icon('note'), href: hrefOf('notepad', place.pad.id) };
}

function viewTarget(store: PlanStore, id: string): Target | undefined {
  if (linkPages.includes(id)) {
    return { name: store.viewName(id, pageLabel(id)), glyph: icon('today'), href: hrefOf(id) };
  }
  const view = store.layouts(ownViewKey).find((layout) => layout.id === id);
  return view && { name: view.name, glyph: icon('week'), href: hrefOf('views', id) };
}

function webTarget(_store: PlanStore, typed: string): Target | undefined {
  // The plan may contain values from elsewhere. Only web addresses are opened.
  const href = normalizeWebAddress(typed);
  if (!href) return undefined;
  const name = new URL(href).hostname.replace(/^www\./, '');
  return { name, glyph: makeSpan('launch-letter', name.charAt(0).toUpperCase()), href };
}

const targets: Readonly<
  Record<PageLinkType, { find: (store: PlanStore, id: string) => Target | undefined; gone: string }>
> = {
  board: { find: boardTarget, gone: 'A list that has gone' },
  notepad: { find: notebookTarget, gone: 'A notebook that has gone' },
  page: { find: pageTarget, gone: 'A page that has gone' },
  view: { find: viewTarget, gone: 'A view that has gone' },
  link: { find: webTarget, gone: '' },
};

/** The name, look and address of a link. */
export function linkTileInfo(store: PlanStore, { type, target, label, hue }: PageLink): LinkTileInfo {
  const { find, gone } = targets[type];
  const found = find(store, target);
  return {
    name: label || found?.name || gone || target,
    missing: !found,
    colour: typeof hue === 'number' ? hueColor(hue) : found?.colour,
    glyph: found?.glyph ?? makeSpan('launch-dot'),
    href: found?.href,
  };
}
