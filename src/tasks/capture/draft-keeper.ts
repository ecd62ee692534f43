import { recordById } from '#foundation/records.ts';
import {
  type CaptureDraft,
  type DraftTime,
  draftOwner,
  readCaptureDrafts,
  saveCaptureDrafts,
} from './drafts.ts';
import type { NewItem } from './new-item.ts';

/** The time of a new task or event without what its title says, because the title can still change. */
function chosenTime({ kind, event, task }: NewItem): DraftTime | undefined {
  const { place, day, lastDay, start, minutes, allDay } = event;
  const time: DraftTime = {
    ...(kind === 'task' && { day: task.day ?? undefined, start: task.time }),
    ...(kind === 'event' && { place, day, lastDay, start, minutes, allDay }),
  };
  return Object.values(time).some((each) => each !== undefined) ? time : undefined;
}

/** What was typed and drawn in a Create sheet, if there is anything. */
function draftOf(item: NewItem): CaptureDraft | undefined {
  const { typed, note, goal, event } = item;
  const { title, titleAt, description, html: noteHtml, text: noteText } = typed;
  const { sketch, showsSketch } = note;
  const goals = [...(goal.saved ?? []), goal.waitingTitle, item.kind === 'goal' && title]
    .filter(Boolean)
    .join(', ');
  if (!sketch && ![title, goals, description, noteText].some((each) => each.trim())) return undefined;
  const kind = goals ? 'goal' : item.kind;
  return {
    kind,
    title: goals || title,
    titleAt,
    noteHtml,
    noteText,
    description,
    time: chosenTime(item),
    ...(kind === 'event' && { newId: event.newId }),
    ...(sketch && { sketch, showsSketch }),
  };
}

/** Stores the unfinished content of a Create sheet as a draft, in front of the older ones. */
export class DraftKeeper {
  readonly #owner = draftOwner();
  readonly #item: NewItem;
  /** The drafts that are not in the sheet. */
  #others: readonly CaptureDraft[];
  /** Whether the content of the sheet is stored among the drafts. */
  #isStored = false;

  constructor(item: NewItem) {
    this.#item = item;
    const { tasks, habits } = item.store.data;
    const isBack = ({ discardedId: id }: CaptureDraft) => recordById(tasks, id) ?? recordById(habits, id);
    this.#others = item.options.fromNote ? [] : readCaptureDrafts().filter((draft) => !isBack(draft));
  }

  /** The newest of the drafts that are not in the sheet. */
  get newest(): CaptureDraft | undefined {
    return this.#others[0];
  }

  /** Whether the content of the sheet is stored, and the person who uses the device now may see it. */
  get isKept(): boolean {
    return this.#isStored && draftOwner() === this.#owner;
  }

  /** Called when the sheet is about to show a draft. What it has shown until then is returned, and becomes a draft. */
  take(draft: CaptureDraft): CaptureDraft | undefined {
    const before = this.setAside(true);
    this.#others = this.#others.filter((each) => each !== draft);
    this.#isStored = true;
    return before;
  }

  /** Called when something else is about to be typed in the sheet. Returns its content, which can stay a draft. */
  setAside(staysDraft: boolean): CaptureDraft | undefined {
    const draft = draftOf(this.#item);
    if (draft && staysDraft) this.#others = [draft, ...this.#others];
    return draft;
  }

  /** Deletes a draft that is not in the sheet. Returns the next one that waits to be brought back. */
  forget(draft: CaptureDraft): CaptureDraft | undefined {
    this.#others = this.#others.filter((each) => each !== draft);
    this.#isStored = true;
    this.keep(true);
    return this.#others.find(({ isPast }) => isPast);
  }

  /** Called when the person starts over. The sheet is empty then. */
  startOver(): void {
    this.#others = this.#others.map((draft) => ({ ...draft, isPast: true }));
    this.keep();
  }

  #store(draft: CaptureDraft | undefined, isOpen = false): void {
    // After another person has signed in, the drafts are theirs.
    if (this.#item.options.fromNote || draftOwner() !== this.#owner) return;
    if (!draft && !this.#isStored) return;
    this.#isStored = draft !== undefined;
    saveCaptureDrafts(draft ? [draft, ...this.#others] : this.#others, isOpen && this.#isStored);
  }

  /** Stores what was typed and drawn but not added. `isOpen` says that the person still goes on with it. */
  keep(isOpen = false): void {
    this.#store(draftOf(this.#item), isOpen);
  }

  /** Removes what was added to the plan. If that was something else than a note, an unfinished note stays. */
  settle(): void {
    const { kind, typed, note } = this.#item;
    const isUnfinishedNote = kind !== 'note' && (typed.text.trim() || note.sketch);
    const draft = isUnfinishedNote ? draftOf(this.#item) : undefined;
    this.#store(draft && { ...draft, kind: 'note', title: '', description: '', time: undefined });
  }
}
