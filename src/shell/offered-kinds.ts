import { type CreateKind, canOpen } from './openers.ts';
import { hasScreen } from './page-builders.ts';

// Some kinds of items need a screen that shows them. The others are always available.
const needs: Readonly<Partial<Record<CreateKind, () => boolean>>> = {
  event: () => hasScreen('calendar'),
  note: () => hasScreen('notes'),
  notebook: () => hasScreen('notes'),
  zone: () => canOpen('openZoneEditor'),
  list: () => canOpen('presetNewListName') && hasScreen('newboard'),
  view: () => hasScreen('views'),
  folder: () => hasScreen('folder'),
};

/** Whether a kind of item can be created, because there is a screen that shows it. */
export function isKindOffered(kind: CreateKind): boolean {
  return needs[kind]?.() ?? true;
}
