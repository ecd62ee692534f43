import { Signal } from '#foundation/signals.ts';
import { foldSpaces } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { isTouchScreen } from '#foundation/ui/screen-mode.ts';
import { notAddedToast } from '#foundation/ui/toasts.ts';
import { overlayOpen } from '#foundation/ui/windows.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { readTypePrefix } from '#plan/typing/type-letters.ts';
import type { CreateKind, NewItemOptions } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinToggle } from '#tasks/row/priority-pin.ts';
import { captureParts } from './capture-parts.ts';
import { createFields } from './create-fields.ts';
import { anchorSheetNear, type CreateFrame, closeCreateSheet, openCreateFrame } from './create-frame.ts';
import { createKindLabels, createTitlePlaceholders, NEW_LABEL } from './create-kinds.ts';
import { canSave, saveNewItem } from './create-save.ts';
import { DraftBar } from './draft-bar.ts';
import { DraftKeeper } from './draft-keeper.ts';
import { draftTitles } from './drafts.ts';
import { bindEnterAction, isInDateField } from './enter-key.ts';
import { usualCalendarId } from './event-calendars.ts';
import { openKindMenu } from './kind-menu.ts';
import { newEventTime } from './new-event-time.ts';
import { type NewItem, newGoalPillarId, newItem, newRepeat, readTitle } from './new-item.ts';
import type { SavingSheet } from './saving-sheet.ts';
import { readKinds, ShownLine } from './shown-line.ts';
import { showUnderstood } from './understood-chips.ts';

/** Kinds that can have the Priority Pin. */
const pinned: ReadonlySet<CreateKind> = new Set(['task', 'note', 'event', 'habit']);

/** Kinds that can be opened for more details after they were created. */
const withWindow: ReadonlySet<CreateKind> = new Set(['task', 'event', 'note', 'habit', 'goal']);

/** Drafts are stored after a pause of this length. */
const keepAfterMs = 1_000;

const isPlainEnter = ({ ctrlKey, metaKey }: KeyboardEvent): boolean => !ctrlKey && !metaKey;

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
    'aria-label': 'Title',
  });
  readonly #chips = makeDiv('newitem-chips');
  readonly #fields = makeDiv('newitem-fields');
  readonly #message = makeDiv('newitem-message');
  readonly #more = makeButton('newitem-more', () => this.#save(true), 'More options');
  readonly #add = makeButton('mini-btn is-main newitem-add', () => this.#save(false));

  constructor(store: PlanStore, options: NewItemOptions) {
    this.#options = options;
    this.item = newItem(store, options, usualCalendarId(store.data));
    this.#draft = new DraftKeeper(this.item);
    const draftBar = new DraftBar(this.item, this.#title, this.#draft);
    this.#line = new ShownLine(this.item);

    this.#kind.title = 'Change the type';
    this.#kind.ariaHasPopup = 'menu';
    this.#message.role = 'alert';
    this.#title.value = this.item.typed.title;
    this.#title.addEventListener('input', (event) => this.#onInput(event));
    bindEnterAction(this.#title, () => this.#onEnter(), isPlainEnter);
    document.addEventListener('visibilitychange', this.#keepWhenHidden);
    this.#frame = openCreateFrame({
      head: [this.#kind, this.#pin],
      body: [
        this.#title,
        this.#chips,
        this.#fields,
        makeDiv('newitem-foot', this.#message, this.#more, this.#add),
        draftBar.element,
      ],
      title: this.#title,
      onClose: () => this.#onClose(),
    });
    this.#frame.sheet.addEventListener('input', this.#keepSoon);
    bindEnterAction(
      this.#frame.sheet,
      () => this.#save(false),
      (event) => !isPlainEnter(event) || isInDateField(event),
    );
    draftBar.offer();
    effect(this.#kind, () => this.#drawKind());
    effect(this.#pin, () => this.#drawPin());
    effect(this.#chips, () => this.#drawChips());
    effect(draftBar.element, () => draftBar.draw());
    effect(this.#fields, () => this.#drawFields());
    effect(this.#add, () => this.#drawAdd());
    // A goal that was already entered elsewhere. The next words would become part of it.
    if (options.title && this.item.kind === 'goal' && !newGoalPillarId(store, this.item.goal))
      this.waitForPillar();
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
    if (!this.#hasAdded) {
      this.#draft.keep();
      setTimeout(() => this.#tellNotAdded());
    }
    this.#options.onClose?.(this.#hasAdded);
  }

  /** A message that something was added may still be there, and would seem to be about this item. */
  #tellNotAdded(): void {
    // The draft has the time that was pressed on the calendar.
    const { store, kind, typed, goal } = this.item;
    const words = foldSpaces(draftTitles({ title: typed.title, savedGoals: goal.saved }));
    // Another window may have opened in place of the sheet, with its words.
    if (!words || !this.#draft.isKept || overlayOpen()) return;
    const goOn = () => openNew(store, { ...this.#optionsFor(kind), goesOn: true, toast: shellToast(store) });
    notAddedToast(words, goOn);
  }

  /** The options for another sheet that is opened in the same place as this one. */
  #optionsFor(kind: CreateKind): NewItemOptions {
    const { title, slot, goesOn, fromNote, onTyped, onClose, make, ...options } = this.#options;
    // Another screen only creates items of the kind that it has asked for.
    return { ...options, kind, ...(make && kind === this.#options.kind && { make }) };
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
    this.#title.enterKeyHint = this.#hasText() || this.#staysForNext() ? 'next' : 'done';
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
      finish: () => this.finish(),
      keepSoon: this.#keepSoon,
    };
    setChildren(this.#fields, createFields[this.item.kind]?.(view));
    this.#showWhereOpened();
  }

  #drawAdd(): void {
    const { kind, event } = this.item;
    const word = this.#busyWord.value;
    // Repeating events are created in their own window, which opens next.
    const goesOn = kind === 'event' && newRepeat(event, this.#line.read()) !== null;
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
    // Who adds something to a column has already said what it is.
    if (this.#options.make) return;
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
    this.item.kind = kind;
    this.#title.focus();
  }

  #setTitle(title: string): void {
    this.#title.value = title;
    this.#line.write(title);
  }

  waitForPillar(): void {
    const { goal, typed } = this.item;
    goal.saved = [...(goal.saved ?? []), typed.title.trim()].filter(Boolean);
    this.#setTitle('');
    this.say('A goal needs a pillar first.');
    // People who type on mean the next goal, and not the name of a pillar.
    this.#title.focus();
  }

  #addPillarFirst(): void {
    const { goal, typed } = this.item;
    // Those that were saved don't need the sheet again.
    goal.waitingTitle = typed.title || (goal.saved ? undefined : '');
    this.#setTitle('');
    this.say('A goal needs a pillar. Name your first one, and the goal comes next.');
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

  /** Whether the item has a text below its title, which is written next. */
  #hasText(): boolean {
    return this.item.kind === 'note' && !this.item.note.showsSketch;
  }

  /** Enter ends a title. Where a text follows, it must not tear the two apart. */
  #onEnter(): unknown {
    const text = this.#hasText() && this.#fields.querySelector<HTMLElement>('[contenteditable]');
    if (!text) return this.#staysForNext() ? this.#saveAndGoOn() : this.#save(false);
    text.focus();
    getSelection()?.selectAllChildren(text);
    getSelection()?.collapseToEnd();
    return undefined;
  }

  /**
   * Whether Enter leads to the next item of the same column. A phone's keyboard closes with the sheet, so nobody could go
   * on typing there.
   */
  #staysForNext(): boolean {
    return isTouchScreen() && this.#options.make !== undefined;
  }

  async #saveAndGoOn(): Promise<void> {
    await this.#save(false);
    if (this.#hasAdded) openNew(this.item.store, this.#optionsFor(this.#options.kind));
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
