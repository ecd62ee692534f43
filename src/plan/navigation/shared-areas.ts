import type { PlanSettings } from '#plan/document/settings-types.ts';

type Settings = Pick<PlanSettings, 'sharedAppear'>;

/** Where in the sidebar something shared with the person can be listed among their own. */
export type ShareArea = 'views' | 'lists';

/** The area for a kind of share; undefined for notebooks, which are listed in a place of their own. */
export function shareArea(kind: string): ShareArea | undefined {
  if (kind === 'notebook') return undefined;
  return kind === 'view' ? 'views' : 'lists';
}

/** Whether a share is listed among the person's own things. */
export function sharedAppears({ sharedAppear }: Settings, shareId: string, area: ShareArea): boolean {
  return sharedAppear?.[shareId]?.includes(area) ?? false;
}

/** The setting with a share put among the person's own things, or taken out. */
export function withSharedAppear(
  { sharedAppear = {} }: Settings,
  shareId: string,
  area: ShareArea,
  on: boolean,
): NonNullable<Settings['sharedAppear']> {
  const { [shareId]: areas = [], ...others } = sharedAppear;
  const rest = areas.filter((other) => other !== area);
  if (on) rest.push(area);
  return rest.length > 0 ? { ...others, [shareId]: rest } : others;
}
