import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import {
  type CaptureDraft,
  type DraftTime,
  draftOwner,
  draftTitles,
  readCaptureDrafts,
  saveCaptureDrafts,
} from './drafts.ts';
import type { NewItem } from './new-item.ts';

/** The time of a new task or event without what its title says, because the title can still change. */
function chosenTime({ kind, event, task }: NewItem): DraftTime | undefined {
  const { place, day, start, minutes, allDay } = event;
  const time: DraftTime = {
    ...(kind === 'task' && { day: task.day ?? undefined, start: task.time }),
    ...(kind === 'event' && { place, day, start, minutes, allDay }),
  };
  return Object.values(time).some((each) => each !== undefined) ? time : undefined;
}

/** What was typed and drawn in a Create sheet, if there is anything. */
function draftOf(item: NewItem): CaptureDraft | undefined {
  const { typed, note, goal, event } = item;
  const { title, titleAt, description, html: noteHtml, text: noteText } = typed;
  const { sketch, showsSketch } = note;
  const { saved: savedGoals, waitingTitle } = goal;
  // A pillar that is created for a goal comes again by itself.
  const isForGoal = item.kind === 'pillar' && Boolean(savedGoals || waitingTitle);
  const kind = isForGoal ? 'goal' : item.kind;
  const draft = { title: isForGoal ? (waitingTitle ?? '') : title, savedGoals };
  if (!sketch && ![draftTitles(draft), description, noteText].some((each) => each.trim())) return undefined;
  return {
    ...draft,
    kind,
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
  /** The drafts that are not in the sheet, in the order in which they are offered. */
  readonly #others: Signal<readonly CaptureDraft[]>;
  /** Whether the content of the sheet is stored among the drafts. */
  #isStored = false;

  constructor(item: NewItem) {
    this.#item = item;
    const { tasks, habits } = item.store.data;
    const isBack = ({ discardedId: id }: CaptureDraft) => recordById(tasks, id) ?? recordById(habits, id);
    const drafts = item.options.fromNote ? [] : readCaptureDrafts();
    this.#others = new Signal(drafts.filter((draft) => !isBack(draft)));
  }

  /** The drafts that can be brought back into the sheet, the next one first. */
  get waiting(): readonly CaptureDraft[] {
    const { title, anyKind, kind } = this.#item.options;
    return title ? [] : this.#others.value.filter((draft) => anyKind || draft.kind === kind);
  }

  /** Whether the content of the sheet is stored, and the person who uses the device now may see it. */
  get isKept(): boolean {
    return this.#isStored && draftOwner() === this.#owner;
  }

  #without(draft: CaptureDraft): CaptureDraft[] {
    return this.#others.value.filter((each) => each !== draft);
  }

  /**
   * Called when the sheet is about to show a draft. What it has shown until then becomes the last draft, so that whoever
   * goes on bringing back sees each of them.
   */
  take(draft: CaptureDraft): void {
    const before = draftOf(this.#item);
    this.#others.value = [...this.#without(draft), ...(before ? [before] : [])];
    this.#isStored = true;
  }

  /** Called when something else is about to be typed in the sheet. Its content becomes the next draft. */
  setAside(): void {
    const draft = draftOf(this.#item);
    if (draft) this.#others.value = [draft, ...this.#others.value];
  }

  /** Deletes a draft that is not in the sheet. */
  forget(draft: CaptureDraft): void {
    this.#others.value = this.#without(draft);
    this.#isStored = true;
    this.keep(true);
  }

  /** Called when the person starts over. The sheet is empty then. */
  startOver(): void {
    this.#others.value = this.#others.value.map((draft) => ({ ...draft, isPast: true }));
    this.keep();
  }

  #store(draft: CaptureDraft | undefined, isOpen = false): void {
    // After another person has signed in, the drafts are theirs.
    if (this.#item.options.fromNote || draftOwner() !== this.#owner) return;
    if (!draft && !this.#isStored) return;
    this.#isStored = draft !== undefined;
    const others = this.#others.value;
    saveCaptureDrafts(draft ? [draft, ...others] : others, isOpen && this.#isStored);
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
