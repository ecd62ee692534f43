import type {
  LaneSummary,
  Share,
  ShareAssignee,
  SharedLook,
  SharedNote,
  SharedRecord,
  SharedTask,
  SharedViewBlock,
  SharedViewRow,
  ShareMember,
  ShareMeta,
  ShareState,
} from '#plan/sharing/share-state.ts';
import type { SharedNoteData, SharedTaskData } from '#plan/sharing/shared-data.ts';
import {
  all,
  byKind,
  clock,
  day,
  either,
  flag,
  id,
  listOf,
  mapOf,
  moment,
  number,
  oneOf,
  orNull,
  record,
  text,
  vital,
  words,
} from './field-kinds.ts';
import { comment, historyEntry, impact, photo } from './shared-fields.ts';

// What others share with the person arrives just as they have written it.

const taskData = record<SharedTaskData>(
  {
    ...all(words, 'title', 'note'),
    status: oneOf('open', 'done'),
    laneId: orNull(text),
    ...all(orNull(day), 'scheduledFor', 'deadline'),
    order: number,
    repeat: flag,
  },
  {
    doneAt: orNull(moment),
    starred: flag,
    impact,
    scheduledStart: orNull(clock),
    assignee: orNull(text),
    comments: listOf(comment),
    history: listOf(historyEntry),
    board: text,
  },
);

const noteData = record<SharedNoteData>(
  { ...all(words, 'title', 'body'), laneId: orNull(text) },
  { order: number, html: words, board: text },
);

const row = {
  ...all(vital(text), 'share_id', 'record_id'),
  rev: number,
  updated_at: moment,
  updated_by: orNull(text),
  deleted_at: orNull(moment),
};
const marks = {
  member_id: orNull(text),
  owner_write: orNull(text),
  member_revs: orNull(mapOf(number)),
  writes: { read: listOf(text).read },
};

const sharedRecord = byKind<SharedRecord>({
  task: record<SharedTask>({ ...row, kind: oneOf('task'), data: taskData }, marks),
  note: record<SharedNote>({ ...row, kind: oneOf('note'), data: noteData }, marks),
});

const lane = record<LaneSummary>({ id, name: words, order: number }, { done: flag, rule: text });
const part = oneOf('body', 'title', 'header', 'footer');

const block = byKind<SharedViewBlock>({
  text: record<Extract<SharedViewBlock, { kind: 'text' }>>({ kind: oneOf('text'), html: words }, {}),
  list: record<Extract<SharedViewBlock, { kind: 'list' }>>(
    { kind: oneOf('list'), board: text, name: words, lanes: listOf(lane) },
    {},
  ),
});

const viewRow = record<SharedViewRow>(
  {
    columns: listOf(record<SharedViewRow['columns'][number]>({ span: number, blocks: listOf(block) }, {})),
  },
  { part },
);

const meta = record<ShareMeta>(
  {},
  {
    lanes: listOf(lane),
    look: record<SharedLook>({}, { ...all(text, 'shape', 'group', 'sort', 'dir', 'by'), pinnedFirst: flag }),
    glyph: text,
    hue: number,
    texts: listOf(record<NonNullable<ShareMeta['texts']>[number]>({ part, html: words }, {})),
    view: record<NonNullable<ShareMeta['view']>>({ rows: listOf(viewRow) }, {}),
    assignees: listOf(
      record<ShareAssignee>(
        { id, name: words },
        { description: words, image: either(photo, text), by: text },
      ),
    ),
    gone: flag,
    goneAt: text,
  },
);

const share = record<Share>(
  {
    ...all(vital(text), 'id', 'owner_id', 'object_id'),
    owner_email: orNull(text),
    kind: text,
    name: words,
    meta,
    notify_completed: flag,
    created_at: moment,
  },
  { board_kind: oneOf('list', 'goal', 'project', 'notebook', 'view'), rev: number },
);

const rights = all(flag, 'see', 'complete', 'create', 'edit', 'delete', 'copy', 'layout');

const member = record<ShareMember>(
  {
    ...all(vital(text), 'id', 'share_id'),
    user_id: orNull(text),
    email: text,
    status: vital(oneOf('invited', 'active', 'declined', 'left', 'removed')),
    role: oneOf('viewer', 'participant', 'coowner'),
    perms: record<ShareMember['perms']>({}, rights),
    emailed_at: orNull(moment),
    created_at: moment,
  },
  {},
);

/** Mends what the device has stored of the person's shares. */
export function mendShareState(state: ShareState): ShareState {
  state.shares = soundShares(state.shares);
  state.members = soundMembers(state.members);
  for (const records of Object.values(state.records)) soundRecords(records);
  return state;
}

/** The shares in an answer of the account, made into what their type promises. */
export const soundShares = (rows: unknown): Share[] => listOf(share).read(rows) ?? [];

/** The members of shares in an answer of the account, made into what their type promises. */
export const soundMembers = (rows: unknown): ShareMember[] => listOf(member).read(rows) ?? [];

/** The tasks and notes of shares in an answer of the account, made into what their types promise. */
export const soundRecords = (rows: unknown): SharedRecord[] => listOf(sharedRecord).read(rows) ?? [];
