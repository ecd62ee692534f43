import { expect, test } from 'vitest';
import { changesSince, mergeSharedFields } from './merge-shared-fields.ts';
import { effectivePermissions, type MemberRole, withSwitchedRight } from './rights.ts';
import { stableHash } from './stable-hash.ts';

test.each([
  ['participant', { edit: true }, 'edit', true],
  ['participant', { layout: true }, 'layout', false],
  ['participant', { create: false }, 'create', false],
  ['participant', { edit: 'yes' }, 'edit', false],
  ['viewer', {}, 'complete', false],
  ['viewer', { complete: true }, 'complete', true],
  ['coowner', { delete: false }, 'delete', true],
  ['constructor', { see: true }, 'see', false],
] as const)('a %s with %o: %s is %s', (role, perms, right, may) => {
  expect(effectivePermissions({ role: role as MemberRole, perms: perms as object })[right]).toBe(may);
});

test('only the rights that differ from the role are stored for a member', () => {
  const member = { role: 'participant', perms: {} } as const;
  const perms = withSwitchedRight(member, 'edit');
  expect(perms).toEqual({ edit: true });
  expect(withSwitchedRight({ ...member, perms }, 'edit')).toEqual({});
});

test('the fingerprint of shared data does not depend on the order of its keys', () => {
  expect(stableHash({ b: [{ y: 1, x: null }], a: 2 })).toBe(stableHash({ a: 2, b: [{ x: null, y: 1 }] }));
  expect(stableHash({ a: undefined })).toBe(stableHash({}));
  // Fingerprints are stored on devices, so they must not change from one version to the next.
  expect([stableHash({}), stableHash('abc')]).toEqual(['5864093', '178069455']);
});

test('changes of both sides are merged field by field, and only texts keep both versions', () => {
  const comment = (id: string) => ({ id, at: `2026-01-0${id}T00:00:00.000Z`, by: { name: 'A' }, text: id });
  const base = { title: 'Old', deadline: null, note: 'Old', starred: true };
  const mine = { ...base, title: 'Mine', note: 'Mine', comments: [comment('1')] };
  const { starred: _, ...theirs } = {
    ...base,
    deadline: '2026-02-01',
    note: 'Theirs',
    comments: [comment('2')],
  };
  expect(mergeSharedFields<object>(base, mine, theirs)).toEqual({
    title: 'Mine',
    deadline: '2026-02-01',
    note: 'Mine\nTheirs',
    comments: [comment('1'), comment('2')],
  });
  expect(mergeSharedFields<object>(undefined, mine, theirs)).toBe(theirs);
});

test('what two people wrote on a page at once stays, even if one of them had plain text', () => {
  const page = { title: 'Rye', body: 'Flour\nWater' };
  const mine = { html: '<p>Flour</p><p>Water</p><p>Salt</p>', body: 'Flour\nWater\nSalt' };
  const theirs = { html: '<p>Rye flour</p><p>Water</p>', body: 'Rye flour\nWater' };
  const both = { html: '<p>Rye flour</p><p>Water</p><p>Salt</p>', body: 'Rye flour\nWater\nSalt' };
  expect(changesSince(page, mine, { ...page, ...theirs })).toEqual(both);
  expect(mergeSharedFields<object>(page, { ...page, ...mine }, { ...page, ...theirs })).toEqual({
    ...page,
    ...both,
  });
  expect(mergeSharedFields<object>(page, { ...page, body: mine.body }, { ...page, ...theirs })).toEqual({
    ...page,
    ...both,
  });
});

test('a title that two people have changed at once is the one that the other person wrote', () => {
  const call = { title: 'Call Mum' };
  const [mine, theirs] = [{ title: 'Call Dad' }, { title: 'Call Mum at six' }];
  expect(changesSince(call, mine, theirs)).toBeUndefined();
  expect(mergeSharedFields(call, mine, theirs)).toEqual(theirs);
});
