import { Signal } from '#foundation/signals.ts';
import { captureParts } from './capture-parts.ts';
import {
  type CaptureDraft,
  clearCaptureDraft,
  draftOwner,
  readCaptureDraft,
  saveCaptureDraft,
} from './drafts.ts';
import { type NewItem, newItem } from './new-item.ts';

/** What was typed, drawn and chosen in a Create sheet, if there is anything to lose. */
function draftOf({ kind, typed, task, note, goal, event }: NewItem): CaptureDraft | undefined {
  const { titleAt, description, html: noteHtml, text: noteText } = typed;
  const { sketch, showsSketch } = note;
  // A pillar that is created for a goal comes again by itself.
  const { waitingTitle } = goal;
  const title = waitingTitle || typed.title;
  const hasFiles = task.files.length + note.files.length > 0;
  if (!sketch && !hasFiles && ![title, description, noteText].some((each) => each.trim())) return undefined;
  const { place, day, start, minutes, allDay, newId } = event;
  return {
    kind: waitingTitle ? 'goal' : kind,
    title,
    titleAt,
    noteHtml,
    noteText,
    description,
    ...(kind === 'event' && { time: { place, day, start, minutes, allDay }, newId }),
    ...(sketch && { sketch, showsSketch }),
    ...(hasFiles && { files: { task: task.files, note: note.files } }),
  };
}

/**
 * Stores the unfinished content of a Create sheet as the draft for the next one. The draft of an earlier sheet is only
 * replaced when something else is left here that was not added.
 */
export class DraftKeeper {
  readonly #owner = draftOwner();
  readonly #item: NewItem;
  /** The draft of an earlier sheet, while this one doesn't show it. */
  #earlier: CaptureDraft | undefined;
  /** Whether the content of this sheet is stored in place of the earlier draft. */
  #isStored = false;
  /** The draft that the sheet has offered, until the person types something else or starts over. */
  readonly #offered = new Signal<CaptureDraft | undefined>(undefined);

  constructor(item: NewItem) {
    this.#item = item;
    const { fromNote, title, slot, anyKind, kind } = item.options;
    const draft = fromNote ? undefined : readCaptureDraft();
    if (draft && !title && !slot && (anyKind || draft.kind === kind)) this.#offer(draft);
    else this.#earlier = draft;
  }

  /** Whether the sheet shows what was left last time. */
  get isOffered(): boolean {
    return this.#offered.value !== undefined;
  }

  /** Whether the title is still the one that was offered. */
  get isUntouched(): boolean {
    return this.#offered.value?.title === this.#item.typed.title;
  }

  /** Whether the files of what the sheet shows are gone, because the page was closed since. */
  get lacksFiles(): boolean {
    const { files, filesId } = this.#offered.value ?? {};
    return filesId !== undefined && !files;
  }

  #offer(draft: CaptureDraft): void {
    const { kind, title, titleAt = Date.now(), description, noteHtml: html, noteText: text } = draft;
    const { time, newId, sketch, showsSketch = false, files } = draft;
    this.#item.kind = kind;
    this.#item.typed = { title, titleAt, description, html, text };
    Object.assign(this.#item.note, { sketch, showsSketch }, files && { files: files.note });
    Object.assign(this.#item.task, files && { files: files.task });
    Object.assign(this.#item.event, time, newId && { newId });
    this.#offered.value = draft;
    this.#isStored = true;
  }

  #empty(): NewItem {
    const { store, options, event, noteKey } = this.#item;
    captureParts.flushRichSave(noteKey);
    this.#offered.value = undefined;
    return newItem(store, options, event.calendarId);
  }

  /** Called when something new is typed over the title of the offered draft, which stays for the next sheet. */
  giveWay(): void {
    const offered = this.#offered.value;
    const { typed, note, event, goal } = this.#empty();
    this.#earlier = draftOf(this.#item);
    this.#item.task.files = this.#item.task.files.filter((file) => !offered?.files?.task.includes(file));
    // What the person has already chosen for the new item stays.
    Object.assign(this.#item, { typed, note, goal }, offered?.kind === 'event' && { event });
    if (this.#item.kind === offered?.kind) this.#item.kind = this.#item.options.kind;
  }

  /** Empties the sheet and deletes its draft. Returns what was in it. */
  startOver(): CaptureDraft | undefined {
    const { kind, typed, keptWords, task, event, note, goal } = this.#empty();
    const discarded = draftOf(this.#item);
    Object.assign(this.#item, { kind, typed, keptWords, task, event, note, goal });
    this.keep();
    return discarded;
  }

  #store(draft: CaptureDraft | undefined): void {
    // After another person has signed in, the drafts are theirs.
    if (this.#item.options.fromNote || draftOwner() !== this.#owner) return;
    if (!draft && !this.#isStored) return;
    const stored = draft ?? this.#earlier;
    if (stored) saveCaptureDraft(stored);
    else clearCaptureDraft();
    this.#isStored = draft !== undefined;
  }

  /** Stores what was typed and drawn but not added. `isOpen` says that the person still goes on with it. */
  keep(isOpen = false): void {
    const draft = draftOf(this.#item);
    const filesId = this.lacksFiles ? this.#offered.value?.filesId : undefined;
    this.#store(draft && { ...draft, ...(filesId && { filesId }), isOpen });
  }

  /** Removes what was added to the plan. If that was something else than a note, an unfinished note stays. */
  settle(): void {
    const { kind, typed, note } = this.#item;
    const isUnfinishedNote = kind !== 'note' && (typed.text.trim() || note.sketch || note.files.length > 0);
    const draft = isUnfinishedNote ? draftOf(this.#item) : undefined;
    const files = note.files.length > 0 ? { task: [], note: note.files } : undefined;
    this.#store(draft && { ...draft, kind: 'note', title: '', description: '', time: undefined, files });
  }
}
