import './link-control.css';
import { googleSync } from '#cloud/google/sync-engine.ts';
import type { GoogleTaskList } from '#cloud/google/tasks-client.ts';
import type { BoardKind } from '#foundation/basic-types.ts';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { cutText } from '#foundation/text.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { boardTitleOf } from '#plan/lists/board-reads.ts';
import type { PlanStore } from '#store/plan-store.ts';
import {
  createGoogleList,
  googleLists,
  googleProblem,
  loadGtasksLists,
  loadListsButton,
  missingFromLists,
} from './google-lists.ts';

const makeNew = '+ Create a new list…';

/** The form for a new Google list, and the board that it will be linked to. */
interface NewGoogleList {
  readonly boardId: string;
  title: string;
  readonly problem?: string;
  readonly isMaking?: boolean;
}

const creating = new Signal<NewGoogleList | undefined>(undefined);
/** The id of the board whose deleted Google list is being replaced by another one. */
const replacing = new Signal<string | undefined>(undefined);

/** The address of the connected Google account. */
export function googleAccountChip(store: PlanStore): HTMLElement | undefined {
  const address = store.data.calendar.connectedAs;
  if (!address) return undefined;
  return buildElement(
    'span',
    { class: 'gtl-account', title: 'The Google account Orvane syncs with' },
    buildElement('span', { class: 'gtl-initial', 'aria-hidden': 'true' }, cutText(address, 1).toUpperCase()),
    address,
  );
}

/** The list whose link to Google Tasks is shown. */
interface Link {
  readonly store: PlanStore;
  readonly id: string;
}

/** Syncs a list with its Google list now. */
export function syncGtasksBoard(store: PlanStore, kind: BoardKind, id: string): void {
  const google = googleSync();
  if (google && store.gtaskList(kind, id)) void google.syncBoard(kind, id);
}

function link({ store, id }: Link, googleListId: string | null): void {
  replacing.value = undefined;
  creating.value = undefined;
  googleSync()?.clearMissing('list', id);
  store.setGtaskList('list', id, googleListId);
  syncGtasksBoard(store, 'list', id);
}

function openNewList({ store, id }: Link): void {
  creating.value = { boardId: id, title: boardTitleOf(store.data, id) };
}

// The form whose field has already been focused. This happens once per form, not at each redraw.
let focusedForm: NewGoogleList | undefined;

function takeFocus(form: NewGoogleList, field: HTMLElement): void {
  if (form.isMaking || form === focusedForm) return;
  queueMicrotask(() => {
    if (!field.isConnected) return;
    focusedForm = form;
    field.focus();
  });
}

function newListForm(control: Link, form: NewGoogleList): Child {
  const name = textInput('', form.title);
  name.ariaLabel = 'Name of the new Google list';
  name.addEventListener('input', () => {
    form.title = name.value;
  });
  const make = async () => {
    const title = name.value.trim();
    if (!title) {
      name.focus();
      return;
    }
    creating.value = { boardId: form.boardId, title, isMaking: true };
    try {
      link(control, (await createGoogleList(title)).id);
    } catch (error) {
      creating.value = { boardId: form.boardId, title, problem: googleProblem(error) };
    }
  };
  name.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    void make();
  });
  const close = () => {
    creating.value = undefined;
  };
  const button = makeButton(
    'mini-btn is-main',
    () => void make(),
    form.isMaking ? 'Creating…' : 'Create list',
  );
  button.disabled = form.isMaking ?? false;
  name.disabled = button.disabled;
  takeFocus(form, name);
  return [
    makeDiv('gtl-line wrap-row', name, button, makeButton('mini-btn', close, 'Cancel')),
    form.problem && buildElement('p', { class: 'name-error', role: 'alert' }, form.problem),
  ];
}

/** The choices if the Google list was deleted. */
function missingList(control: Link): Child {
  const { id } = control;
  const withLists = (then: () => void) => {
    then();
    void loadGtasksLists();
  };
  const choose = () => {
    replacing.value = id;
  };
  return [
    buildElement('p', { class: 'gtl-said' }, 'Orvane can’t find the Google list this was syncing with.'),
    makeDiv(
      'gtl-line wrap-row',
      makeButton('mini-btn', () => withLists(choose), 'Choose a new list'),
      makeButton('mini-btn', () => withLists(() => openNewList(control)), 'Create a new list'),
      makeButton('mini-btn', () => link(control, null), 'Disconnect'),
    ),
  ];
}

/** The Google lists to choose from: those to which no list is linked yet, and the one with the id `own`. */
function choicesAmong(
  store: PlanStore,
  lists: readonly GoogleTaskList[],
  own?: string | null,
): { id: string; label: string }[] {
  const linked = new Set(store.linkedGtaskBoards().map(({ listId }) => listId));
  const free = lists.filter(({ id }) => id === own || !linked.has(id));
  return free.map(({ id, title }) => ({ id, label: title }));
}

/** Whether the linked Google list is missing among the loaded ones. */
function missingLinked({ store, id }: Link, linked: string | null): ReturnType<typeof missingFromLists> {
  const { gtaskLinkedAt, gtaskSyncedAt } = recordById(store.data.lists, id) ?? {};
  const [seenAt = ''] = [gtaskLinkedAt ?? '', gtaskSyncedAt ?? ''].sort().reverse();
  return linked ? missingFromLists(linked, seenAt) : undefined;
}

/** The menu of Google lists, or the button that loads them. */
function listChoice(control: Link, linked: string | null): Child {
  const lists = googleLists();
  if (!lists || missingLinked(control, linked) === 'old') {
    return loadListsButton(
      linked ? 'Change list…' : 'Pick a list…',
      linked
        ? 'Lists your Google task lists, to switch to another or stop syncing'
        : 'Signs in to Google if you are not already, then lists your task lists',
    );
  }
  const choices = [
    { id: '', label: 'Not synced' },
    ...choicesAmong(control.store, lists, control.store.gtaskList('list', control.id)),
    { id: makeNew, label: makeNew },
  ];
  const select = selectControl('Google Tasks list', linked ?? '', choices, (picked) => {
    if (picked === makeNew) openNewList(control);
    else link(control, picked || null);
  });
  // A short menu would turn into buttons, and its last entry is no real choice.
  select.dataset.keepSelect = '';
  return select;
}

/** The sync state of a linked list. */
function linkedState(control: Link): Child {
  const { store, id } = control;
  const google = googleSync();
  const syncedAt = store.gtaskSyncedAt('list', id);
  const last = syncedAt ? `Last synced ${relativeDay(dateKeyOf(syncedAt))}` : 'Never synced';
  const isSyncing = google?.isSyncing('list', id) ?? false;
  const sync = makeButton(
    'mini-btn',
    () => syncGtasksBoard(store, 'list', id),
    isSyncing ? 'Syncing…' : 'Sync now',
  );
  sync.disabled = isSyncing;
  sync.title = syncedAt
    ? `${last}. Orvane also syncs this on its own every few minutes while it is open.`
    : 'Never synced. The first one reads the whole list.';
  return [
    sync,
    makeSpan('gtl-said', last),
    confirmButton({
      label: 'Disconnect',
      confirm: 'Disconnect',
      key: `gtasks:${id}`,
      title: 'Stops syncing with this Google list. Your tasks stay here and in Google.',
      onConfirm: () => link(control, null),
    }),
  ];
}

function linkParts(control: Link): Child {
  const { store, id } = control;
  const linked = store.gtaskList('list', id);
  const form = creating.value?.boardId === id ? creating.value : undefined;
  const isReplacing = replacing.value === id;
  if (form) return newListForm(control, form);
  if (isReplacing) {
    const cancel = () => {
      replacing.value = undefined;
    };
    return makeDiv('gtl-line wrap-row', listChoice(control, null), makeButton('mini-btn', cancel, 'Cancel'));
  }
  const isMissing = googleSync()?.listMissing('list', id) || missingLinked(control, linked) === 'gone';
  if (linked && isMissing) return missingList(control);
  const said = googleSync()?.saidAbout('list', id);
  return [
    makeDiv('gtl-line wrap-row', listChoice(control, linked), linked && linkedState(control)),
    said && buildElement('p', { class: 'gtl-said', role: 'status' }, said),
  ];
}

/**
 * The control that keeps the tasks of a list in sync with a list in Google Tasks. With `account`, it also shows the
 * Google account.
 */
export function gtasksLinkControl(
  store: PlanStore,
  kind: BoardKind,
  id: string,
  { account = true } = {},
): HTMLElement {
  if (kind !== 'list') {
    const text = 'Only lists can be kept in step with Google Tasks. Link one in its own settings.';
    return makeDiv('gtl', buildElement('p', { class: 'gtl-said' }, text));
  }
  const isLinked = store.gtaskList(kind, id) !== null;
  return makeDiv('gtl', account && isLinked && googleAccountChip(store), linkParts({ store, id }));
}

/** Chooses a Google list for a list that hasn't been created yet. */
export function gtasksListPicker(
  store: PlanStore,
  picked: string | undefined,
  onPick: (googleListId: string | undefined) => void,
): HTMLElement {
  const lists = googleLists();
  if (!lists) {
    const title = 'Signs in to Google if you are not already, then lists your task lists';
    return makeDiv('gtl', loadListsButton('Pick a list…', title));
  }
  const choices = [{ id: '', label: 'Not synced' }, ...choicesAmong(store, lists)];
  return makeDiv(
    'gtl',
    selectControl('Sync with Google Tasks list', picked ?? '', choices, (id) => onPick(id || undefined)),
  );
}
