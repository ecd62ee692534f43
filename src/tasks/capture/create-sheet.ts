import { Signal } from '#foundation/signals.ts';
import { foldSpaces } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { readTypePrefix } from '#plan/typing/type-letters.ts';
import type { CreateKind, NewItemOptions } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinToggle } from '#tasks/row/priority-pin.ts';
import { captureParts } from './capture-parts.ts';
import { createFields } from './create-fields.ts';
import { anchorSheetNear, type CreateFrame, closeCreateSheet, openCreateFrame } from './create-frame.ts';
import { createKindLabels, createTitlePlaceholders, NEW_LABEL } from './create-kinds.ts';
import { canSave, saveNewItem } from './create-save.ts';
import { DraftKeeper } from './draft-keeper.ts';
import { saveCaptureDraft } from './drafts.ts';
import { bindEnterAction } from './enter-key.ts';
import { usualCalendarId } from './event-calendars.ts';
import { openKindMenu } from './kind-menu.ts';
import { newEventTime } from './new-event-time.ts';
import { changeKind, type NewItem, newItem, readTitle } from './new-item.ts';
import type { SavingSheet } from './saving-sheet.ts';
import { readKinds, ShownLine } from './shown-line.ts';
import { showUnderstood } from './understood-chips.ts';

/** Kinds that can have the Priority Pin. */
const pinned: ReadonlySet<CreateKind> = new Set(['task', 'note', 'event', 'habit']);

/** Kinds that can be opened for more details after they were created. */
const withWindow: ReadonlySet<CreateKind> = new Set(['task', 'event', 'note', 'habit', 'goal']);

/** Drafts are stored after a pause of this length. */
const keepAfterMs = 1_000;

const addWords: Readonly<Partial<Record<CreateKind, string>>> = {
  task: 'Save',
  event: 'Save',
  note: 'Save',
  habit: 'Save',
  goal: 'Save',
  list: 'Next',
  view: 'Create',
  folder: 'Create',
  notebook: 'Create',
};
const addLabel = (kind: CreateKind) => addWords[kind] ?? `Add ${createKindLabels[kind].toLowerCase()}`;

/**
 * The open Create sheet: a line for the title, which is interpreted while it is typed, and the fields of the chosen
 * kind.
 */
class CreateSheet implements SavingSheet {
  readonly item: NewItem;
  readonly #options: NewItemOptions;
  readonly #draft: DraftKeeper;
  readonly #frame: CreateFrame;
  readonly #line: ShownLine;
  /** The text of the button while adding takes some time. */
  readonly #busyWord = new Signal<string | null>(null);
  #pause: ReturnType<typeof setTimeout> | undefined;
  #isSaving = false;
  #hasAdded = false;

  readonly #kind = makeButton('newitem-kind', () => this.#chooseKind());
  readonly #pin = makeSpan('newitem-pin');
  // A text area that wraps, because a long title wouldn't fit on a phone otherwise.
  readonly #title = buildElement('textarea', {
    class: 'newitem-title',
    rows: 1,
    autocomplete: 'off',
    enterKeyHint: 'done',
    'aria-label': 'Title',
  });
  readonly #chips = makeDiv('newitem-chips');
  readonly #lastTimeWords = makeSpan('');
  readonly #lastTime = makeDiv(
    'newitem-draft',
    this.#lastTimeWords,
    makeButton('text-btn is-adder', () => this.#startOver(), 'Start over'),
  );
  readonly #fields = makeDiv('newitem-fields');
  readonly #message = makeDiv('newitem-message');
  readonly #more = makeButton('text-btn', () => this.#save(true), 'More options');
  readonly #add = makeButton('mini-btn is-main newitem-add', () => this.#save(false));

  constructor(store: PlanStore, options: NewItemOptions) {
    this.#options = options;
    this.item = newItem(store, options, usualCalendarId(store.data));
    this.#draft = new DraftKeeper(this.item);
    this.#line = new ShownLine(this.item);

    this.#kind.title = 'Change the type';
    this.#kind.ariaHasPopup = 'menu';
    this.#message.role = 'alert';
    this.#title.value = this.item.typed.title;
    this.#title.addEventListener('input', (event) => this.#onInput(event));
    this.#title.addEventListener('beforeinput', (event) => this.#giveWay(event));
    bindEnterAction(this.#title, () => this.#save(false));
    document.addEventListener('visibilitychange', this.#keepWhenHidden);
    this.#frame = openCreateFrame({
      head: [this.#kind, this.#pin],
      body: [
        this.#title,
        this.#chips,
        this.#lastTime,
        this.#fields,
        makeDiv('newitem-foot', this.#message, this.#more, this.#add),
      ],
      title: this.#title,
      onClose: () => this.#onClose(),
    });
    this.#frame.sheet.addEventListener('input', this.#keepSoon);
    if (this.#draft.isOffered) this.#title.select();
    effect(this.#kind, () => this.#drawKind());
    effect(this.#pin, () => this.#drawPin());
    effect(this.#chips, () => this.#drawChips());
    effect(this.#lastTime, () => {
      this.#lastTime.hidden = !this.#draft.isOffered;
      this.#lastTimeWords.textContent = this.#draft.lacksFiles
        ? 'From last time, without its files'
        : 'From last time';
    });
    effect(this.#fields, () => this.#drawFields());
    effect(this.#add, () => this.#drawAdd());
    // The title of a note was not typed in this line, so it can't have a prefix.
    if (!options.fromNote) this.#readPrefix();
    if (options.anchor) anchorSheetNear(this.#frame.sheet, options.anchor);
    // The sheet can be opened by leaving another field just as the page is being hidden. Then the draft must be stored
    // right away.
    this.#keepWhenHidden();
  }

  // The device may close the application while it is in the background.
  #keepWhenHidden = () => {
    if (document.visibilityState === 'hidden' && !this.#hasAdded) this.#draft.keep(true);
  };

  // The application may also be closed without any event, so drafts are stored during each pause.
  readonly #keepSoon = () => {
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => this.#draft.keep(true), keepAfterMs);
  };

  #onClose(): void {
    clearTimeout(this.#pause);
    document.removeEventListener('visibilitychange', this.#keepWhenHidden);
    this.#flushNote();
    if (!this.#hasAdded) this.#draft.keep();
    this.#options.onClose?.(this.#hasAdded);
  }

  #flushNote(): void {
    captureParts.flushRichSave(this.item.noteKey);
  }

  /** Shows which kind of item is being created. */
  #drawKind(): void {
    const { kind } = this.item;
    const label = createKindLabels[kind];
    this.#frame.sheet.ariaLabel = NEW_LABEL[kind];
    setChildren(this.#kind, label, makeSpan('newitem-kind-arrow', '▾'));
    this.#kind.ariaLabel = `Type: ${label}. Change the type`;
    this.#title.placeholder = createTitlePlaceholders[kind];
    this.#more.hidden = !withWindow.has(kind);
  }

  #drawPin(): void {
    const { kind, isPinned } = this.item;
    const toggle = () => {
      this.item.isPinned = !isPinned;
    };
    setChildren(this.#pin, pinned.has(kind) && priorityPinToggle(isPinned, toggle));
  }

  #drawChips(): void {
    const keepWords = (words: string) => {
      this.item.keptWords = [...this.item.keptWords, words];
      trackEvent('quick_add_kept_text');
      this.#title.focus();
    };
    this.#chips.hidden = !readKinds.has(this.item.kind);
    showUnderstood(this.#chips, this.#line.readPieces(), keepWords);
  }

  #drawFields(): void {
    this.#flushNote();
    const view = {
      item: this.item,
      line: this.#line.read(),
      addPillarFirst: () => this.#addPillarFirst(),
      keepSoon: this.#keepSoon,
    };
    setChildren(this.#fields, createFields[this.item.kind]?.(view));
    this.#showWhereOpened();
  }

  #drawAdd(): void {
    const { kind } = this.item;
    const word = this.#busyWord.value;
    // Repeating events are created in their own window, which opens next.
    const goesOn = kind === 'event' && newEventTime(this.item, this.#line.read()).repeat !== null;
    this.#add.textContent = word ?? (goesOn ? 'Next' : addLabel(kind));
    this.#add.disabled = word !== null;
  }

  /** Shows the event at the place where the calendar was pressed. */
  #showWhereOpened(): void {
    const { item } = this;
    const { onTyped } = this.#options;
    if (item.kind !== 'event' || !onTyped) return;
    const line = readTitle(item);
    onTyped(line.title, newEventTime(item, line));
  }

  #onInput(event: Event): void {
    // Several pasted lines become a single one.
    if (this.#title.value.includes('\n')) this.#title.value = foldSpaces(this.#title.value);
    this.#line.write(this.#title.value);
    const { isComposing = false, inputType = '' } = event instanceof InputEvent ? event : {};
    // Changing the field would disturb an input method. And while a first word is being deleted, what is left of it is
    // no letter for a kind.
    if (!isComposing && !inputType.startsWith('delete')) this.#readPrefix();
    this.#showWhereOpened();
  }

  /** Removes a letter that names the kind from the title, and switches to that kind. */
  #readPrefix(): void {
    const title = this.#title;
    const prefix = readTypePrefix(this.item.store.data, title.value);
    if (!prefix) return;
    const caret = Math.max(0, (title.selectionStart ?? 0) - title.value.length + prefix.rest.length);
    title.value = prefix.rest;
    this.#line.write(prefix.rest);
    title.setSelectionRange(caret, caret);
    if (prefix.kind === this.item.kind) return;
    this.#switchKind(prefix.kind);
    this.#kind.classList.remove('is-flash');
    // Reading the size restarts the animation.
    void this.#kind.offsetWidth;
    this.#kind.classList.add('is-flash');
  }

  #chooseKind(): void {
    openKindMenu(this.#kind, this.#options, this.item.kind, (kind) => {
      // These kinds are created on other screens.
      if (kind === 'zone' || kind === 'link') {
        void saveNewItem(this, false, kind);
        return;
      }
      this.#switchKind(kind);
    });
  }

  #switchKind(kind: CreateKind): void {
    changeKind(this.item, kind);
    this.#title.focus();
  }

  #setTitle(title: string): void {
    this.#title.value = title;
    this.#line.write(title);
  }

  /** What was left last time gives way to the first letter that is typed over its title. */
  #giveWay({ inputType }: InputEvent): void {
    const { selectionStart, selectionEnd, value } = this.#title;
    const isWhole = value !== '' && selectionEnd - selectionStart === value.length;
    if (isWhole && !inputType.startsWith('delete') && this.#draft.isUntouched) this.#draft.giveWay();
  }

  #startOver(): void {
    const discarded = this.#draft.startOver();
    this.#title.value = '';
    this.#title.focus();
    if (!discarded) return;
    actionToast('Discarded', 'Undo', () => {
      closeCreateSheet();
      saveCaptureDraft(discarded);
      openNew(this.item.store, this.#options);
    });
  }

  #addPillarFirst(): void {
    this.item.goal.waitingTitle = this.item.typed.title;
    this.#setTitle('');
    this.say('');
    this.#switchKind('pillar');
  }

  resumeGoal(): boolean {
    const { waitingTitle } = this.item.goal;
    if (waitingTitle === undefined) return false;
    this.item.goal.waitingTitle = undefined;
    this.#setTitle(waitingTitle);
    this.#switchKind('goal');
    return true;
  }

  async #save(thenOpen: boolean): Promise<void> {
    if (this.#isSaving || this.#hasAdded) return;
    // A field that is being edited only reports its value when it is left.
    const focused = document.activeElement;
    if (focused instanceof HTMLElement && this.#fields.contains(focused)) focused.blur();
    if (!canSave(this.item, thenOpen)) {
      this.#title.focus();
      return;
    }
    this.#isSaving = true;
    try {
      await saveNewItem(this, thenOpen);
    } finally {
      this.#isSaving = false;
    }
  }

  say(message: string): void {
    // The person may have closed the sheet in the meantime.
    if (message && !this.#frame.sheet.isConnected) this.#options.toast(message);
    this.#message.textContent = message;
  }

  setBusy(label: string | null): void {
    this.#busyWord.value = label;
  }

  settle(): void {
    clearTimeout(this.#pause);
    this.#hasAdded = true;
    this.#draft.settle();
  }

  finish(): void {
    if (!this.#hasAdded) this.settle();
    this.leave();
  }

  leave(): void {
    this.#frame.close();
  }
}

/** Opens the sheet in which items of any kind are created. If another one is open, it is closed first. */
export function openNew(store: PlanStore, options: NewItemOptions): void {
  // This comes first, because closing may store a draft that the new sheet offers.
  closeCreateSheet();
  new CreateSheet(store, options);
}
