/** What a person can be allowed to do on a share. */
export type ShareRight = 'see' | 'complete' | 'create' | 'edit' | 'delete' | 'copy' | 'layout';

/** The role of a person on a share. The owner is not a member. */
export type ShareRole = 'owner' | 'coowner' | 'participant' | 'viewer';
export type MemberRole = Exclude<ShareRole, 'owner'>;

export type Rights = Readonly<Record<ShareRight, boolean>>;

/** The role of a member, and where their rights differ from those of the role. */
export interface MemberRights {
  role: MemberRole;
  perms: Partial<Record<ShareRight, boolean>>;
}

/** The rights, in the order in which they are shown. */
export const shareRights: readonly { readonly id: ShareRight; readonly label: string }[] = [
  { id: 'see', label: 'See' },
  { id: 'complete', label: 'Mark done' },
  { id: 'create', label: 'Create' },
  { id: 'edit', label: 'Edit' },
  { id: 'delete', label: 'Delete' },
  { id: 'copy', label: 'Copy to own Orvane' },
  { id: 'layout', label: 'Change layout, boxes, feeds, sharing' },
];

export const roleLabels: Readonly<Record<ShareRole, string>> = {
  owner: 'Owner',
  coowner: 'Co-owner',
  participant: 'Participant',
  viewer: 'Viewer',
};

const none: Rights = {
  see: false,
  complete: false,
  create: false,
  edit: false,
  delete: false,
  copy: false,
  layout: false,
};
const all: Rights = {
  see: true,
  complete: true,
  create: true,
  edit: true,
  delete: true,
  copy: true,
  layout: true,
};

/** What each role may do, unless it is set otherwise for a member. */
export const roleDefaults: Readonly<Record<ShareRole, Rights>> = {
  owner: all,
  coowner: all,
  participant: { ...none, see: true, complete: true, create: true, copy: true },
  viewer: { ...none, see: true, copy: true },
};

/** What a member may do once they have joined. */
export function effectivePermissions({ role, perms }: MemberRights): Rights {
  if (!Object.hasOwn(roleDefaults, role)) return none;
  const rights = { ...roleDefaults[role] };
  if (role === 'coowner') return rights;
  for (const { id } of shareRights) {
    const own = perms?.[id];
    if (id !== 'layout' && typeof own === 'boolean') rights[id] = own;
  }
  return rights;
}

/** The `perms` of a member after switching one right. They only hold what differs from the role. */
export function withSwitchedRight(member: MemberRights, right: ShareRight): MemberRights['perms'] {
  const isOn = !effectivePermissions(member)[right];
  const { [right]: _, ...others } = member.perms;
  return isOn === roleDefaults[member.role][right] ? others : { ...others, [right]: isOn };
}
