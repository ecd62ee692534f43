import type { CreateKind } from '#shell/openers.ts';
import { type CaptureDraft, clearCaptureDraft, draftOwner, saveCaptureDraft } from './drafts.ts';
import { chosenEventTime, type NewItem } from './new-item.ts';

/**
 * Stores the unfinished content of a Create sheet as a draft for the next one. If there was already a draft that this
 * sheet didn't offer, it is only replaced if the person has typed something else and not added it.
 */
export class DraftKeeper {
  readonly #owner = draftOwner();
  readonly #item: NewItem;
  readonly #stored: CaptureDraft | undefined;
  /** Whether the stored draft belongs to this sheet: either the sheet has offered it, or it has stored it itself. */
  #isOwn: boolean;
  /** Whether the content of this sheet currently replaces an older draft in the storage. */
  #isInPlaceOfOlder = false;

  constructor(item: NewItem, stored: CaptureDraft | undefined, isOffered: boolean) {
    this.#item = item;
    this.#stored = stored;
    this.#isOwn = isOffered;
  }

  #write(kind: CreateKind, title: string, description = '', isOpen = false): void {
    const { typed, note, event } = this.#item;
    const time = kind === 'event' ? chosenEventTime(this.#item) : undefined;
    const { sketch, showsSketch } = note;
    const drawn = sketch && { sketch, showsSketch };
    saveCaptureDraft({
      kind,
      title,
      titleAt: typed.titleAt,
      noteHtml: typed.html,
      noteText: typed.text,
      description,
      time,
      ...(kind === 'event' && event.newId && { newId: event.newId }),
      ...drawn,
      ...(isOpen && { isOpen }),
    });
    this.#isOwn = true;
  }

  /**
   * Stores what was typed and drawn but not added. While the sheet is open, this also includes text that was typed
   * elsewhere and has opened the sheet. In that case an older draft is only replaced until the sheet closes.
   */
  keep(isOpen = false): void {
    const { typed, note, goal, options } = this.#item;
    if (options.fromNote || draftOwner() !== this.#owner) return;
    if (!isOpen) this.comeBack();
    const { waitingTitle } = goal;
    const kind = waitingTitle ? 'goal' : this.#item.kind;
    const title = waitingTitle || typed.title;
    const { description, text } = typed;
    const isTouched =
      title !== (options.title ?? '') ||
      text !== (this.#stored?.noteText ?? '') ||
      description !== '' ||
      note.sketch !== this.#stored?.sketch;
    if (!note.sketch && ![title, text, description].some((each) => each.trim())) {
      if (this.#isOwn) clearCaptureDraft();
      else this.comeBack();
    } else if (this.#isOwn || isTouched || !this.#stored || (isOpen && title.trim())) {
      const hasOlder = !this.#isOwn && this.#stored !== undefined;
      this.#write(kind, title, description, isOpen);
      if (isOpen && hasOlder) {
        this.#isOwn = false;
        this.#isInPlaceOfOlder = true;
      }
    }
  }

  /** Restores an older draft that was replaced while the sheet was open. */
  comeBack(): void {
    if (this.#isInPlaceOfOlder && this.#stored && draftOwner() === this.#owner)
      saveCaptureDraft(this.#stored);
    this.#isInPlaceOfOlder = false;
  }

  /**
   * Removes the draft after its content was added to the plan. If something else than a note was added, an unfinished
   * note stays.
   */
  settle(): void {
    const { kind, typed, note, options } = this.#item;
    if (options.fromNote) return;
    this.comeBack();
    const others = this.#isOwn ? undefined : this.#stored;
    const isNote = kind === 'note';
    const hasText = typed.text.trim() && typed.text !== others?.noteText;
    const hasSketch = note.sketch && note.sketch !== others?.sketch;
    if (!isNote && (hasText || hasSketch)) this.#write('note', others?.title ?? '');
    else if (this.#isOwn || (isNote && (others?.noteText.trim() || others?.sketch))) clearCaptureDraft();
  }
}
