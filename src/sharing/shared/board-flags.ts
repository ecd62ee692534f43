import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import {
  type AssigneeOption,
  customAssigneeOptions,
  findAssigneeOption,
  sharePeopleOptions,
} from '#sharing/people/assignee-options.ts';
import { type SharedColumnMemory, type SharedPageHooks, sharedColumnMemory } from './page-hooks.ts';

/** What the person may do on a share, as its page and all that opens from it go by. */
export interface SharedBoardFlags {
  canDone: boolean;
  canAdd: boolean;
  canEdit: boolean;
  canDelete: boolean;
  /** Arranges the share together with its owner. */
  coowner: boolean;
  columns: SharedColumnMemory;
  /** To whom a task is given, by what it holds in `assignee`. */
  assignee: (ref: string | null | undefined) => AssigneeOption | undefined;
}

export function sharedBoardFlags(
  engine: ShareEngine,
  shareId: string,
  hooks: SharedPageHooks,
): SharedBoardFlags {
  const member = engine.myMembership(shareId);
  const people = sharePeopleOptions(engine, shareId);
  const customs = customAssigneeOptions(engine.assigneesOf(shareId));
  return {
    canDone: engine.can(shareId, 'complete'),
    canAdd: engine.can(shareId, 'create'),
    canEdit: engine.can(shareId, 'edit'),
    canDelete: engine.can(shareId, 'delete'),
    coowner: member?.role === 'coowner' && member.status === 'active',
    columns: sharedColumnMemory(hooks, shareId),
    assignee: (ref) => findAssigneeOption(ref, people, customs),
  };
}
