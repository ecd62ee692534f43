import { SupabaseError } from '#cloud/backend-error.ts';
import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { columnDropPatch } from '#plan/boards/column-rules.ts';
import { isCustomAssigneeRef } from '#plan/document/assignees.ts';
import { changesSince } from '#plan/sharing/merge-shared-fields.ts';
import type { LaneSummary, SharedRecord, SharedTask } from '#plan/sharing/share-state.ts';
import { memberRecordId, type SharedNoteData, type SharedTaskData } from '#plan/sharing/shared-data.ts';
import { textFields } from '#plan/sync/merge-texts.ts';
import { RecentDatabase } from '#store/recent-changes.ts';
import { noteWritten } from './recent-words.ts';
import type { SharedRecordChange } from './record-writes.ts';
import { deletedText, refusalText } from './refusal-words.ts';
import { SharesOnDevice } from './shares-on-device.ts';
import { holds, type UnsentChange, UnsentChanges, untilAnswered } from './unsent-changes.ts';
import { hasWords } from './written-words.ts';

const refusedPassMs = 200;
const failedPassMs = 5_000;

const wantsRows = 'return=representation';

const now = (): IsoTime => new Date().toISOString();

/** The fields that can be set when adding a shared task. */
export type NewSharedTask = Partial<
  Pick<
    SharedTaskData,
    'scheduledFor' | 'scheduledStart' | 'deadline' | 'impact' | 'starred' | 'assignee' | 'note'
  >
>;

/** Changes to a shared task or note. Undefined removes an optional field. */
type DataChanges<Data> = { [Field in keyof Data]?: Data[Field] | undefined };

/** A request to the application's own server to send an e-mail. */
export type ShareEmail =
  | { kind: 'invite'; shareId: string; memberId: string }
  | { kind: 'assigned'; shareId: string; recordId: string };

/** The lanes of a share in the owner's order. */
export const sortedLanes = (lanes: readonly LaneSummary[] = []) =>
  lanes.toSorted((a, b) => a.order - b.order);

/** The query for one record of a share. */
export function recordPath(shareId: string, recordId: string): string {
  return `shared_records?share_id=eq.${encodeURIComponent(shareId)}&record_id=eq.${encodeURIComponent(recordId)}`;
}

/**
 * Changes to the tasks and notes of a share. A change is shown at once, and is kept on the device until the account can
 * be reached. If the account refuses it, it is reverted. People without the necessary right can't change anything.
 */
export abstract class RecordOperations extends SharesOnDevice {
  /** Called with a change that was reverted, and with the reason, which is empty if there is none to tell. */
  onRefused: ((unsent: UnsentChange, reason: string) => void) | undefined;
  /** Called with the name of a share when the person changes something there, other than the text of a page. */
  onActing: ((shareName: string) => void) | undefined;
  /** Called with a change that the account has accepted. */
  onWritten: ((unsent: UnsentChange) => void) | undefined;
  readonly #unsent = new UnsentChanges(new RecentDatabase());
  /** The last change that was sent for each record, unless the account has taken it. */
  readonly #notTaken = new Map<string, UnsentChange>();

  /** Schedules a sync with the account. */
  abstract schedule(delayMs?: number): void;
  /** Requests an e-mail. Returns false if none was sent. Never fails. */
  abstract email(request: ShareEmail): Promise<boolean>;

  protected noteActing(shareId: string): void {
    const { name } = this.share(shareId) ?? {};
    if (name) this.onActing?.(name);
  }

  /** Stores the reason why something couldn't be done. */
  noteFailure(error: unknown): void {
    this.lastError = error instanceof Error ? error.message : String(error);
  }

  /** Says that a task or note was deleted, and by whom if that is known. Undefined if it is still there. */
  deletionOf(shareId: string, recordId: string): string | undefined {
    const row = this.st.records[shareId]?.find((record) => record.record_id === recordId);
    return row?.deleted_at ? deletedText(this, row) : undefined;
  }

  #record(shareId: string, recordId: string): SharedRecord | undefined {
    return this.recordsOf(shareId).find((record) => record.record_id === recordId);
  }

  /** A task of a share as the person sees it now. Undefined if it is gone. */
  task(shareId: string, recordId: string): SharedTask | undefined {
    const record = this.#record(shareId, recordId);
    return record?.kind === 'task' ? record : undefined;
  }

  /**
   * Changes fields of a record. The change is shown at once, and is sent until the account answers. Returns false if it
   * was refused, or if somebody else has changed the same fields in the meantime. It is then reverted. Never fails.
   */
  async patchRecord(shareId: string, recordId: string, changes: Record<string, unknown>): Promise<boolean> {
    return this.#change(shareId, recordId, { data: changes });
  }

  #change(
    shareId: string,
    recordId: string,
    change: SharedRecordChange,
    over = this.#fieldsOf(shareId, recordId, change),
  ): Promise<boolean> {
    return this.#send({ userId: this.me, shareId, recordId, change, over });
  }

  /** The current values of the fields that are being changed. */
  #fieldsOf(shareId: string, recordId: string, { data = {} }: SharedRecordChange): Record<string, unknown> {
    const shown: object = this.#record(shareId, recordId)?.data ?? {};
    return Object.fromEntries(Object.keys(data).map((field) => [field, Reflect.get(shown, field) ?? null]));
  }

  /** What the person has written last in a text of a record, if they were not allowed to. */
  refusedText(shareId: string, recordId: string, field: 'note' | 'html'): string | undefined {
    if (this.writes.isOpen({ share_id: shareId, record_id: recordId })) return undefined;
    const text = this.#notTaken.get(recordPath(shareId, recordId))?.change.data?.[field];
    return typeof text === 'string' ? text : undefined;
  }

  /** Sends the text that the person was not allowed to write. What others have written there since stays. */
  sendRefusedText(shareId: string, recordId: string): void {
    const { change, over } = this.#notTaken.get(recordPath(shareId, recordId)) ?? {};
    if (change) void this.#change(shareId, recordId, change, over);
  }

  /**
   * Tells the person that a change can't be made, and returns false. `seen` contains what the changed fields were when
   * they started writing.
   */
  #refuse(shareId: string, recordId: string, change: SharedRecordChange, seen = {}): boolean {
    const over = this.#fieldsOf(shareId, recordId, change);
    const unsent = { userId: this.me, shareId, recordId, change, over };
    if (recordId) noteWritten(this, unsent, false);
    if (hasWords(unsent)) {
      const start = this.#startOf({ ...unsent, over: { ...over, ...seen } });
      this.#notTaken.set(recordPath(shareId, recordId), { ...unsent, over: start });
    }
    this.#giveBack(unsent);
    return false;
  }

  /** Tells the person that a change was reverted, or returns their words to them. */
  #giveBack(unsent: UnsentChange, failure?: unknown): void {
    const says = refusalText(this, unsent, failure);
    this.onRefused?.(unsent, says);
    // The reason is told together with the words.
    if (says && !hasWords(unsent)) this.say?.(says);
  }

  /** Sends changes that earlier pages of the person couldn't send. */
  protected resumeUnsent(): void {
    const { me } = this;
    if (me) void this.#unsent.takeOver(me, (unsent, id) => this.#send(unsent, id, true));
  }

  async #send(unsent: UnsentChange, id = this.#unsent.keep(unsent), isResumed = false): Promise<boolean> {
    const { userId, shareId, recordId, change, added } = unsent;
    if (!isResumed && change.data?.body === undefined) this.noteActing(shareId);
    const isMine = () => this.me === userId;
    const write = async () => {
      const sent = { ...unsent, over: this.#startOf(unsent) };
      this.#notTaken.set(recordPath(shareId, recordId), sent);
      const isTaken = await untilAnswered((isAgain) => {
        // If the account can't be reached, a sync finds out, and the person sees that not everything is synced.
        if (isAgain && this.sync.status.state === 'synced') void this.sync.run();
        return added ? this.#askToAdd(added) : this.#askToChange(sent, id, isAgain || isResumed);
      }, isMine);
      if (isTaken) this.#notTaken.delete(recordPath(shareId, recordId));
      return isTaken;
    };
    const written = added
      ? this.writes.add(added, write)
      : this.writes.change({ share_id: shareId, record_id: recordId }, change, write);
    this.emit();
    let failure: unknown;
    const isWritten = await written.catch((error) => {
      failure = error;
      this.noteFailure(error);
      this.schedule(failedPassMs);
      return false;
    });
    // If the session has expired, the change is kept and sent with the next one.
    this.#unsent.end(id, isMine());
    if (isMine()) noteWritten(this, unsent, isWritten);
    if (isMine() && isWritten) this.onWritten?.(unsent);
    if (isMine() && !isWritten) this.#giveBack(unsent, failure);
    this.emit();
    return isWritten;
  }

  /**
   * The previous values of the fields in a change. If the person has typed on in a text that was refused, the new one
   * has gone on from what was there before that.
   */
  #startOf({ shareId, recordId, over }: UnsentChange): UnsentChange['over'] {
    const refused = this.#notTaken.get(recordPath(shareId, recordId));
    const hasGoneOn = (field: string) => field in over && over[field] === refused?.change.data?.[field];
    const texts = Object.keys(textFields).filter(hasGoneOn);
    return { ...over, ...Object.fromEntries(texts.map((field) => [field, refused?.over[field]])) };
  }

  async #askToAdd({ share_id: shareId, record_id: recordId, kind, data }: SharedRecord): Promise<boolean> {
    const sent = { share_id: shareId, record_id: recordId, kind, data };
    const rows = await this.sync.rest('POST', 'shared_records', sent, wantsRows).catch((error) => {
      // The record was already added, but the answer was lost.
      if (error instanceof SupabaseError && error.status === 409) return this.#ask('GET', shareId, recordId);
      throw error;
    });
    this.takeRows(shareId, (rows ?? []) as SharedRecord[]);
    return true;
  }

  async #ask(method: string, shareId: string, recordId: string, rev = '', body?: object) {
    const path = recordPath(shareId, recordId) + rev;
    const rows = ((await this.sync.rest(method, path, body, wantsRows)) ?? []) as SharedRecord[];
    this.takeRows(shareId, rows);
    return rows;
  }

  /**
   * Writes a change based on the revision that this device knows. `isLate` means that others may have changed the same
   * fields since. Records contain the ids of their latest writes, so a write whose answer was lost can be recognised.
   */
  async #askToChange(unsent: UnsentChange, id: string, isLate: boolean): Promise<boolean> {
    const { userId, shareId, recordId, change, over } = unsent;
    const { data, deletedAt } = change;
    if (this.me !== userId) return false;
    const known = this.st.records[shareId]?.find((each) => each.record_id === recordId);
    // A deleted record may have been restored.
    const isThere = known && !(data && known.deleted_at);
    const record = isThere ? known : (await this.#ask('GET', shareId, recordId))[0];
    // Perhaps it was never added.
    if (!record) return false;
    if (record.writes?.includes(id) || (data && isLate && holds(record.data, data))) return true;
    if (data && record.deleted_at) return false;
    // Somebody else may have done the same first, even for another day.
    if (data?.status === 'done' && holds(record.data, { status: 'done' })) return true;
    // The person's own previous change may also have been merged with one of somebody else.
    const changes = data && changesSince(over, { ...data }, { ...record.data });
    if (data && !changes) return false;
    const rows =
      deletedAt !== undefined
        ? await this.#ask('PATCH', shareId, recordId, '', { deleted_at: deletedAt })
        : await this.#ask('PATCH', shareId, recordId, `&rev=eq.${record.rev}`, {
            data: { ...record.data, ...changes },
            ...(record.writes && { writes: [id] }),
          });
    if (rows.length > 0) return true;
    // Either somebody else has changed it first, or an earlier answer was lost, or the person no longer has the right.
    const [current] = await this.#ask('GET', shareId, recordId);
    if (data && current && current.rev > record.rev) return this.#askToChange(unsent, id, true);
    if (!data && current?.deleted_at) return true;
    this.schedule(refusedPassMs);
    return false;
  }

  /** Marks a task as done or open. Returns false if that has failed. */
  async setDone(shareId: string, recordId: string, done: boolean): Promise<boolean> {
    const status = done ? { status: 'done', doneAt: now() } : { status: 'open', doneAt: null };
    const task = this.task(shareId, recordId);
    if (!task || !this.can(shareId, 'complete')) return this.#refuse(shareId, recordId, { data: status });
    // Somebody else may have done the same first.
    if ((task.data.status === 'done') === done) return true;
    const { repeat, scheduledFor } = task.data;
    if (!done || !repeat || !scheduledFor) return this.patchRecord(shareId, recordId, status);
    // A repeating task is done for the day that the person sees. This counts as their choice: if somebody else has chosen
    // another day since, they are told.
    const over = { ...this.#fieldsOf(shareId, recordId, { data: status }), scheduledFor: 'any' };
    return this.#change(shareId, recordId, { data: { ...status, scheduledFor } }, over);
  }

  /** Whether a task on a shared goal stands in a column of its own list. It then stays there. */
  keepsColumn(shareId: string, recordId: string): boolean {
    const { board, laneId } = this.task(shareId, recordId)?.data ?? {};
    const isOnGoal = board ? board.startsWith('goal:') : this.share(shareId)?.board_kind === 'goal';
    // Only columns that somebody has made have such ids.
    const isInColumn = laneId?.startsWith('ln-') ?? false;
    return isOnGoal && isInColumn && !recordById(this.lanesFor(shareId, board), laneId);
  }

  /**
   * The fields that change when a task is moved to a column other than the one for completed tasks. Undefined if it
   * can't be moved there.
   */
  #moveTo(
    { share_id: shareId, record_id: recordId, data }: SharedTask,
    { id: laneId, rule }: LaneSummary,
  ): Partial<SharedTaskData> | undefined {
    const stays = this.keepsColumn(shareId, recordId);
    const drop = rule ? columnDropPatch(rule, data) : {};
    if (!drop || (stays && (!rule || rule === 'default'))) return undefined;
    const { scheduledFor, starred } = drop;
    return {
      ...(!stays && { laneId }),
      ...(scheduledFor !== undefined && { scheduledFor }),
      ...(starred && { starred }),
      ...(data.status === 'done' && { status: 'open', doneAt: null }),
    };
  }

  /**
   * Whether a task can be moved to a column of its board, and the person has the rights for the changes that this
   * requires.
   */
  canMove(shareId: string, recordId: string, laneId: string): boolean {
    const task = this.task(shareId, recordId);
    const lane = recordById(this.lanesFor(shareId, task?.data.board), laneId);
    if (!task || !lane || !this.can(shareId, 'complete')) return false;
    const changes = lane.done ? {} : this.#moveTo(task, lane);
    if (!changes) return false;
    const asksForMore = changes.scheduledFor !== undefined || changes.starred;
    return !asksForMore || this.can(shareId, 'edit');
  }

  /**
   * Moves a task to a column and makes the changes that the column requires. Returns false if that isn't possible or
   * has failed.
   */
  async moveTask(shareId: string, recordId: string, laneId: string): Promise<boolean> {
    const task = this.task(shareId, recordId);
    const lane = recordById(this.lanesFor(shareId, task?.data.board), laneId);
    if (!task || !lane || !this.canMove(shareId, recordId, laneId)) return false;
    return lane.done
      ? this.setDone(shareId, recordId, true)
      : this.patchRecord(shareId, recordId, { ...this.#moveTo(task, lane) });
  }

  /** Adds a task to a column. On a shared view, `board` is the board to add it to, as "<kind>:<id>". */
  async addTask(
    shareId: string,
    title: string,
    laneId: string | null,
    board?: string,
    fields: NewSharedTask = {},
  ): Promise<boolean> {
    const named = title.trim();
    const { meta } = this.share(shareId) ?? {};
    if (!named) return false;
    if (meta?.gone || !this.can(shareId, 'create')) {
      return this.#refuse(shareId, '', { data: { ...fields, title: named } });
    }
    return this.#add(shareId, 'task', {
      status: 'open',
      doneAt: null,
      laneId,
      scheduledFor: null,
      deadline: null,
      note: '',
      order: Date.now(),
      repeat: false,
      assignee: null,
      ...(board && { board }),
      ...fields,
      title: named,
    });
  }

  /** Adds a page to a section of a notebook. */
  async addNote(shareId: string, title: string, sectionId: string | null): Promise<void> {
    const named = title.trim();
    if (!named) return;
    if (this.can(shareId, 'create')) {
      await this.#add(shareId, 'note', { title: named, body: '', laneId: sectionId, order: Date.now() });
    } else this.#refuse(shareId, '', { data: { title: named } });
  }

  #add(shareId: string, kind: SharedRecord['kind'], data: SharedRecord['data']): Promise<boolean> {
    const recordId = memberRecordId();
    const added = {
      share_id: shareId,
      record_id: recordId,
      kind,
      data,
      rev: 1,
      updated_at: now(),
      updated_by: this.me,
      deleted_at: null,
    } as SharedRecord;
    return this.#send({ userId: this.me, shareId, recordId, change: {}, over: {}, added });
  }

  /**
   * Changes a task. `seen` contains the values of the changed fields when the person started writing, if that was a
   * while ago. Returns false if that has failed.
   */
  async editTask(
    shareId: string,
    recordId: string,
    changes: DataChanges<SharedTaskData>,
    seen?: DataChanges<SharedTaskData>,
  ): Promise<boolean> {
    if (!this.task(shareId, recordId) || !this.can(shareId, 'edit')) {
      return this.#refuse(shareId, recordId, { data: changes }, seen);
    }
    const change = { data: changes };
    const over = { ...this.#fieldsOf(shareId, recordId, change), ...seen };
    const isWritten = await this.#change(shareId, recordId, change, over);
    const { assignee } = changes;
    if (isWritten && assignee && !isCustomAssigneeRef(assignee)) {
      void this.email({ kind: 'assigned', shareId, recordId });
    }
    return isWritten;
  }

  async editNote(
    shareId: string,
    recordId: string,
    changes: DataChanges<Pick<SharedNoteData, 'title' | 'body' | 'html'>>,
  ): Promise<void> {
    if (this.#record(shareId, recordId)?.kind !== 'note' || !this.can(shareId, 'edit')) {
      this.#refuse(shareId, recordId, { data: changes });
      return;
    }
    await this.patchRecord(shareId, recordId, changes);
  }

  /** Deletes a task. Returns false if that has failed. */
  async deleteTask(shareId: string, recordId: string): Promise<boolean> {
    const change = { deletedAt: now() };
    const isAllowed = this.task(shareId, recordId) && this.can(shareId, 'delete');
    if (!isAllowed) return this.#refuse(shareId, recordId, change);
    return this.#change(shareId, recordId, change);
  }
}
