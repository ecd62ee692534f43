import { expect, test } from 'vitest';
import { canLinkKinds, type LinkTarget, type LinkTargetKind, linkOwner } from './object-links.ts';

const target = (kind: LinkTargetKind, id: string = kind): LinkTarget => ({ kind, id });

test('records of two kinds can be linked, but a goal and a pillar cannot', () => {
  expect(canLinkKinds(target('goal'), target('pillar'))).toBe(false);
  expect(canLinkKinds(target('pillar'), target('goal'))).toBe(false);
  expect(canLinkKinds(target('list'), target('list'))).toBe(false);
  expect(canLinkKinds(target('list'), target('pillar'))).toBe(true);
});

test('the link is kept by the same record, whichever is named first', () => {
  const [goal, list] = [target('goal'), target('list')];
  expect(linkOwner(goal, list)).toEqual({ owner: list, other: goal });
  expect(linkOwner(list, goal)).toEqual({ owner: list, other: goal });
});
