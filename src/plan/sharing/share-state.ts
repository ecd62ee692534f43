import type { IsoTime } from '#foundation/basic-types.ts';
import { laneSlot, mainSlot } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { RowPart } from '#plan/document/layout-types.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import { blockBoardRef } from '#plan/pages/layout-model.ts';
import type { MemberRights } from './rights.ts';
import type { SharedNoteData, SharedTaskData } from './shared-data.ts';

/** The things that can be shared. */
export type SharedKind = 'list' | 'goal' | 'project' | 'notebook' | 'view';

/** A column of a board or a section of a notebook, as a share describes it. */
export interface LaneSummary {
  id: string;
  name: string;
  order: number;
  /** Done tasks gather here. */
  done?: boolean;
  rule?: string;
}

/** How a shared list is shown. */
export interface SharedLook {
  shape?: string;
  group?: string;
  sort?: string;
  dir?: string;
  /** False when items with the Priority Pin are not shown first. */
  pinnedFirst?: boolean;
  /** The co-owner who changed columns or look last; absent when it was the owner. */
  by?: string;
}

/** A custom assignee of one share. */
export interface ShareAssignee extends CustomAssignee {
  /** E-mail of the person who added them. */
  by?: string;
}

/** A block of a shared view: a text, or the items of a board. */
export type SharedViewBlock =
  | { kind: 'text'; html: string }
  | { kind: 'list' /** "<kind>:<id>". */; board: string; name: string; lanes: LaneSummary[] };

export interface SharedViewRow {
  part?: RowPart;
  columns: { span: number; blocks: SharedViewBlock[] }[];
}

/** What a share says about the shared thing, apart from its tasks and notes. */
export interface ShareMeta {
  /** The columns of a board, or the sections of a notebook. */
  lanes?: LaneSummary[];
  look?: SharedLook;
  glyph?: string;
  hue?: number;
  /** The words on the page of a board. */
  texts?: { part: RowPart; html: string }[];
  view?: { rows: SharedViewRow[] };
  assignees?: ShareAssignee[];
  /** Whether the thing no longer exists in the owner's plan. */
  gone?: boolean;
  /** Since when. */
  goneAt?: IsoTime;
}

/** The longest name that the account can store for a share. */
export const shareNameLimit = 200;

/** Something that is shared, as the account holds it. */
export interface Share {
  id: string;
  owner_id: string;
  owner_email: string | null;
  kind: string;
  /** A row without it shares a list. */
  board_kind?: SharedKind;
  object_id: string;
  name: string;
  meta: ShareMeta;
  /** Counts the changes of `meta`; absent while the account's database is still an older one. */
  rev?: number | undefined;
  notify_completed: boolean;
  created_at: IsoTime;
}

/** Only an active member has any rights. */
export type MemberStatus = 'invited' | 'active' | 'declined' | 'left' | 'removed';

/** A person who was invited to a share. */
export interface ShareMember extends MemberRights {
  id: string;
  share_id: string;
  /** Null until the address belongs to an account. */
  user_id: string | null;
  email: string;
  status: MemberStatus;
  emailed_at: IsoTime | null;
  created_at: IsoTime;
}

interface SharedRow {
  share_id: string;
  record_id: string;
  rev: number;
  updated_at: IsoTime;
  updated_by: string | null;
  deleted_at: IsoTime | null;
  /**
   * For each field, the revision in which a member last changed it, unless the owner has written the field since.
   * "deleted_at" counts as a field. Missing for old records.
   */
  member_revs?: Readonly<Record<string, number>> | null;
  /** The person who last wrote it, if that was not the owner. Missing for old records. */
  member_id?: string | null;
  /** What the owner's last write of a text is called; null before there is one. Missing on older backends. */
  owner_write?: string | null;
  /** What the last writers called their writes, by which they recognise them. */
  writes?: readonly string[];
}

export interface SharedTask extends SharedRow {
  kind: 'task';
  data: SharedTaskData;
}

export interface SharedNote extends SharedRow {
  kind: 'note';
  data: SharedNoteData;
}

/** A task or note of a share. */
export type SharedRecord = SharedTask | SharedNote;

/** What the person is told by e-mail. */
export interface EmailPrefs {
  email_shared: boolean;
  email_assigned: boolean;
  email_mention: boolean;
}

export const defaultEmailPrefs: Readonly<EmailPrefs> = {
  email_shared: true,
  email_assigned: false,
  email_mention: false,
};

/** A shared record as the owner's device last wrote or read it. */
export interface PushedRecord {
  /** Its fingerprint, or "gone" when it is deleted. */
  fp: string;
  rev: number;
  /** Whether another device of the owner has created it, and the plan on this device does not have it yet. */
  waiting?: true;
  /**
   * Who changed it while it was missing from the plan; an empty text when that is not known. If it comes back to the
   * plan, it comes with their changes.
   */
  missed?: string;
  /** The `owner_write` of the record. */
  write?: string | null;
  /** The last revision by others that is contained in the data on this device. */
  seen?: number;
}

/** What the person has lately written in a task or note that somebody else shares. */
export interface WrittenWords {
  shareId: string;
  recordId: string;
  /** When the account has taken the latest of it. */
  at: IsoTime;
  /** The texts by field. Those of comments stand under their ids. */
  texts: Record<string, string>;
}

/**
 * What this device knows of the person's shares. The keys of the maps are ids of shares; in `pushed` and `base`, there
 * is a map by record for each share.
 */
export interface ShareState {
  userId: string | null;
  shares: Share[];
  members: ShareMember[];
  records: Record<string, SharedRecord[]>;
  /** The latest change of a share's records that was seen. */
  cursor: Record<string, IsoTime>;
  pushed: Record<string, Record<string, PushedRecord>>;
  /** Each record as it was last written or read. Both sides have changed it from there. */
  base: Record<string, Record<string, SharedRecord['data']>>;
  /** Fingerprint of a share's columns and look as the owner left them. */
  metaBase?: Record<string, string>;
  /** Those columns themselves. A co-owner has changed them from there. */
  lanesBase?: Record<string, LaneSummary[]>;
  /** The ids of a share's custom assignees as they were last seen. */
  assigneesBase?: Record<string, string[]>;
  written?: WrittenWords[];
  prefs?: EmailPrefs;
  /** Whether the person gets news about the product by e-mail; null when the account can't tell. */
  updates?: boolean | null;
}

/** What is known of a person's shares before anything was read. */
export function emptyShareState(userId: string | null): ShareState {
  return { userId, shares: [], members: [], records: {}, cursor: {}, pushed: {}, base: {} };
}

/** The kind and the id in "<kind>:<id>". */
export function parseKindRef(text: string): { kind: string; id: string } | undefined {
  return blockBoardRef({ config: { board: text } });
}

/** The main columns of a board in the form in which a share describes them. */
export function laneSummaries(lanes: readonly Lane[]): LaneSummary[] {
  return lanes
    .filter((lane) => laneSlot(lane) === mainSlot)
    .map(({ id, name, order, done, rule }) => ({
      id,
      name,
      order,
      done: Boolean(done),
      ...(rule && { rule }),
    }));
}

/** The part of a share's description that co-owners can change. */
export function shareLookPart(meta: ShareMeta): Required<Pick<ShareMeta, 'lanes' | 'look'>> {
  return { lanes: meta.lanes ?? [], look: meta.look ?? {} };
}
