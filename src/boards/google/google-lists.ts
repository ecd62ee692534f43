import { googleSync } from '#cloud/google/sync-engine.ts';
import { type GoogleTaskList, googleTasksClient } from '#cloud/google/tasks-client.ts';
import { Remembered } from '#foundation/reads.ts';
import { buildElement, type Child, makeButton } from '#foundation/ui/element.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';

/** Google gives no more lists than this at once. */
const mostGiven = 100;

/** The task lists that Google has named, and for which connection. */
interface NamedLists {
  readonly connection: string | undefined;
  readonly lists: readonly GoogleTaskList[];
}

const named = new Remembered<NamedLists | undefined>(undefined);
const isLoading = new Remembered(false);
const loadError = new Remembered('');

const connection = () => googleSync()?.connection;

/** The person's lists in Google Tasks, once they were asked for. */
export function googleLists(): readonly GoogleTaskList[] | undefined {
  return named.value?.connection === connection() ? named.value?.lists : undefined;
}

/** Whether Google has named all lists, and this is none of them. */
export function isUnknownList(listId: string): boolean {
  const lists = googleLists();
  return lists !== undefined && lists.length < mostGiven && !lists.some(({ id }) => id === listId);
}

/** What to tell the person of a failed question to Google Tasks. */
export function googleProblem(error: unknown): string {
  const said = error instanceof Error ? googleErrorText(error).trim() : '';
  return said || 'Google didn’t answer. If a pop-up was blocked, allow pop-ups for this site and try again.';
}

/** Asks Google for the person's lists, who may have to give access first. */
export async function loadGtasksLists(): Promise<void> {
  if (isLoading.value) return;
  isLoading.value = true;
  loadError.value = '';
  try {
    const lists = await googleTasksClient().lists();
    named.value = { connection: connection(), lists };
    // Whoever has just given access finds their calendars here as well.
    void googleSync()?.run();
  } catch (error) {
    loadError.value = googleProblem(error);
  }
  isLoading.value = false;
}

/** Makes a list in Google Tasks, which is among the others from then on. */
export async function createGoogleList(title: string): Promise<GoogleTaskList> {
  const made = await googleTasksClient().createList(title);
  const lists = googleLists();
  if (lists) named.value = { connection: connection(), lists: [...lists, made] };
  return made;
}

/** The button that asks for the lists, with what came of it when that is nothing good. */
export function loadListsButton(label: string, title: string): Child {
  const button = makeButton(
    'mini-btn',
    () => void loadGtasksLists(),
    isLoading.value ? 'Asking Google…' : label,
  );
  button.title = title;
  button.disabled = isLoading.value;
  return [
    button,
    loadError.value && buildElement('p', { class: 'name-error', role: 'alert' }, loadError.value),
  ];
}
