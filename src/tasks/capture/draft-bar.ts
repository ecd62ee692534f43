import { Signal } from '#foundation/signals.ts';
import { foldSpaces } from '#foundation/text.ts';
import { makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { captureParts } from './capture-parts.ts';
import type { DraftKeeper } from './draft-keeper.ts';
import type { CaptureDraft } from './drafts.ts';
import { type NewItem, placeOf } from './new-item.ts';

const untouchedEvent = {
  day: undefined,
  lastDay: undefined,
  start: undefined,
  minutes: undefined,
  allDay: undefined,
};

const untouchedTask = {
  day: undefined,
  time: undefined,
  clearedTime: undefined,
  deadline: null,
  deadlineTime: null,
  reminder: undefined,
  repeat: undefined,
};

/**
 * Offers in the Create sheet what was left there last time. It gives way to the first letter that is typed, and can then
 * be brought back.
 */
export class DraftBar {
  readonly element = makeDiv('newitem-draft');
  readonly #item: NewItem;
  readonly #title: HTMLTextAreaElement;
  readonly #keeper: DraftKeeper;
  /** The draft that the sheet has opened with, until the person types. */
  #offered: CaptureDraft | undefined;
  /** Either the sheet shows a draft, or there is one that can be brought back. */
  readonly #left = new Signal<'shown' | CaptureDraft | null>(null);

  constructor(item: NewItem, title: HTMLTextAreaElement, keeper: DraftKeeper) {
    this.#item = item;
    this.#title = title;
    this.#keeper = keeper;
    title.addEventListener('beforeinput', (event) => this.#giveWay(event));
  }

  /** Shows what was left last time, if it may be what the person wants to go on with. */
  offer(): void {
    const { title, slot, anyKind, kind, goesOn } = this.#item.options;
    const { newest } = this.#keeper;
    if (!newest || title || !(anyKind || newest.kind === kind)) return;
    // Who presses a time of the calendar begins something new there.
    if (slot || newest.isPast) {
      this.#left.value = newest;
      return;
    }
    this.#show(newest);
    if (goesOn) return;
    this.#offered = newest;
    const selectAll = () => this.#offered && this.#title.select();
    selectAll();
    // The first press on the field doesn't go on with it yet, because many people press a field before they type. The
    // browser places the cursor after this event, and the first letter may come before the timer.
    const selectSoon = () => {
      this.#title.addEventListener('keydown', selectAll);
      setTimeout(() => {
        this.#title.removeEventListener('keydown', selectAll);
        selectAll();
      });
    };
    this.#title.addEventListener('click', selectSoon, { once: true });
  }

  draw(): void {
    const left = this.#left.value;
    this.element.hidden = left === null;
    if (left === null) return;
    if (left === 'shown') {
      const startOver = makeButton('newitem-adder', () => this.#startOver(), 'Start over');
      setChildren(this.element, makeSpan('', 'From last time'), startOver);
      return;
    }
    const words = [left.title, left.description, left.noteText].find((each) => each.trim()) ?? 'a sketch';
    const bringBack = makeButton('newitem-adder', () => this.#show(left), 'Bring back');
    const forget = () => {
      this.#left.value = this.#keeper.forget(left) ?? null;
    };
    const remove = makeButton('newitem-adder', forget, 'Delete');
    setChildren(this.element, makeSpan('', `Not added yet: ${foldSpaces(words)}`), bringBack, remove);
  }

  #show(draft: CaptureDraft): void {
    this.#saveNote();
    this.#left.value = this.#keeper.take(draft) ?? 'shown';
    const { kind, title, titleAt = Date.now(), description, noteHtml, noteText, time, newId } = draft;
    const { sketch, showsSketch = false } = draft;
    this.#item.kind = kind;
    this.#item.typed = { title, titleAt, description, html: noteHtml, text: noteText };
    Object.assign(this.#item.note, { sketch, showsSketch });
    // A time that was pressed on the calendar stays.
    const itsTime = this.#item.options.slot ? undefined : time;
    Object.assign(this.#item.event, itsTime, { newId });
    if (itsTime && kind === 'task') Object.assign(this.#item.task, { day: itsTime.day, time: itsTime.start });
    this.#title.value = title;
    this.#title.focus();
  }

  #giveWay({ inputType, data }: InputEvent): void {
    const offered = this.#offered;
    const { selectionStart, selectionEnd, value } = this.#title;
    this.#offered = undefined;
    if (!offered || selectionEnd - selectionStart < value.length) return;
    this.#saveNote();
    const isDeleted = inputType.startsWith('delete') || data?.trim() === '';
    this.#left.value = this.#keeper.setAside(!isDeleted) ?? null;
    // What the person has already chosen for the new item stays.
    if (this.#item.kind === offered.kind) this.#item.kind = this.#item.options.kind;
    if (offered.time) {
      Object.assign(this.#item.event, untouchedEvent, { place: placeOf(this.#item.options) });
      Object.assign(this.#item.task, { day: undefined, time: undefined });
    }
    this.#clear();
  }

  #startOver(): void {
    this.#saveNote();
    this.#title.value = '';
    const place = placeOf(this.#item.options);
    Object.assign(this.#item.event, untouchedEvent, { place, repeat: undefined, notice: undefined });
    Object.assign(this.#item.task, untouchedTask);
    this.#clear();
    this.#keeper.startOver();
    this.#left.value = null;
    this.#title.focus();
  }

  #clear(): void {
    this.#item.typed = { title: '', titleAt: Date.now(), description: '', html: '', text: '' };
    Object.assign(this.#item.note, { sketch: undefined, showsSketch: false });
    Object.assign(this.#item.event, { newId: undefined });
  }

  /** The editor of the note still holds the latest words. */
  #saveNote(): void {
    captureParts.flushRichSave(this.#item.noteKey);
  }
}
