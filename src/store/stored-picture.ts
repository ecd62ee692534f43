import { elementKeyOf, identityOf } from '#plan/changes/change-lists.ts';
import type { ElementKey } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  type ListPicture,
  type PlanPicture,
  pictureOfRecord,
  type RecordPicture,
  takePicture,
  type ValuePicture,
} from './plan-picture.ts';

// A plan that was just read is exactly what its text says. So the picture of its thousands of records is not made
// before the first page is shown, but in the quiet time after that. If a picture is needed earlier, the text is read
// again.

const restMs = 2_000;
const recordsAtOnce = 2_000;

/** A collection as it was stored. */
class StoredList implements ListPicture {
  readonly by: ElementKey;
  readonly ids = {};
  readonly records: readonly object[];
  readonly #items: RecordPicture[] = [];
  #readStored: (() => readonly object[]) | undefined;

  constructor(by: ElementKey, records: readonly object[], readStored: () => readonly object[]) {
    this.by = by;
    this.records = [...records];
    this.#readStored = readStored;
  }

  get items(): readonly RecordPicture[] {
    if (this.#readStored) this.#write(this.#readStored(), this.records.length);
    return this.#items;
  }

  /** Takes pictures of some more records, as long as none has changed; returns whether any are left. */
  writeSome(): boolean {
    if (this.#readStored) this.#write(this.records, this.#items.length + recordsAtOnce);
    return this.#readStored !== undefined;
  }

  #write(unchanged: readonly object[], end: number): void {
    const { by, records } = this;
    for (let place = this.#items.length; place < end && place < records.length; place++) {
      const [record, was] = [records[place], unchanged[place]];
      if (record && was) this.#items.push({ ...pictureOfRecord(identityOf(by, was), was), record });
    }
    if (this.#items.length === records.length) this.#readStored = undefined;
  }
}

/** The picture of a plan that was just read from a text, while nothing in it has changed. */
export function pictureOfStored(plan: PlanDocument, text: string): PlanPicture {
  let read: Record<string, object[]> | undefined;
  const readAgain = (key: string): object[] => {
    read ??= JSON.parse(text) as Record<string, object[]>;
    return read[key] ?? [];
  };
  const lists: StoredList[] = [];
  const values = Object.entries(plan).flatMap(([key, value]): (readonly [string, ValuePicture])[] => {
    const by = Array.isArray(value) ? elementKeyOf(key, value) : undefined;
    if (!by) return [...takePicture({ [key]: value } as unknown as PlanDocument)];
    const list = new StoredList(by, value, () => readAgain(key));
    lists.push(list);
    return [[key, list]];
  });
  const writeOn = () => {
    if (lists.some((list) => list.writeSome())) setTimeout(writeOn);
  };
  setTimeout(writeOn, restMs);
  return new Map(values);
}
