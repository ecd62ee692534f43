import { recordById } from '#foundation/records.ts';
import { cutText, plural } from '#foundation/text.ts';
import { GoogleTasksError, googleErrorText, ListGoneError } from '#plan/calendar/google-access.ts';
import { comesFromGoogle } from '#plan/calendar/google-task-ids.ts';
import type { GoogleBoard } from '#plan/calendar/google-task-links.ts';
import {
  type GooglePush,
  type GoogleTask,
  isGtaskCompleted,
  newsForGoogle,
} from '#plan/calendar/google-tasks-fields.ts';
import {
  changesTask,
  findGoogleTaskCopies,
  type GtaskPlan,
  planGoogleTasksSync,
} from '#plan/calendar/google-tasks-sync.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import type { GtaskRemoval } from '#store/operations/calendar/google-removals.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { deleteGoogleTask, type GoogleTasksClient } from './tasks-client.ts';

const via = { via: 'google_sync' } as const;
const wholeReadEveryMs = 30 * 60_000;
/** By how many milliseconds a device's clock may be ahead of Google's without changes being missed. */
const clockMarginMs = 5 * 60_000;

/** The functions of the Google Tasks client that are used for syncing boards. */
export type TasksAtGoogle = Pick<GoogleTasksClient, 'changed' | 'create' | 'update' | 'remove'>;

/** Waits for an answer from Google. Fails if the plan has been disconnected by the time it arrives. */
export type GoogleWaiter = <Answer>(answer: Promise<Answer>) => Promise<Answer>;

/** How many Google tasks may still be deleted that the person hasn't deleted themselves. */
export interface RemovalBudget {
  left: number;
}

/** The parameters of one sync with Google Tasks. */
export interface TasksRun {
  readonly store: PlanStore;
  readonly client: TasksAtGoogle;
  readonly budget: RemovalBudget;
  /** When each Google list was last read completely, in milliseconds. */
  readonly wholeReads: Map<string, number>;
  /** Whether the person may be asked for access. */
  readonly interactive: boolean;
  readonly wait: GoogleWaiter;
}

const isGone = (error: unknown): boolean =>
  error instanceof GoogleTasksError && (error.status === 404 || error.status === 410);

/** Whether Google refuses what a task says, such as notes that are too long. Other tasks can still be written. */
const isInvalid = (error: unknown): boolean => error instanceof GoogleTasksError && error.status === 400;

/** Deletes Google tasks whose tasks were deleted here, if that is still wanted. */
async function deleteInGoogle(run: TasksRun, removals: readonly GtaskRemoval[]): Promise<void> {
  const { store, client, budget, interactive, wait } = run;
  let count = 0;
  for (const { id, list, byHand } of removals) {
    if (!list) continue;
    if (!store.gtaskGoneValid(id, list)) {
      store.dropGtaskGone(id);
      continue;
    }
    if (!byHand && budget.left-- <= 0) continue;
    if (!(await wait(deleteGoogleTask(client, list, id, interactive)))) continue;
    store.markGtaskGoneSent([id]);
    count++;
  }
  if (count) logEvent('gtask_deleted_in_google', { ...via, count });
}

/** Updates the queue of Google tasks to delete, and deletes those that may be deleted now. */
export async function sendRemovals(run: TasksRun): Promise<void> {
  run.store.settleGtaskGone();
  await deleteInGoogle(run, run.store.sendableGtaskGone(run.budget.left));
}

/** Syncs a board with its Google list. */
export class BoardSync {
  readonly #run: TasksRun;
  readonly #board: GoogleBoard;
  readonly #listId: string;

  constructor(run: TasksRun, board: GoogleBoard, listId: string) {
    this.#run = run;
    this.#board = board;
    this.#listId = listId;
  }

  /** Whether the board is still linked to the same list. */
  get #isLinked(): boolean {
    return this.#run.store.gtaskList(this.#board.kind, this.#board.id) === this.#listId;
  }

  /** Syncs the board and returns a description of the changes. With `sendsRemovals` it also deletes tasks at Google. */
  async sync(sendsRemovals: boolean): Promise<string> {
    const { store, wholeReads } = this.#run;
    const { kind, id } = this.#board;
    const listId = this.#listId;
    const startedAt = Date.now();
    const since = store.gtaskSyncedAt(kind, id);
    const isStale = startedAt - (wholeReads.get(listId) ?? 0) > wholeReadEveryMs;
    let isWhole = !since || isStale || store.missesGtasks(listId);
    let googleTasks = await this.#read(isWhole ? null : since);
    if (store.unlinkMovedGtasks() > 0 || sendsRemovals) await sendRemovals(this.#run);
    store.forgetDeletedGtasks(googleTasks);
    if (isWhole) store.findMissedGtasks(listId, googleTasks);
    if (!since && this.#isLinked) store.relinkGtasks(kind, id, googleTasks);

    let plan = this.#plan(googleTasks);
    // Only the complete list shows whether it already has a task with the same title.
    if (!isWhole && plan.push.some(({ gtaskId }) => !gtaskId)) {
      googleTasks = await this.#read(null);
      isWhole = true;
      plan = this.#plan(googleTasks);
    }
    if (!this.#isLinked) return '';
    if (isWhole) {
      wholeReads.set(listId, startedAt);
      this.#addCopies(plan, googleTasks);
    }

    // Google's changes are stored before anything else can happen. Only then are local changes sent.
    store.applyGtaskPlan(kind, id, plan);
    if (plan.copies) store.noteGtaskCopies(plan.copies, listId);
    if (plan.adopt.length) logEvent('gtask_adopted', { ...via, count: plan.adopt.length });
    const drops = new Set(plan.drop);
    const removals = store
      .sendableGtaskGone(this.#run.budget.left)
      .filter((removal) => drops.has(removal.id));
    await deleteInGoogle(
      this.#run,
      removals.map((removal) => ({ ...removal, list: listId })),
    );
    let refusal: Error | undefined;
    for (const push of plan.push) {
      await this.#write(push).catch((error) => {
        if (!isInvalid(error)) throw error;
        refusal ??= new Error(`“${cutText(push.fields.title, 60)}”: ${googleErrorText(error)}`);
      });
    }
    if (!this.#isLinked) return '';
    store.markGtaskSynced(kind, id, new Date(startedAt).toISOString());
    if (refusal) throw refusal;
    return resultText(plan);
  }

  async #read(since: string | null): Promise<GoogleTask[]> {
    const { client, interactive, wait } = this.#run;
    const from = since && new Date(Date.parse(since) - clockMarginMs).toISOString();
    try {
      return await wait(client.changed(this.#listId, from, interactive));
    } catch (error) {
      throw isGone(error) ? new ListGoneError() : error;
    }
  }

  #plan(googleTasks: readonly GoogleTask[]): GtaskPlan {
    const { store, budget } = this.#run;
    const { kind, id } = this.#board;
    const gone = new Set(store.sendableGtaskGone(budget.left).map((removal) => removal.id));
    const tasks = store.tasksForGoogle(kind, id);
    const known = store.knownGtaskIds();
    const plan = planGoogleTasksSync(tasks, googleTasks, store.gtaskSyncedAt(kind, id), { gone, known });
    plan.adopt = plan.adopt.filter(({ gtask }) => comesFromGoogle(store.data, this.#board, gtask.id));
    return plan;
  }

  #addCopies(plan: GtaskPlan, googleTasks: readonly GoogleTask[]): void {
    const { store } = this.#run;
    const { kind, id } = this.#board;
    const skip = new Set([...store.gtaskCopySkip(), ...(plan.copies ?? []).map((copy) => copy.id)]);
    const found = findGoogleTaskCopies(store.tasksForGoogle(kind, id), googleTasks, skip);
    if (found.length) plan.copies = [...(plan.copies ?? []), ...found];
    const live = googleTasks.filter((google) => !google.deleted && !isGtaskCompleted(google));
    store.settleGtaskCopies(
      this.#listId,
      live.map((google) => google.id),
    );
  }

  /**
   * Writes a task to Google. The plan records this before and after, so that the next sync can continue after an
   * interruption.
   */
  async #write(push: GooglePush): Promise<void> {
    const { store, client, interactive, wait } = this.#run;
    const { localId, gtaskId, fields } = push;
    const listId = this.#listId;
    // Since the list was read, the person may have deleted the task or unlinked the board.
    const task = recordById(store.data.tasks, localId);
    if (!this.#isLinked || !task) return;
    const news = newsForGoogle(push, task.gtaskBase);
    store.beginGtaskWrite(push, listId);
    if (gtaskId) {
      const google = await wait(client.update(listId, gtaskId, news, interactive)).catch((error) => {
        if (!isGone(error)) throw error;
      });
      if (google && !google.deleted) {
        store.endGtaskWrite(push, listId, google);
        return;
      }
      if (google || (await this.#isDeleted(gtaskId))) {
        store.applyGtaskPlan(this.#board.kind, this.#board.id, { ...emptyPlan, release: [localId] });
        return;
      }
      store.gtaskReplaced(localId, gtaskId);
      store.beginGtaskWrite(push, listId);
    }
    const made = await wait(client.create(listId, fields, interactive));
    store.endGtaskWrite(push, listId, made);
    logEvent('gtask_created_in_google', via, { type: 'task', id: localId });
  }

  /** Whether a Google task was really deleted, and hasn't just disappeared from the list. */
  async #isDeleted(gtaskId: string): Promise<boolean> {
    const googleTasks = await this.#read(null);
    return recordById(googleTasks, gtaskId)?.deleted === true;
  }
}

const emptyPlan: GtaskPlan = { local: [], push: [], adopt: [], release: [], clashes: [], drop: [] };

/** The result of a sync, as shown beside the board. */
function resultText({ local, push, adopt, release, clashes }: GtaskPlan): string {
  // A task that has only found its Google task again is as it was.
  const changed = local.filter(({ gtaskId: _, ...change }) => changesTask(change));
  const count = adopt.length + changed.length + push.length + release.length;
  const changes = count === 0 ? 'Up to date.' : `${plural(count, 'change')}.`;
  if (!clashes.length) return changes;
  const mine = clashes.map((clash) => `“${clash.mine}”`).join(', ');
  return `${changes} ${clashes.length} edited in both places; Google won. Yours said: ${mine}.`;
}
