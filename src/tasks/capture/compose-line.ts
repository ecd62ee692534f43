import './compose-line.css';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import { offerWordsBack, onFieldLeft } from '#foundation/ui/fields.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { listIdOfBoard } from '#plan/lists/owned-lists.ts';
import { readTypePrefix } from '#plan/typing/type-letters.ts';
import type { NewItemOptions } from '#shell/openers.ts';
import { afterFocusMoved } from '#shell/typing.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openNew } from './create-sheet.ts';
import { clearCaptureDraft, isPageClosing, readCaptureDraft, saveCaptureDraft } from './drafts.ts';
import { bindEnterAction } from './enter-key.ts';
import { addPlainTask, addTypedTask, tellTaskAdded } from './typed-task.ts';

/** Where a compose line is, and what happens after it has added a task. */
export interface ComposeLineOptions extends Pick<NewItemOptions, 'board' | 'toast'> {
  /** Identifies the line if a page has several. */
  key?: string;
  /** Called with the id of each added task. */
  after?: (taskId: string) => void;
  /** Shows no toast about the added task. */
  quiet?: boolean;
}

const lineClass = 'compose-line';

/** A line in which tasks can be added one after the other. */
export function renderTaskComposeLine(store: PlanStore, options: ComposeLineOptions): HTMLElement {
  const { board, key, toast, after, quiet } = options;
  const listId = board && listIdOfBoard(store.data, board);
  // The words for days in a line that was left for the night mean those of the evening.
  const lastTyped = ownSignal('last typed', { at: Date.now() }).value;

  const field = buildElement('input', {
    class: 'compose-field',
    type: 'text',
    placeholder: 'Add a task',
    'aria-label': 'Add a task',
    autocomplete: 'off',
    spellcheck: true,
    enterKeyHint: 'done',
    onInput: () => {
      lastTyped.at = Date.now();
    },
  });
  // The field may have been replaced by a redraw.
  const fieldNow = () => {
    const lines = [...document.querySelectorAll<HTMLElement>(`.${lineClass}`)];
    const line = lines.find(({ dataset }) => dataset.k === key);
    return field.isConnected ? field : (line?.querySelector('input') ?? field);
  };
  const take = () => {
    const text = field.value;
    field.value = '';
    return text;
  };

  const openSheet = (sheet: Pick<NewItemOptions, 'kind' | 'title' | 'make'>) => {
    field.blur();
    openNew(store, { ...sheet, order: [sheet.kind], board, toast });
  };
  const openDetails = () => {
    const title = take();
    // Only a plain task is created here, because the sheet has already interpreted the line.
    const make = (name: string) => after?.(addPlainTask(store, name, listId));
    openSheet({ kind: 'task', title, ...(after && { make }) });
  };

  const add = () => {
    if (!field.value.trim()) return;
    const typed = take();
    const prefix = readTypePrefix(store.data, typed);
    if (prefix && prefix.kind !== 'task') {
      openSheet({ kind: prefix.kind, title: prefix.rest });
      return;
    }
    const text = (prefix?.rest ?? typed).trim();
    if (!text) return;
    const id = store.batch('Added a task', () => {
      const added = addTypedTask(store, text, listId, lastTyped.at);
      after?.(added);
      return added;
    });
    if (!quiet) tellTaskAdded(store, toast, id, listId);
  };

  bindEnterAction(field, add, (event) => !event.shiftKey);
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !event.shiftKey || event.isComposing) return;
    event.preventDefault();
    openDetails();
  });
  /** Calls `goOn` once, when the person comes back to the page. Returns what ends the waiting. */
  const onReturn = (goOn: (line: HTMLInputElement) => void): AbortController => {
    const back = new AbortController();
    const look = () => {
      if (document.visibilityState !== 'visible') return;
      back.abort();
      if (fieldNow().isConnected) goOn(fieldNow());
    };
    document.addEventListener('visibilitychange', look, back);
    return back;
  };
  /**
   * Stores the text as a draft while the page is hidden, because it may be half a line that the person goes on with. It
   * is added when the page is closed.
   */
  const keep = () => {
    const title = field.value;
    if (!title.trim()) return;
    if (isPageClosing()) {
      add();
      return;
    }
    const titleAt = lastTyped.at;
    const earlier = readCaptureDraft();
    const isKept = () => readCaptureDraft()?.titleAt === titleAt;
    const drop = () => {
      if (earlier) saveCaptureDraft(earlier);
      else clearCaptureDraft();
    };
    saveCaptureDraft({
      kind: 'task',
      title,
      titleAt,
      noteHtml: '',
      noteText: '',
      description: '',
      isOpen: true,
    });
    const back = onReturn((line) => {
      // Another tab may have added it since.
      if (!['', title].includes(line.value) || !isKept()) return;
      line.value = title;
      drop();
    });
    const addAfterAll = () => {
      back.abort();
      if (isKept()) drop();
      add();
    };
    // This comes before the listener that saves the plan.
    for (const event of ['beforeunload', 'pagehide'])
      window.addEventListener(event, addAfterAll, { capture: true, signal: back.signal });
  };
  const leave = () => {
    const line = fieldNow();
    // The person may already be writing here again. When a tablet is turned, a redraw has replaced the field.
    if (document.activeElement !== line) add();
    else if (line !== field) line.value = take() + line.value;
  };
  // The element that takes the focus is handled first.
  onFieldLeft(field, () => afterFocusMoved(leave, keep));
  takeEscape(field, () => {
    const words = take();
    const bringBack = () => {
      const line = fieldNow();
      line.value = words + line.value;
      line.focus();
    };
    if (words.trim()) offerWordsBack(field, bringBack);
    return words !== '';
  });

  const more = makeButton('icon-btn compose-more', openDetails, '⌄');
  more.title = 'More details';
  more.ariaLabel = 'Add with more details';
  // Keeps the focus in the field. Leaving it would add its text.
  more.addEventListener('mousedown', (event) => event.preventDefault());
  return buildElement(
    'div',
    { class: lineClass, dataset: { k: key } },
    buildIcon(iconPaths.plus, 16),
    field,
    more,
  );
}
