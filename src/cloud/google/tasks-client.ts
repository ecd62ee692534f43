import type { IsoTime } from '#foundation/basic-types.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import { GoogleTasksError, NeedsConsentError, tasksErrorText } from '#plan/calendar/google-access.ts';
import type { GoogleTask, GoogleTaskFields } from '#plan/calendar/google-tasks-fields.ts';
import { googleClient } from './calendar-client.ts';
import type { GoogleConnection, GoogleRequest } from './google-connection.ts';

/** A task list at Google. */
export interface GoogleTaskList {
  id: string;
  title: string;
}

const listsPath = '/users/@me/lists';
const tasksPath = (listId: string) => `/lists/${encodeURIComponent(listId)}/tasks`;
const taskPath = (listId: string, taskId: string) => `${tasksPath(listId)}/${encodeURIComponent(taskId)}`;

/**
 * The client for Google Tasks. It uses the same access as the calendars. With `interactive`, the person may be asked
 * for it.
 */
export class GoogleTasksClient {
  readonly #connection: GoogleConnection;

  constructor(connection: GoogleConnection) {
    this.#connection = connection;
  }

  async #call<Answer>(path: string, request: GoogleRequest, interactive = true): Promise<Answer> {
    const address = buildConfig.services.googleTasks + path;
    const response = await this.#connection.request(address, request, () =>
      this.#connection.token(interactive),
    );
    if (!response.ok) throw new GoogleTasksError(await tasksErrorText(response), response.status);
    // A deletion has an empty answer.
    return response.status === 204 ? (undefined as Answer) : response.json();
  }

  async lists(): Promise<GoogleTaskList[]> {
    const query = { maxResults: '100' };
    const { items = [] } = await this.#call<{ items?: GoogleTaskList[] }>(listsPath, { query });
    return items;
  }

  createList(title: string): Promise<GoogleTaskList> {
    return this.#call(listsPath, { method: 'POST', body: { title } });
  }

  /** The tasks of a list that have changed since a time, or all of them. Includes completed and deleted ones. */
  async changed(listId: string, updatedMin?: IsoTime | null, interactive = true): Promise<GoogleTask[]> {
    const tasks: GoogleTask[] = [];
    let pageToken: string | undefined;
    do {
      const query = {
        maxResults: '100',
        showCompleted: 'true',
        showHidden: 'true',
        showDeleted: 'true',
        updatedMin: updatedMin ?? undefined,
        pageToken,
      };
      const page: { items?: GoogleTask[]; nextPageToken?: string } = await this.#call(
        tasksPath(listId),
        { query },
        interactive,
      );
      tasks.push(...(page.items ?? []));
      pageToken = page.nextPageToken;
    } while (pageToken);
    return tasks;
  }

  create(listId: string, fields: GoogleTaskFields, interactive = true): Promise<GoogleTask> {
    return this.#call(tasksPath(listId), { method: 'POST', body: fields }, interactive);
  }

  update(
    listId: string,
    taskId: string,
    fields: Partial<GoogleTaskFields>,
    interactive = true,
  ): Promise<GoogleTask> {
    return this.#call(taskPath(listId, taskId), { method: 'PATCH', body: fields }, interactive);
  }

  async remove(listId: string, taskId: string, interactive = true): Promise<void> {
    await this.#call(taskPath(listId, taskId), { method: 'DELETE' }, interactive);
  }
}

/** Deletes a task at Google. Returns true also if it had already been deleted. */
export async function deleteGoogleTask(
  client: Pick<GoogleTasksClient, 'remove'>,
  listId: string,
  taskId: string,
  interactive = true,
): Promise<boolean> {
  try {
    await client.remove(listId, taskId, interactive);
    return true;
  } catch (error) {
    if (error instanceof NeedsConsentError) throw error;
    return error instanceof GoogleTasksError && (error.status === 404 || error.status === 410);
  }
}

let client: GoogleTasksClient | undefined;

/** The client of this page. It is created on first use. */
export function googleTasksClient(): GoogleTasksClient {
  client ??= new GoogleTasksClient(googleClient());
  return client;
}
