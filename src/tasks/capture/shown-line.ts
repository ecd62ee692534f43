import { Trigger, track } from '#foundation/signals.ts';
import type { UnderstoodPiece } from '#plan/typing/phrase-passes.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import type { CreateKind } from '#shell/openers.ts';
import { type NewItem, readTitle } from './new-item.ts';

/** Kinds whose title is interpreted while it is typed. */
export const readKinds: ReadonlySet<CreateKind> = new Set(['task', 'event']);

/** The parts of an interpreted line that the sheet shows, for comparing. */
function shownOf({ title: _, destination, ...fields }: SmartAddResult): string {
  return JSON.stringify([fields, destination?.id]);
}

/**
 * The title of a new item as it is understood while it is typed. What is drawn from it is only redrawn when the meaning
 * changes, not at each keystroke.
 */
export class ShownLine {
  readonly #item: NewItem;
  readonly #changes = new Trigger();
  #shown = '';

  constructor(item: NewItem) {
    this.#item = item;
  }

  /** Interprets the title for a part that is being drawn. */
  read(): SmartAddResult {
    track(this.#changes);
    const line = readTitle(this.#item);
    this.#shown = shownOf(line);
    return line;
  }

  /** What was understood of the title, for a part that shows it beside the fields. */
  readPieces(): readonly UnderstoodPiece[] {
    const { destination, understood } = this.read();
    const { kind, task, event } = this.#item;
    const hasDay = event.place !== undefined || (kind === 'task' && task.day !== undefined);
    // The list already shows in the fields. A typed time only stands for today if no other day is given.
    return understood.filter(({ label, from }) => label !== destination?.name && (from !== '' || !hasDay));
  }

  /** Sets the current title. */
  write(title: string): void {
    Object.assign(this.#item.typed, { title, titleAt: Date.now() });
    if (!readKinds.has(this.#item.kind)) return;
    if (shownOf(readTitle(this.#item)) !== this.#shown) this.#changes.note();
  }
}
