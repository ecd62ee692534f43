import { googleSync } from '#cloud/google/sync-engine.ts';
import { type GoogleTaskList, googleTasksClient } from '#cloud/google/tasks-client.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton } from '#foundation/ui/element.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';

/** The largest number of lists that Google returns in one answer. */
const mostGiven = 100;

/** The task lists that Google has returned, and the connection that they belong to. */
interface NamedLists {
  readonly connection: string | undefined;
  readonly lists: readonly GoogleTaskList[];
}

const named = new Signal<NamedLists | undefined>(undefined);
const isLoading = new Signal(false);
const loadError = new Signal('');

const connection = () => googleSync()?.connection;

/** The person's lists in Google Tasks. Undefined until they have been loaded. */
export function googleLists(): readonly GoogleTaskList[] | undefined {
  return named.value?.connection === connection() ? named.value?.lists : undefined;
}

/** Whether a list certainly doesn't exist at Google any more. This is only known if Google has returned all lists. */
export function isUnknownList(listId: string): boolean {
  const lists = googleLists();
  return lists !== undefined && lists.length < mostGiven && !lists.some(({ id }) => id === listId);
}

/** The message for a failed request to Google Tasks. */
export function googleProblem(error: unknown): string {
  const said = error instanceof Error ? googleErrorText(error).trim() : '';
  return said || 'Google didn’t answer. If a pop-up was blocked, allow pop-ups for this site and try again.';
}

/** Loads the person's lists from Google Tasks. The person may have to grant access first. */
export async function loadGtasksLists(): Promise<void> {
  if (isLoading.value) return;
  isLoading.value = true;
  loadError.value = '';
  try {
    const lists = await googleTasksClient().lists();
    named.value = { connection: connection(), lists };
    // If access has just been granted, this also loads the person's calendars.
    void googleSync()?.run();
  } catch (error) {
    loadError.value = googleProblem(error);
  }
  isLoading.value = false;
}

/** Creates a list in Google Tasks and adds it to the loaded ones. */
export async function createGoogleList(title: string): Promise<GoogleTaskList> {
  const made = await googleTasksClient().createList(title);
  const lists = googleLists();
  if (lists) named.value = { connection: connection(), lists: [...lists, made] };
  return made;
}

/** The button that loads the lists, with an error message if that has failed. */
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
