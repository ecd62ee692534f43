import type { BlockPlace } from '#pages/block-kinds.ts';
import { pageState } from '#pages/page-state.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';

/** A page of blocks while it is drawn. */
export interface DrawnPage extends BlockPlace {
  readonly layout: Dashboard;
}

/** Opens or closes a row or block that is kept collapsed, until the application is loaded anew. */
export function toggleOpened(id: string): void {
  const { opened } = pageState;
  opened.set(id, !opened.has(id));
}
