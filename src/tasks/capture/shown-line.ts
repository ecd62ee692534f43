import { ChangeSignal, noteRead } from '#foundation/reads.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import type { CreateKind } from '#shell/openers.ts';
import { type NewItem, readTitle } from './new-item.ts';

/** Kinds whose title is interpreted while it is typed. */
export const readKinds: ReadonlySet<CreateKind> = new Set(['task', 'event']);

/** The parts of an interpreted line that the sheet shows, for comparing. */
function shownOf(line: SmartAddResult): string {
  const { understood, scheduledFor, scheduledStart, estimateMin, destination, remind, impact, repeat } = line;
  const fields = [scheduledFor, scheduledStart, estimateMin, destination?.id, remind, impact, repeat];
  return JSON.stringify([understood, fields]);
}

/**
 * The title of a new item as it is understood while it is typed. What is drawn from it is only redrawn when the meaning
 * changes, not at each keystroke.
 */
export class ShownLine {
  readonly #item: NewItem;
  readonly #changes = new ChangeSignal();
  #shown = '';

  constructor(item: NewItem) {
    this.#item = item;
  }

  /** Interprets the title for a part that is being drawn. */
  read(): SmartAddResult {
    noteRead(this.#changes);
    const line = readTitle(this.#item);
    this.#shown = shownOf(line);
    return line;
  }

  /** Sets the current title. */
  write(title: string): void {
    Object.assign(this.#item.typed, { title, titleAt: Date.now() });
    if (!readKinds.has(this.#item.kind)) return;
    if (shownOf(readTitle(this.#item)) !== this.#shown) this.#changes.note();
  }
}
