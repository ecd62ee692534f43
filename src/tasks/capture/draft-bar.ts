import { Signal } from '#foundation/signals.ts';
import { foldSpaces } from '#foundation/text.ts';
import { makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { captureParts } from './capture-parts.ts';
import type { DraftKeeper } from './draft-keeper.ts';
import { type CaptureDraft, draftTitles } from './drafts.ts';
import { type NewItem, placeOf } from './new-item.ts';

const untouchedEvent = {
  day: undefined,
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

function row(words: string, actions: Readonly<Record<string, () => void>>): HTMLElement {
  const buttons = Object.entries(actions).map(([name, act]) => makeButton('newitem-adder', act, name));
  return makeDiv('newitem-draft', makeSpan('', words), buttons);
}

/**
 * Offers in the Create sheet what was left there last time. It gives way to the first letter that is typed, and can then
 * be brought back, like everything that was left there before. A space goes on with it.
 */
export class DraftBar {
  readonly element = makeDiv('newitem-drafts');
  readonly #item: NewItem;
  readonly #title: HTMLTextAreaElement;
  readonly #keeper: DraftKeeper;
  /** The draft that the sheet has opened with, until the person types. */
  #offered: CaptureDraft | undefined;
  /** Whether the sheet shows a draft. */
  readonly #isFromLastTime = new Signal(false);

  constructor(item: NewItem, title: HTMLTextAreaElement, keeper: DraftKeeper) {
    this.#item = item;
    this.#title = title;
    this.#keeper = keeper;
    title.addEventListener('beforeinput', (event) => this.#giveWay(event));
  }

  /** Shows what was left last time, if it may be what the person wants to go on with. */
  offer(): void {
    const { slot, goesOn } = this.#item.options;
    const [newest] = this.#keeper.waiting;
    // Who presses a time of the calendar begins something new there.
    if (!newest || slot || newest.isPast) return;
    this.#show(newest);
    // Goals that wait for a pillar stay when the next one is typed. Who has left the sheet after a space was still writing.
    if (goesOn || (newest.savedGoals && !newest.title) || newest.title.endsWith(' ')) return;
    this.#offered = newest;
    this.#title.select();
  }

  draw(): void {
    const { waiting } = this.#keeper;
    setChildren(
      this.element,
      this.#isFromLastTime.value && row('From last time', { 'Start over': () => this.#startOver() }),
      waiting[0] && this.#waitingRow(waiting[0], waiting.length),
    );
  }

  #waitingRow(next: CaptureDraft, count: number): HTMLElement {
    const words =
      [draftTitles(next), next.description, next.noteText].find((each) => each.trim()) ?? 'a sketch';
    return row(`${count > 1 ? `${count} not` : 'Not'} added yet: ${foldSpaces(words)}`, {
      'Bring back': () => this.#show(next),
      Delete: () => this.#keeper.forget(next),
    });
  }

  #show(draft: CaptureDraft): void {
    this.#saveNote();
    this.#keeper.take(draft);
    this.#isFromLastTime.value = true;
    this.#offered = undefined;
    const { kind, title, titleAt = Date.now(), description, noteHtml, noteText, time, newId } = draft;
    const { sketch, showsSketch = false, savedGoals: saved } = draft;
    this.#item.kind = kind;
    this.#item.typed = { title, titleAt, description, html: noteHtml, text: noteText };
    Object.assign(this.#item.note, { sketch, showsSketch });
    Object.assign(this.#item.goal, { saved, waitingTitle: undefined });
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
    if (!offered || value !== offered.title || selectionEnd - selectionStart < value.length) return;
    // Nothing new begins with a space.
    if (data === ' ') {
      this.#title.setSelectionRange(value.length, value.length);
      return;
    }
    this.#saveNote();
    const isDeleted = inputType.startsWith('delete');
    if (!isDeleted) this.#keeper.setAside();
    this.#isFromLastTime.value = false;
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
    this.#isFromLastTime.value = false;
    this.#title.focus();
  }

  #clear(): void {
    this.#item.typed = { title: '', titleAt: Date.now(), description: '', html: '', text: '' };
    Object.assign(this.#item.note, { sketch: undefined, showsSketch: false });
    Object.assign(this.#item.event, { newId: undefined });
    Object.assign(this.#item.goal, { saved: undefined, waitingTitle: undefined });
  }

  /** The editor of the note still holds the latest words. */
  #saveNote(): void {
    captureParts.flushRichSave(this.#item.noteKey);
  }
}
