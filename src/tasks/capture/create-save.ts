import { minutesOf, padClock, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { afterToasts } from '#foundation/ui/toasts.ts';
import { addMinutesToClock } from '#plan/calendar/event-form.ts';
import { type NamedKind, nameTaken, nameTakenMessage } from '#plan/document/names.ts';
import { thingInSpace } from '#plan/lists/spaces.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import { type CreateKind, openScreen } from '#shell/openers.ts';
import { cells } from '#shell/shell-state.ts';
import type { AttachmentTarget } from '#tasks/task-parts.ts';
import { addNewGoal, addNewHabit, addNewNote, addNewPillar, addNewTask } from './add-new-item.ts';
import { captureParts } from './capture-parts.ts';
import { type NewItem, newGoalPillarId } from './new-item.ts';
import { saveEvent } from './save-event.ts';
import { goTo, type SavingSheet } from './saving-sheet.ts';
import { tellTaskAdded } from './typed-task.ts';

type Save = (sheet: SavingSheet, thenOpen: boolean) => void | Promise<void>;

const zoneStart = '09:00';
const zoneMinutes = 120;
const latestZoneEnd = 23 * 60 + 45;

/** Opens the new item if requested. Otherwise shows a toast that it was added, with a button that opens it. */
function openOrTell(
  { store, options: { toast } }: NewItem,
  text: string,
  [kind, id]: ['habits' | 'goals' | 'notes', string],
  open: () => void,
  thenOpen: boolean,
): void {
  const isThere = () => recordById<{ id: string }>(store.data[kind], id) !== undefined;
  if (thenOpen) open();
  else toast(text, 'Open it', open, isThere);
}

/** Stores the files of a new item. Returns whether all of them are there: if not, a message says why. */
async function storeFiles(
  { store }: NewItem,
  target: AttachmentTarget,
  files: readonly File[],
): Promise<boolean> {
  if (!files.length) return true;
  await captureParts.attachFiles(store, target, files);
  const { tasks, notes } = store.data;
  const item = target.kind === 'task' ? recordById(tasks, target.id) : recordById(notes, target.id);
  return item?.attachments?.length === files.length;
}

/** Tells that an item was added. The reason why a file was refused can be read before that. */
function tellAfterFiles(areStored: boolean, tell: () => void): void {
  if (areStored) tell();
  else afterToasts(tell);
}

const saveTask: Save = (sheet, thenOpen) => {
  const { item } = sheet;
  const { store, task, typed } = item;
  const { id } = addNewTask(item);
  const storing = storeFiles(item, { kind: 'task', id }, task.files);
  sheet.finish();
  if (!thenOpen) {
    const tell = () => tellTaskAdded(store, item.options.toast, id, task.ownListId);
    if (!task.files.length) tell();
    else void storing.then((areStored) => tellAfterFiles(areStored, tell));
    return;
  }
  openScreen('openTaskWindow', store, id, { isNew: true });
  // An untitled task is named "New task", so the title is opened for editing.
  if (!typed.title.trim()) document.querySelector<HTMLElement>('.tw .tw-title')?.click();
};

const saveHabit: Save = (sheet, thenOpen) => {
  const { item } = sheet;
  const { store } = item;
  const { id } = addNewHabit(item);
  sheet.finish();
  const open = () => openScreen('openHabitWindow', store, id, { isNew: thenOpen });
  openOrTell(item, 'Habit added', ['habits', id], open, thenOpen);
};

const saveGoal: Save = (sheet, thenOpen) => {
  const { item } = sheet;
  const { store, typed, goal } = item;
  if (!newGoalPillarId(store, goal)) {
    sheet.say('Pick a pillar first.');
    return;
  }
  const { id } = addNewGoal(store, typed.title.trim(), goal);
  sheet.finish();
  const open = () => openScreen('openGoalPopover', store, id);
  openOrTell(item, 'Goal added', ['goals', id], open, thenOpen);
};

const saveNote: Save = async (sheet, thenOpen) => {
  const { item } = sheet;
  const { store, note } = item;
  captureParts.flushRichSave(item.noteKey);
  const added = addNewNote(item);
  const { id } = added;
  sheet.settle();
  if (note.files.length) sheet.setBusy('Saving…');
  let areStored = false;
  try {
    areStored = await storeFiles(item, { kind: 'note', id }, note.files);
  } finally {
    sheet.finish();
  }
  const open = () => openScreen('openNote', store, id);
  const text = thingInSpace(store.data, { note: added }) ? 'Note added' : 'Note added outside this space';
  tellAfterFiles(areStored || thenOpen, () => openOrTell(item, text, ['notes', id], open, thenOpen));
};

const savePillar: Save = (sheet) => {
  const { item } = sheet;
  const { store, options } = item;
  const title = item.typed.title.trim();
  addNewPillar(store, title);
  if (!sheet.resumeGoal()) sheet.finish();
  options.toast(`${title} added`);
};

/** Shows a message if the name is taken, and returns whether it is. */
function isRefused(sheet: SavingSheet, kind: NamedKind): boolean {
  const { item } = sheet;
  const { title } = item.typed;
  const isTaken = nameTaken(item.store.data, kind, title);
  if (isTaken) sheet.say(nameTakenMessage(kind, title));
  return isTaken;
}

// The list itself is created on the page for new lists.
const saveList: Save = (sheet) => {
  if (isRefused(sheet, 'board')) return;
  const { item } = sheet;
  sheet.finish();
  openScreen('presetNewListName', item.typed.title.trim());
  goTo(item, ['newboard']);
};

const saveView: Save = (sheet) => {
  if (isRefused(sheet, 'view')) return;
  const { item } = sheet;
  const { id } = item.store.batch('Added a view', () => item.store.addDashboard(item.typed.title.trim()));
  cells.newPageMarks.add(id);
  sheet.finish();
  goTo(item, ['views', id]);
};

const saveFolder: Save = (sheet) => {
  const { item } = sheet;
  const { id } = item.store.batch('Added a folder', () => item.store.addBoardFolder(item.typed.title.trim()));
  sheet.finish();
  goTo(item, ['folder', id]);
};

const saveNotebook: Save = (sheet) => {
  const { item } = sheet;
  const notebook = item.store.batch('Added a notebook', () => item.store.addNotepad(item.typed.title.trim()));
  sheet.finish();
  goTo(item, notebookRoute(notebook));
};

/** Opens the editor for dedicated zones with the values that are known so far. */
const saveZone: Save = (sheet) => {
  const { item } = sheet;
  const { store, options } = item;
  const { slot } = options;
  const start = slot?.start ?? zoneStart;
  const end = addMinutesToClock(start, slot?.lengthMin ?? zoneMinutes);
  const seed = {
    name: item.typed.title.trim(),
    date: slot?.date ?? todayKey(),
    start,
    end: padClock(Math.min(latestZoneEnd, minutesOf(end))),
  };
  sheet.leave();
  openScreen('openZoneEditor', store, { seed });
};

const saveLink: Save = (sheet) => {
  const { item } = sheet;
  sheet.leave();
  item.options.openLinks?.();
};

const saves: Readonly<Record<CreateKind, Save>> = {
  task: saveTask,
  event: saveEvent,
  note: saveNote,
  habit: saveHabit,
  goal: saveGoal,
  pillar: savePillar,
  list: saveList,
  view: saveView,
  folder: saveFolder,
  notebook: saveNotebook,
  zone: saveZone,
  link: saveLink,
};

const openWithoutTitle: ReadonlySet<CreateKind> = new Set(['task', 'event', 'note']);
const nameless: ReadonlySet<CreateKind> = new Set(['zone', 'link']);

/** Whether the sheet contains enough to add an item. */
export function canSave({ kind, typed, note }: NewItem, thenOpen: boolean): boolean {
  if (typed.title.trim() || nameless.has(kind)) return true;
  if (kind === 'note' && (typed.text.trim() || note.sketch)) return true;
  return thenOpen && openWithoutTitle.has(kind);
}

/**
 * Adds the item from the sheet, and then opens it if requested. Some kinds are created on another screen, which is
 * opened instead.
 */
export async function saveNewItem(
  sheet: SavingSheet,
  thenOpen: boolean,
  kind: CreateKind = sheet.item.kind,
): Promise<void> {
  sheet.say('');
  await saves[kind](sheet, thenOpen);
}
