import type { CreateKind } from '#shell/openers.ts';
import { type CaptureDraft, clearCaptureDraft, draftOwner, saveCaptureDraft } from './drafts.ts';
import { chosenEventTime, type NewItem } from './new-item.ts';

/**
 * Keeps what is typed in a sheet for the next time. A sheet that did not offer the stored draft back leaves that alone,
 * unless something else was typed in it and not added.
 */
export class DraftKeeper {
  readonly #owner = draftOwner();
  readonly #item: NewItem;
  readonly #stored: CaptureDraft | undefined;
  /** The stored draft is what this sheet holds: it was offered back, or written from here. */
  #isOwn: boolean;
  /** What this sheet holds lies in the place of an older draft for now. */
  #isInPlaceOfOlder = false;

  constructor(item: NewItem, stored: CaptureDraft | undefined, isOffered: boolean) {
    this.#item = item;
    this.#stored = stored;
    this.#isOwn = isOffered;
  }

  #write(kind: CreateKind, title: string, description = ''): void {
    const { typed, note, event } = this.#item;
    const time = kind === 'event' ? chosenEventTime(this.#item) : undefined;
    const { sketch, showsSketch } = note;
    const drawn = sketch && { sketch, showsSketch };
    saveCaptureDraft({
      kind,
      title,
      noteHtml: typed.html,
      noteText: typed.text,
      description,
      time,
      ...(kind === 'event' && event.newId && { newId: event.newId }),
      ...drawn,
    });
    this.#isOwn = true;
  }

  /**
   * Keeps what was typed and drawn and not added. While the sheet stays open, as it is written or where the page may never
   * come back, that is also what was typed elsewhere and has led to the sheet; an older draft only makes way for it.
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
      this.#write(kind, title, description);
      if (isOpen && hasOlder) {
        this.#isOwn = false;
        this.#isInPlaceOfOlder = true;
      }
    }
  }

  /** Puts an older draft back that had to make way while the sheet was open. */
  comeBack(): void {
    if (this.#isInPlaceOfOlder && this.#stored && draftOwner() === this.#owner)
      saveCaptureDraft(this.#stored);
    this.#isInPlaceOfOlder = false;
  }

  /** Forgets what is in the plan now. What was written or drawn for a note before something else was added stays. */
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
