import { googleSync } from '#cloud/google/sync-engine.ts';
import { type GoogleTaskList, googleTasksClient } from '#cloud/google/tasks-client.ts';
import type { IsoTime } from '#foundation/basic-types.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton } from '#foundation/ui/element.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import { onLeavePage } from '#shell/shell-state.ts';

/** The largest number of lists that Google returns in one answer. */
const mostGiven = 100;

/** The task lists that Google has returned, when they were asked for, and the connection that they belong to. */
interface NamedLists {
  readonly connection: string | undefined;
  readonly at: IsoTime;
  readonly lists: readonly GoogleTaskList[];
}

const named = new Signal<NamedLists | undefined>(undefined);
const isLoading = new Signal(false);
const loadError = new Signal('');

const connection = () => googleSync()?.connection;

// Somebody who comes back to link a list may have made it in Google meanwhile.
onLeavePage(() => {
  named.value = undefined;
});

/** The person's lists in Google Tasks. Undefined until they have been loaded on this page. */
export function googleLists(): readonly GoogleTaskList[] | undefined {
  return named.value?.connection === connection() ? named.value?.lists : undefined;
}

/**
 * Whether a linked list is missing among the loaded ones: it is `gone` from Google, or they are `old` and were loaded
 * before it was last known to be there, at `seenAt`. This can only be told if Google has returned all lists.
 */
export function missingFromLists(listId: string, seenAt: IsoTime): 'gone' | 'old' | undefined {
  const lists = googleLists();
  if (!lists || lists.length >= mostGiven || lists.some(({ id }) => id === listId)) return undefined;
  return (named.value?.at ?? '') > seenAt ? 'gone' : 'old';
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
  const at = new Date().toISOString();
  try {
    const lists = await googleTasksClient().lists();
    named.value = { connection: connection(), at, lists };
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
  if (lists && named.value) named.value = { ...named.value, lists: [...lists, made] };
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
