import { Changes, noteRead } from '#foundation/reads.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import type { CreateKind } from '#shell/openers.ts';
import { type NewItem, readTitle } from './new-item.ts';

/** Kinds whose title is read while it is typed. */
export const readKinds: ReadonlySet<CreateKind> = new Set(['task', 'event']);

/** What of a typed line is shown beside it. */
function shownOf(line: SmartAddResult): string {
  const { understood, scheduledFor, scheduledStart, estimateMin, destination, remind, impact, repeat } = line;
  const fields = [scheduledFor, scheduledStart, estimateMin, destination?.id, remind, impact, repeat];
  return JSON.stringify([understood, fields]);
}

/**
 * What the title of a new thing says while it is typed. What is drawn from it is drawn again when the title says something
 * else, and not at each letter.
 */
export class ShownLine {
  readonly #item: NewItem;
  readonly #changes = new Changes();
  #shown = '';

  constructor(item: NewItem) {
    this.#item = item;
  }

  /** Reads it for something that is being drawn. */
  read(): SmartAddResult {
    noteRead(this.#changes);
    const line = readTitle(this.#item);
    this.#shown = shownOf(line);
    return line;
  }

  /** Takes the title as it is now. */
  write(title: string): void {
    this.#item.typed.title = title;
    if (!readKinds.has(this.#item.kind)) return;
    if (shownOf(readTitle(this.#item)) !== this.#shown) this.#changes.note();
  }
}
