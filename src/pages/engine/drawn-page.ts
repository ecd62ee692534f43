import type { BlockPlace } from '#pages/block-kinds.ts';
import { pageState } from '#pages/page-state.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';

/** A page of blocks that is being drawn. */
export interface DrawnPage extends BlockPlace {
  readonly layout: Dashboard;
}

/** Opens or closes a row or block that is collapsed by its settings. It stays so until the application is reloaded. */
export function toggleOpened(id: string): void {
  const { opened } = pageState;
  opened.set(id, !opened.has(id));
}
