import './quick-add-dialog.css';
import type { BoardRef, DayKey } from '#foundation/basic-types.ts';
import { cutText } from '#foundation/text.ts';
import { buildElement, type Child, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import type { NewItemOptions } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { repeatChip } from '#tasks/pickers/repeat-picker.ts';
import { ringLine } from '#tasks/pickers/ring-line.ts';
import { buildWherePickers } from '#tasks/pickers/where-pickers.ts';
import { settledField } from '#tasks/settled-field.ts';
import { addNewHabit, addNewTask } from './add-new-item.ts';
import { NEW_LABEL } from './create-kinds.ts';
import { clearQuickAddDraft, draftOwner, readQuickAddDraft, saveQuickAddDraft } from './drafts.ts';
import { bindEnterAction } from './enter-key.ts';
import { fieldRow } from './field-row.ts';
import { chooseRepeat, chooseTime, type NewItem, newItem, newTaskListId } from './new-item.ts';
import { plannedTask, ringOfNewTask } from './planned-task.ts';
import { ShownLine } from './shown-line.ts';
import { showUnderstood } from './understood-chips.ts';

/** A request from a part of the page to add a task, note or habit. */
export interface QuickAddRequest {
  kind: 'task' | 'note' | 'habit';
  /** The place for the new item. */
  defaults: { listId?: string | undefined; day?: DayKey | null | undefined; board?: BoardRef | undefined };
  /** Creates the item at the place that has requested it. */
  onAdd: (title: string, body?: string) => void;
}

const longestTitle = 80;

const texts = {
  task: { rows: 3, label: 'Details', placeholder: 'Details…' },
  note: { rows: 5, label: 'Note', placeholder: 'Write the note…' },
} as const;

/** The fields for the day, time, repeat rule and list of a new task. */
function taskRows(item: NewItem, line: SmartAddResult): Child[] {
  const { store, task } = item;
  const listId = newTaskListId(item, line) ?? store.taskHome().id;
  const planned = plannedTask(item, line, listId);
  const { scheduledFor: day, repeat: value } = planned;
  const date = settledField('date', day, 'Date', (picked) => {
    task.day = picked;
  });
  const time = settledField('time', task.time ?? line.scheduledStart, 'Time', (picked) =>
    chooseTime(task, line, picked ?? undefined),
  );
  const repeat = repeatChip(
    {
      value,
      set: (rule) => chooseRepeat(task, rule, day),
    },
    day,
  );
  const { where } = buildWherePickers(store, {
    listId,
    onChange: (picked) => {
      task.listId = picked;
    },
  });
  const ring = ringLine(store, ringOfNewTask(store.data, planned));
  return [fieldRow('Date', date), fieldRow('Time', time, repeat, ring), fieldRow('Where', where)];
}

function habitRow({ store, options, habit }: NewItem): HTMLElement {
  const { board } = options;
  const { where } = buildWherePickers(store, {
    listId: habit.listId ?? (board?.kind === 'list' ? board.id : ''),
    forHabit: true,
    onChange: (picked) => {
      habit.listId = picked;
    },
  });
  return fieldRow('Where', where);
}

/** The initial content of the dialog. */
function requestedItem(store: PlanStore, kind: QuickAddRequest['kind'], request: QuickAddRequest): NewItem {
  const { defaults, onAdd } = request;
  const { listId, day, board } = defaults;
  const options: NewItemOptions = {
    kind,
    board: listId ? { kind: 'list', id: listId } : board,
    ...(day !== undefined && { day }),
    make: (title) => onAdd(title),
    toast: () => {},
  };
  return newItem(store, options, '');
}

class QuickAddDialog {
  readonly #request: QuickAddRequest;
  readonly #kind: QuickAddRequest['kind'];
  readonly #item: NewItem;
  readonly #line: ShownLine;
  readonly #owner = draftOwner();
  #isOver = false;

  readonly #title = buildElement('input', {
    class: 'cmp-input quick-add-title',
    type: 'text',
    placeholder: 'Title',
    'aria-label': 'Title',
    autocomplete: 'off',
    spellcheck: true,
  });
  /** The text of a note, or the details of a task. */
  readonly #text: HTMLTextAreaElement | undefined;
  readonly #chips = makeDiv('newitem-chips');
  readonly #rows = makeDiv('quick-add-rows');
  readonly close: () => void;

  constructor(store: PlanStore, request: QuickAddRequest, onClose: () => void) {
    this.#request = request;
    this.#kind = request.kind === 'task' || request.kind === 'note' ? request.kind : 'habit';
    this.#item = requestedItem(store, this.#kind, request);
    this.#line = new ShownLine(this.#item);
    const draft = readQuickAddDraft(this.#kind);
    this.#item.typed.title = this.#title.value = draft?.title ?? '';
    if (this.#kind !== 'habit') {
      const { rows, placeholder, label } = texts[this.#kind];
      const value = draft?.text;
      const attributes = { class: 'cmp-input newitem-text', rows, placeholder, 'aria-label': label, value };
      this.#text = buildElement('textarea', attributes);
    }
    this.close = openSheet({
      kind: 'quick-add-back',
      head: buildElement('h2', null, NEW_LABEL[this.#kind]),
      body: this.#content(),
      focus: this.#title,
      onClose: () => {
        if (!this.#isOver) this.#keepDraft();
        onClose();
      },
    });
    // A draft gives way to the first letter.
    this.#title.select();
    if (this.#kind === 'note') return;
    effect(this.#chips, () => this.#drawChips());
    effect(this.#rows, () => {
      const rows = this.#kind === 'task' ? taskRows(this.#item, this.#line.read()) : habitRow(this.#item);
      setChildren(this.#rows, rows);
    });
  }

  #content(): HTMLElement {
    this.#title.addEventListener('input', () => this.#line.write(this.#title.value));
    const text = this.#text;
    const goOn = () => (this.#kind === 'note' && text ? text.focus() : this.#add());
    bindEnterAction(this.#title, goOn, ({ ctrlKey, metaKey }) => !ctrlKey && !metaKey);
    if (text) {
      takeEscape(text, () => {
        this.#title.focus();
        return true;
      });
    }
    const content = makeDiv(
      'quick-add',
      this.#title,
      this.#chips,
      text,
      this.#rows,
      makeDiv(
        'key-sheet-foot',
        makeButton('mini-btn', () => this.#finish(), 'Cancel'),
        makeButton('mini-btn is-main', () => this.#add(), 'Add'),
      ),
    );
    bindEnterAction(
      content,
      () => this.#add(),
      (event) => event.ctrlKey || event.metaKey,
    );
    return content;
  }

  #drawChips(): void {
    const item = this.#item;
    if (this.#kind !== 'task') return;
    const keepWords = (words: string) => {
      item.keptWords = [...item.keptWords, words];
      trackEvent('quick_add_kept_text');
      this.#title.focus();
    };
    const typed = this.#line.read().understood.filter(({ from }) => from !== '');
    showUnderstood(this.#chips, typed, keepWords);
  }

  #add(): void {
    if (this.#isOver) return;
    const item = this.#item;
    const body = this.#text?.value.trim() ?? '';
    const [firstLine = ''] = body.split('\n', 1);
    const title = item.typed.title.trim() || (this.#kind === 'note' ? cutText(firstLine, longestTitle) : '');
    if (!title) {
      this.#title.focus();
      return;
    }
    const { onAdd } = this.#request;
    if (this.#kind === 'note') item.store.batch('Added a note', () => onAdd(title, body || undefined));
    else if (this.#kind === 'habit') addNewHabit(item);
    else {
      item.typed.description = body;
      addNewTask(item);
    }
    this.#finish();
  }

  #keepDraft(): void {
    if (draftOwner() !== this.#owner) return;
    const typed = { kind: this.#kind, title: this.#title.value, text: this.#text?.value ?? '' };
    if (typed.title.trim() || typed.text.trim()) saveQuickAddDraft(typed);
    else this.#forgetDraft();
  }

  /** Deletes the draft, unless it belongs to another kind and was not offered here. */
  #forgetDraft(): void {
    if (readQuickAddDraft(this.#kind)) clearQuickAddDraft();
  }

  #finish(): void {
    this.#isOver = true;
    this.#forgetDraft();
    this.close();
  }
}

/** Opens the small dialog for adding an item. Returns the function that closes it. */
export function openQuickAddDialog(
  store: PlanStore,
  request: QuickAddRequest,
  onClose: () => void,
): () => void {
  return new QuickAddDialog(store, request, onClose).close;
}
