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
  /** What this sheet holds lies in the place of an older draft until the page is looked at again. */
  #isInPlaceOfOlder = false;

  constructor(item: NewItem, stored: CaptureDraft | undefined, isOffered: boolean) {
    this.#item = item;
    this.#stored = stored;
    this.#isOwn = isOffered;
  }

  #write(kind: CreateKind, title: string, description = ''): void {
    const { html, text } = this.#item.typed;
    const time = kind === 'event' ? chosenEventTime(this.#item) : undefined;
    saveCaptureDraft({ kind, title, noteHtml: html, noteText: text, description, time });
    this.#isOwn = true;
  }

  /**
   * Keeps what was typed and not added. Where the page may never come back that is also what was typed elsewhere and
   * has led to the sheet.
   */
  keep(isPageLeft = false): void {
    const { typed, goal, options } = this.#item;
    if (options.fromNote || draftOwner() !== this.#owner) return;
    const { waitingTitle } = goal;
    const kind = waitingTitle ? 'goal' : this.#item.kind;
    const title = waitingTitle || typed.title;
    const { description, text } = typed;
    const isTouched =
      title !== (options.title ?? '') || text !== (this.#stored?.noteText ?? '') || description !== '';
    if (![title, text, description].some((each) => each.trim())) {
      if (this.#isOwn) clearCaptureDraft();
    } else if (this.#isOwn || isTouched || !this.#stored) this.#write(kind, title, description);
    else if (isPageLeft && title.trim()) {
      this.#write(kind, title, description);
      this.#isOwn = false;
      this.#isInPlaceOfOlder = true;
    }
  }

  /** Puts an older draft back that had to make way while the page was left. */
  comeBack(): void {
    if (this.#isInPlaceOfOlder && this.#stored && draftOwner() === this.#owner)
      saveCaptureDraft(this.#stored);
    this.#isInPlaceOfOlder = false;
  }

  /** Forgets what is in the plan now. The text of a note that was written before something else was added stays. */
  settle(): void {
    const { kind, typed, options } = this.#item;
    if (options.fromNote) return;
    const others = this.#isOwn ? undefined : this.#stored;
    const isNote = kind === 'note';
    if (!isNote && typed.text.trim() && typed.text !== others?.noteText) {
      this.#write('note', others?.title ?? '');
    } else if (this.#isOwn || (isNote && others?.noteText.trim())) clearCaptureDraft();
  }
}
