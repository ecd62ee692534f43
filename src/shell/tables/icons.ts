import { type IconName, iconPaths } from '#foundation/ui/icons.ts';
import type { Shortcut } from '#store/model/layout-types.ts';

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

function isIconName(name: string | null): name is IconName {
  return name !== null && Object.hasOwn(iconPaths, name);
}

/** The outline of a link's icon: its own, else the one that goes with what it points at. */
export function shortcutIconPath({ icon, targetType }: Pick<Shortcut, 'icon' | 'targetType'>): string {
  return iconPaths[isIconName(icon) ? icon : (iconByTarget[targetType] ?? 'chevron')];
}
