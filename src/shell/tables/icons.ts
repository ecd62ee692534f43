import { type IconName, iconPaths, isIconName } from '#foundation/ui/icons.ts';
import type { Shortcut } from '#plan/document/layout-types.ts';

const iconByTarget: Readonly<Record<string, IconName>> = {
  pillar: 'pillars',
  goal: 'goals',
  project: 'note',
  list: 'week',
  note: 'note',
  view: 'today',
  filter: 'filter',
  dashboard: 'week',
  link: 'link',
  notepad: 'book',
};

/** The path of a link's icon: its own, or the one for its kind of target. */
export function shortcutIconPath({ icon, targetType }: Pick<Shortcut, 'icon' | 'targetType'>): string {
  return iconPaths[isIconName(icon) ? icon : (iconByTarget[targetType] ?? 'chevron')];
}
