import { Signal } from '#foundation/signals.ts';
import { foldSpaces } from '#foundation/text.ts';
import { makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import { addNewTask } from './add-new-item.ts';
import { type NewItem, readTitle } from './new-item.ts';

/** A task that was added with others, and how its line was understood. */
export interface AddedLine {
  task: Task;
  line: SmartAddResult;
}

// "- Milk", "• Milk", "1. Milk", "[ ] Milk"
const listMark = /^(?:[-–*•☐]\s+|\d+[.)]\s+)?(?:\[ ?\]\s+)?/;

const linesIn = (text: string) =>
  text
    .split('\n')
    .map((line) => foldSpaces(line).replace(listMark, ''))
    .filter(Boolean);

/** Adds a task for each line, with what was chosen in the sheet, as one step to undo. */
export function addTaskPerLine(item: NewItem, lines: readonly string[]): AddedLine[] {
  const { store, typed } = item;
  return store.batch(`Added ${lines.length} tasks`, () =>
    lines.map((title) => {
      item.typed = { ...typed, title };
      const line = readTitle(item);
      return { task: addNewTask(item), line };
    }),
  );
}

/** Offers to make each of several pasted lines a task of its own, because a title has only one line. */
export class PastedLines {
  readonly element = makeDiv('newitem-draft');
  readonly #item: NewItem;
  readonly #addEach: (lines: readonly string[]) => void;
  readonly #pasted = new Signal('');
  #title = '';

  constructor(item: NewItem, addEach: (lines: readonly string[]) => void) {
    this.#item = item;
    this.#addEach = addEach;
  }

  /** The text of the title as a single line. Its lines are offered until the person changes it. */
  fold(text: string): string {
    const title = text.includes('\n') ? foldSpaces(text) : text;
    if (title !== text) this.#pasted.value = text;
    else if (foldSpaces(text) !== this.#title) this.#pasted.value = '';
    this.#title = foldSpaces(title);
    return title;
  }

  draw(): void {
    const lines = linesIn(this.#pasted.value);
    const { kind, task } = this.#item;
    // Attached files belong to a single task.
    this.element.hidden = lines.length < 2 || kind !== 'task' || task.files.length > 0;
    const addEach = makeButton('newitem-adder', () => this.#addEach(lines), `Make ${lines.length} tasks`);
    setChildren(this.element, makeSpan('', `${lines.length} lines were pasted`), addEach);
  }
}
