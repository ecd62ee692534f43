import { type CreateKind, canOpen } from './openers.ts';
import { hasScreen } from './page-builders.ts';

// What must be there for a kind of thing to be made and found again; the others need nothing.
const needs: Readonly<Partial<Record<CreateKind, () => boolean>>> = {
  event: () => hasScreen('calendar'),
  note: () => hasScreen('notes'),
  notebook: () => hasScreen('notes'),
  zone: () => canOpen('openZoneEditor'),
  list: () => canOpen('presetNewListName') && hasScreen('newboard'),
  view: () => hasScreen('views'),
  folder: () => hasScreen('folder'),
};

/** Whether a kind of thing can be made, since there is a screen that shows it. */
export function isKindOffered(kind: CreateKind): boolean {
  return needs[kind]?.() ?? true;
}
