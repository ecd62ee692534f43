import type { IsoTime } from '#foundation/basic-types.ts';
import { laneSlot, mainSlot } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import { blockBoardRef } from '#plan/pages/layout-model.ts';

/** A column as a share tells of it. */
export interface LaneSummary {
  id: string;
  name: string;
  order: number;
  done: boolean;
  rule?: string;
}

/** What a share tells of the shape of the thing that is shared. */
export interface ShareMeta {
  lanes?: LaneSummary[];
  look?: Record<string, unknown>;
  [key: string]: unknown;
}

/** Something that is shared, as the account holds it. */
export interface Share {
  id: string;
  owner_id: string;
  owner_email: string | null;
  kind: string;
  /** A row without it shares a list. */
  board_kind?: string;
  object_id: string;
  name: string;
  meta: ShareMeta;
  notify_completed: boolean;
  created_at: IsoTime;
}

/** A person who was invited to a share. */
export interface ShareMember {
  id: string;
  share_id: string;
  /** Null until the address belongs to an account. */
  user_id: string | null;
  email: string;
  role: string;
  /** Where the person's rights differ from those of the role. */
  perms: Record<string, unknown>;
  status: string;
  emailed_at: IsoTime | null;
  created_at: IsoTime;
}

/** A task or note of a share. */
export interface SharedRecord {
  share_id: string;
  record_id: string;
  kind: 'task' | 'note';
  data: Record<string, unknown>;
  rev: number;
  updated_at: IsoTime;
  updated_by: string;
  deleted_at: IsoTime | null;
}

/** A notice that the account holds for the person. */
export interface ServerNotice {
  id: string;
  type: string;
  text: string;
  link: string | null;
  created_at: IsoTime;
  read_at: IsoTime | null;
}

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

/** What this device knows of the person's shares. Maps go by share, and `pushed` and `base` then by record. */
export interface ShareState {
  userId: string | null;
  shares: Share[];
  members: ShareMember[];
  records: Record<string, SharedRecord[]>;
  /** The latest change of a share's records that was seen. */
  cursor: Record<string, IsoTime>;
  /** Fingerprint and revision of each record as it was last written or read. */
  pushed: Record<string, Record<string, { fp: string; rev: number }>>;
  /** Each record as it was last written or read, from which both sides went on. */
  base: Record<string, Record<string, Record<string, unknown>>>;
  /** Fingerprint of a share's columns and look as the owner left them. */
  metaBase?: Record<string, string>;
  notices: ServerNotice[];
  prefs?: EmailPrefs;
  /** Whether news of the product come by e-mail; null when the account cannot say. */
  updates?: boolean | null;
}

/** What is known of a person's shares before anything was read. */
export function emptyShareState(userId: string | null): ShareState {
  return { userId, shares: [], members: [], records: {}, cursor: {}, pushed: {}, base: {}, notices: [] };
}

/** The kind and the id in "<kind>:<id>". */
export function parseKindRef(text: string): { kind: string; id: string } | undefined {
  return blockBoardRef({ config: { board: text } });
}

/** The main columns of a board, as a share tells of them. */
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
