import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import {
  type AssigneeOption,
  customAssigneeOptions,
  findAssigneeOption,
  sharePeopleOptions,
} from '#sharing/people/assignee-options.ts';
import { type SharedColumnMemory, type SharedPageHooks, sharedColumnMemory } from './page-hooks.ts';

/** What the person may do on a share. Its page and the windows that it opens use these flags. */
export interface SharedBoardFlags {
  canDone: boolean;
  canAdd: boolean;
  canEdit: boolean;
  canDelete: boolean;
  /** Whether the person can change the columns and layout of the share. */
  coowner: boolean;
  columns: SharedColumnMemory;
  /** Returns the option for the `assignee` value of a task. */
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
