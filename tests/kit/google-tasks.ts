import type { TasksAtGoogle } from '#cloud/google/board-sync.ts';
import type { IsoTime } from '#foundation/basic-types.ts';
import { GoogleTasksError } from '#plan/calendar/google-access.ts';
import type { GoogleTask } from '#plan/calendar/google-tasks-fields.ts';

/** Fields that are written to a Google task, by a person or by the application. */
type Words = Partial<Omit<GoogleTask, 'id' | 'updated'>>;

/** A task list at Google, including what a person does in Google's own pages. */
export class GoogleList implements TasksAtGoogle {
  readonly tasks = new Map<string, GoogleTask>();
  /** Called when a request arrives, and again when its answer is sent. If it throws, the caller gets that error. */
  onRequest: (moment: 'in' | 'out', what: 'read' | 'make' | 'change' | 'delete') => void | Promise<void> =
    () => {};
  #made = 0;
  #last = 0;

  /** The present time, but always later than the last change. */
  #now(): IsoTime {
    this.#last = Math.max(Date.now(), this.#last + 1);
    return new Date(this.#last).toISOString();
  }

  get live(): GoogleTask[] {
    return [...this.tasks.values()].filter((task) => !task.deleted);
  }

  /** Creates a task, or changes the one with this id. */
  write(id: string | undefined, words: Words): GoogleTask {
    const task = {
      id: id ?? `g${++this.#made}`,
      ...this.tasks.get(id ?? ''),
      ...words,
      updated: this.#now(),
    };
    this.tasks.set(task.id, task);
    return { ...task };
  }

  delete(id: string): void {
    this.write(id, { deleted: true });
  }

  async #answer<Answer>(what: Parameters<GoogleList['onRequest']>[1], work: () => Answer): Promise<Answer> {
    await this.onRequest('in', what);
    const answer = work();
    await this.onRequest('out', what);
    return answer;
  }

  #existing(id: string): void {
    if (this.tasks.get(id)?.deleted !== undefined || !this.tasks.has(id)) {
      throw new GoogleTasksError('Google returned 404.', 404);
    }
  }

  changed(_listId: string, updatedMin?: IsoTime | null): Promise<GoogleTask[]> {
    return this.#answer('read', () =>
      [...this.tasks.values()]
        .filter(({ updated = '' }) => updated >= (updatedMin ?? ''))
        .map((task) => ({ ...task })),
    );
  }

  create(_listId: string, words: Words): Promise<GoogleTask> {
    return this.#answer('make', () => this.write(undefined, words));
  }

  update(_listId: string, id: string, words: Words): Promise<GoogleTask> {
    return this.#answer('change', () => {
      this.#existing(id);
      return this.write(id, words);
    });
  }

  remove(_listId: string, id: string): Promise<void> {
    return this.#answer('delete', () => {
      this.#existing(id);
      this.delete(id);
    });
  }
}
