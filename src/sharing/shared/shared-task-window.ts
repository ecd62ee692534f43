import './shared-task.css';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { computed } from '#foundation/signals.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import { smallCheckbox } from '#foundation/ui/fields.ts';
import { effect, followedDiv } from '#foundation/ui/parts.ts';
import { configNote } from '#foundation/ui/setting-rows.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import type { SharedTaskData } from '#plan/sharing/shared-data.ts';
import { noteRefusals, showWhatHolds } from '#sharing/people/refusals.ts';
import { renderThreadTabs } from '#tasks/window/item-tabs.ts';
import { deletionLine } from './deletion-line.ts';
import { offerUnsentComments, sharedMentionNames, sharedTaskThread } from './shared-comments.ts';
import { sharedTaskDetails } from './shared-task-fields.ts';

interface SharedTaskSheet {
  label: string;
  head: readonly Child[];
  body: Child;
  /** The element that gets the focus at first. Otherwise the sheet itself does. */
  focus?: HTMLElement;
  onClose?: () => void;
}

/** Opens a sheet about a shared task, and replaces another one. */
export function openSharedTaskSheet({ label, head, ...options }: SharedTaskSheet): () => void {
  const bar = makeDiv('shared-task-head', head);
  const close = openSheet({ kind: 'shared-task-back', head: bar, ...options });
  const sheet = bar.closest<HTMLElement>('[role="dialog"]');
  if (sheet) sheet.ariaLabel = label;
  return close;
}

/** The name of a task. It can take several lines, but a line break is not part of it. */
function nameField(
  titleNow: () => string,
  onChange: (title: string, before: string) => void,
): HTMLTextAreaElement {
  const field = buildElement('textarea', { class: 'cmp-input', rows: 1, 'aria-label': 'Name' });
  let known = '';
  effect(field, () => {
    field.value = known = titleNow();
  });
  field.addEventListener('blur', () => {
    const lines = field.value.split('\n').map((line) => line.trim());
    const typed = lines.filter(Boolean).join(' ');
    if (typed && typed !== known) {
      onChange(typed, known);
      known = typed;
    }
    field.value = known;
  });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    field.blur();
  });
  return field;
}

/** Opens the window of a shared task. It follows changes by others, and the person's rights. */
export function openSharedTaskWindow(engine: ShareEngine, shareId: string, recordId: string): void {
  const find = () => engine.task(shareId, recordId);
  const task = find();
  if (!task) return;
  // If somebody deletes the task, the window goes on with this.
  let last = task.data;
  // What was written here and then refused stays in its field, so that the person can copy it.
  let hasWritten = false;
  const refusedNote = () => (hasWritten ? engine.refusedText(shareId, recordId, 'note') : undefined);
  const dataNow = () => {
    noteRefusals();
    last = computed(() => find()?.data) ?? last;
    return { ...last, note: refusedNote() ?? last.note };
  };

  /** Shows the task as it is if a change was refused, or closes the window if the task is gone. */
  const follow = async (change: Promise<boolean>) => {
    if ((await change) || !done.isConnected) return;
    if (find()) showWhatHolds();
    else close();
  };
  /**
   * Stores what was typed. If the task was deleted, or the person may not write there any more, the window stays, so
   * that they can finish writing.
   */
  const write = async (texts: Partial<SharedTaskData>, seen?: Partial<SharedTaskData>) => {
    if (texts.note !== undefined) hasWritten = find() !== undefined;
    if (await engine.editTask(shareId, recordId, texts, seen)) return;
    if (!find()) last = { ...last, ...texts };
    else if (texts.note === undefined) showWhatHolds();
  };
  const done = smallCheckbox(false, 'Done');
  effect(done, () => {
    done.checked = dataNow().status === 'done';
    done.disabled = !engine.can(shareId, 'complete');
  });
  done.addEventListener('change', () => void follow(engine.setDone(shareId, recordId, done.checked)));
  const name = nameField(
    () => dataNow().title,
    (title, before) => void write({ title }, { title: before }),
  );
  const canEdit = () => engine.can(shareId, 'edit');
  effect(name, () => {
    name.disabled = !canEdit();
  });

  const details = followedDiv('', () => [
    sharedTaskDetails(engine, shareId, {
      data: dataNow(),
      readOnly: !canEdit(),
      showsAssignee: true,
      noteNow() {
        const stored = find()?.data.note;
        // If the task is restored, the field itself puts these words back.
        if (stored === undefined) hasWritten = false;
        return stored === undefined ? undefined : (refusedNote() ?? stored);
      },
      hasRefusedNote: refusedNote() !== undefined,
      set: (changes, seen) => {
        if (changes.note !== undefined) void write(changes, seen);
        else void follow(engine.editTask(shareId, recordId, changes, seen));
      },
    }),
  ]);
  const thread = () => sharedTaskThread(engine, shareId, recordId, () => find()?.data ?? task.data);
  const tabs = renderThreadTabs([details], thread, {
    cls: 'shared-task-tabs',
    names: sharedMentionNames(engine, shareId),
  });
  const hint = followedDiv('', () => {
    if (canEdit()) return [];
    const canSee = engine.can(shareId, 'see');
    return [
      configNote(
        canSee
          ? 'You can view this task. The owner can let you edit.'
          : 'This isn’t shared with you any more.',
      ),
    ];
  });
  const remove = confirmButton({
    label: 'Delete task',
    confirm: 'Yes, delete',
    className: 'confirm-arm is-danger',
    key: `delete-shared:${shareId}:${recordId}`,
    onConfirm() {
      void engine.deleteTask(shareId, recordId);
      close();
    },
  });
  const foot = makeDiv('key-sheet-foot', remove);
  effect(foot, () => {
    foot.hidden = !engine.can(shareId, 'delete');
  });
  let could = canEdit();
  const endFollowing = engine.onChange(() => {
    const isAllowed = canEdit() && !could;
    could = canEdit();
    if (isAllowed && refusedNote() !== undefined) engine.sendRefusedText(shareId, recordId);
  });
  const close = openSharedTaskSheet({
    label: task.data.title,
    head: [done, name],
    body: [deletionLine(engine, shareId, recordId), tabs, hint, foot],
    ...(canEdit() && { focus: name }),
    onClose() {
      endFollowing();
      offerUnsentComments(engine, shareId, recordId, thread());
    },
  });
}
