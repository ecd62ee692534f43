import type { BoardKind, DayKey } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** Collections of a plan whose records have an id. */
type Identified = {
  [Key in keyof PlanDocument]-?: NonNullable<PlanDocument[Key]> extends { id: string }[] ? Key : never;
}[keyof PlanDocument];

const days: readonly DayKey[] = ['2026-03-02', '2026-03-04', '2026-03-05', '2026-04-30'];
const texts = ['Milk', 'Bread #home', 'milk ', '', '€ “é” 🎈'];

/**
 * Picks the arguments for an operation from what a plan contains. The choices follow numbers that were drawn
 * beforehand.
 */
export class Picker {
  readonly plan: PlanDocument;
  readonly #numbers: readonly number[];
  #used = 0;

  constructor(plan: PlanDocument, numbers: readonly number[]) {
    this.plan = plan;
    this.#numbers = numbers;
  }

  /** A whole number below a limit. */
  below(limit: number): number {
    return (this.#numbers[this.#used++ % this.#numbers.length] ?? 0) % limit;
  }

  of<const Item>(...items: readonly [Item, ...Item[]]): Item {
    return items[this.below(items.length)] ?? items[0];
  }

  /**
   * The id of one of some records. Sometimes, and when there are no records, it is the id of a record that doesn't
   * exist.
   */
  idIn(records: readonly { id: string }[] | undefined): string {
    return records?.[this.below(records.length + (this.below(9) ? 0 : 1))]?.id ?? 'gone';
  }

  id(collection: Identified): string {
    return this.idIn(this.plan[collection]);
  }

  /** The id of an existing record; undefined when the collection is empty. */
  present(collection: Identified): string | undefined {
    const records: readonly { id: string }[] = this.plan[collection] ?? [];
    return records[this.below(Math.max(1, records.length))]?.id;
  }

  /** The ids of some records of a collection, in any order. */
  ids(collection: Identified): string[] {
    return [...new Set([this.id(collection), this.id(collection), this.id(collection)])];
  }

  board(): [kind: BoardKind, id: string] {
    const kind = this.of('list', 'goal', 'project');
    return [kind, this.id(kind === 'list' ? 'lists' : `${kind}s`)];
  }

  /** A column of a board. Most often it is one that the board really has. */
  lane(): [kind: BoardKind, boardId: string, laneId: string] {
    const [kind, id] = this.board();
    const board = (kind === 'list' ? this.plan.lists : this.plan[`${kind}s`])?.find((each) => each.id === id);
    return [kind, id, this.idIn(board?.lanes)];
  }

  flag(): boolean {
    return this.below(2) > 0;
  }

  text(): string {
    return this.of('Milk', ...texts);
  }

  day(): DayKey {
    return this.of('2026-03-03', ...days);
  }
}
