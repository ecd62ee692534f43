import type { LinkKind } from '#foundation/basic-types.ts';

/** Kinds of record that can be linked to one another. */
export type LinkTargetKind = Exclude<LinkKind, 'note'>;

/** Refers to a record that can be linked to others. */
export interface LinkTarget {
  kind: LinkTargetKind;
  id: string;
}

export const linkKindLabels: Readonly<Record<LinkTargetKind, string>> = {
  pillar: 'Pillar',
  goal: 'Goal',
  list: 'List',
  notebook: 'Notebook',
  calendar: 'Calendar',
};

/** The order in which links are shown. */
export const linkKindOrder: readonly LinkTargetKind[] = ['pillar', 'goal', 'list', 'notebook', 'calendar'];

/** Only one of two linked records stores the link: the one whose kind comes first here. */
export const linkOwnerOrder: readonly LinkTargetKind[] = ['list', 'calendar', 'notebook', 'goal', 'pillar'];

/** Whether two records can be linked; a goal has its pillar in a field of its own. */
export function canLinkKinds(one: Pick<LinkTarget, 'kind'>, other: Pick<LinkTarget, 'kind'>): boolean {
  const kinds = [one.kind, other.kind];
  return one.kind !== other.kind && !(kinds.includes('goal') && kinds.includes('pillar'));
}

/** Which of two records stores the link between them. */
export function linkOwner(one: LinkTarget, other: LinkTarget): { owner: LinkTarget; other: LinkTarget } {
  return linkOwnerOrder.indexOf(other.kind) < linkOwnerOrder.indexOf(one.kind)
    ? { owner: other, other: one }
    : { owner: one, other };
}
