import './offer-cards.css';
import { isChangedElsewhere } from '#assistant/changes/change-event.ts';
import { redrawAfterAssistant } from '#assistant/redraw.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { redrawPart } from '#foundation/ui/focus.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import { describeProposal } from '#plan/assistant/describe-proposal.ts';
import { addedStep, offerWords } from '#plan/assistant/offer-words.ts';
import type { AssistantProposal } from '#plan/assistant/proposals.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyProposal } from './apply-proposal.ts';
import { proposalDone } from './made-already.ts';
import { answerOf } from './read-proposals.ts';

/** From so many on, the cards of an answer are rows. */
const compactFrom = 6;

/** Whether this concerns a calendar elsewhere alone: no undo of the plan takes it back. */
function isElsewhere(store: PlanStore, item: AssistantProposal): boolean {
  if (item.type === 'change') return isChangedElsewhere(store, item);
  return item.type === 'event' && !isLocalCalendarId(item.calendarId);
}

/** What a card stands for, also after it was drawn anew. */
const recordOf = (item: AssistantProposal) => `offer:${offerWords(item).kind} ${item.title}`;

/** The cards of what one answer offers, and what pressing them does. */
class OfferCards {
  readonly element: HTMLElement;
  readonly #store: PlanStore;
  readonly #group: readonly AssistantProposal[];
  readonly #isCompact: boolean;
  readonly #leftOut: Set<string>;
  readonly #agreed: Set<AssistantProposal>;

  /** Cards that take the place of others go on from what the person has done there. */
  constructor(store: PlanStore, group: readonly AssistantProposal[], last: OfferCards | undefined) {
    this.#store = store;
    this.#leftOut = new Set(last ? last.#leftOut : []);
    this.#agreed = new Set(last ? last.#agreed : []);
    this.#group = last ? last.#withAgreed(group) : group;
    this.#isCompact = this.#group.length >= compactFrom;
    this.element = makeDiv(this.#isCompact ? 'coach-offers is-compact' : 'coach-offers');
    this.#draw();
  }

  /**
   * What an answer offers by now, with what was agreed to here in its place: once something is deleted or changed, there is
   * no offer to do that any more, and the cards would move under the finger.
   */
  #withAgreed(group: readonly AssistantProposal[]): AssistantProposal[] {
    const rest = [...group];
    const standing = this.#group.flatMap((item) => {
      const at = rest.findIndex((other) => recordOf(other) === recordOf(item));
      if (at >= 0) return rest.splice(at, 1);
      return this.#agreed.has(item) && proposalDone(this.#store, item) ? item : [];
    });
    return [...standing, ...rest];
  }

  #draw(): void {
    const shown = this.#group.filter((item) => !this.#leftOut.has(recordOf(item)));
    const open = shown.filter((item) => !proposalDone(this.#store, item));
    // What is deleted is said yes to one by one.
    const addable = open.filter(({ type }) => type !== 'delete');
    const hasMany = addable.length > 1;
    setChildren(
      this.element,
      shown.map((item) => this.#card(item, open.includes(item) && this.#controls(item, !hasMany))),
      hasMany &&
        makeButton(
          'mini-btn is-main coach-offer-all',
          () => this.#apply(addable, addedStep),
          `Add all (${addable.length})`,
        ),
    );
  }

  /** A card with what can be done about it; without that, it says what was done. */
  #card(item: AssistantProposal, controls: HTMLElement[] | false): HTMLElement {
    const { kind, result } = offerWords(item);
    const detail =
      item.type === 'change' ? item.lines : [describeProposal(this.#store.data, item, this.#group)];
    const marks = [
      item.type === 'change' && 'is-change',
      this.#isCompact && 'is-row',
      !controls && 'is-done',
    ];
    return buildElement(
      'div',
      {
        class: ['coach-offer', ...marks].filter(Boolean).join(' '),
        role: 'group',
        ariaLabel: `${kind}: ${item.title}`,
        dataset: { record: recordOf(item) },
      },
      makeDiv(
        'coach-offer-text',
        makeSpan('coach-offer-kind', kind),
        makeSpan('coach-offer-title', item.title),
        detail.map((line) => line !== '' && makeSpan('coach-offer-detail', line)),
      ),
      makeDiv(
        'coach-offer-acts',
        controls || makeSpan('coach-offer-result', buildIcon(iconPaths.check, 14), result),
      ),
    );
  }

  #controls(item: AssistantProposal, isMain: boolean): HTMLElement[] {
    const { button, step } = offerWords(item);
    const act = makeButton('mini-btn', () => this.#apply([item], step), button);
    if (item.type === 'delete') act.classList.add('is-danger');
    else act.classList.toggle('is-main', isMain);
    const leaveOut = () => {
      this.#leftOut.add(recordOf(item));
      this.#redraw();
    };
    if (!this.#isCompact) return [act, makeButton('coach-offer-no', leaveOut, 'No thanks')];
    const no = makeButton('icon-btn', leaveOut, '×');
    no.title = no.ariaLabel = 'Leave this one out';
    return [act, no];
  }

  /** Draws the cards as they are now, and gives the focus to what took the place of the control that had it. */
  #redraw(): void {
    redrawPart(this.element, () => this.#draw());
  }

  /** Does what some proposals say, as one step. */
  #apply(items: readonly AssistantProposal[], step: string): void {
    const store = this.#store;
    const isOpen = (item: AssistantProposal) => !proposalDone(store, item);
    store.batch(step, () => {
      // One may have been made with another that belongs to it.
      for (const item of items) if (isOpen(item)) applyProposal(store, item, this.#group);
    });
    const done = items.filter((item) => !isOpen(item));
    for (const item of done) this.#agreed.add(item);
    this.#follow();
    const undoable = done.filter((item) => !isElsewhere(store, item));
    const [first] = undoable;
    if (first) {
      const verb = first.type === 'change' ? 'Changed' : offerWords(first).result;
      const what =
        undoable.length > 1 ? `Added ${plural(undoable.length, 'suggestion')}` : `${verb} “${first.title}”`;
      undoToast(store, what, () => this.#follow());
    } else if (store.data.pillars.length === 0 && items.some(({ type }) => type === 'goal')) {
      showPlainToast('A goal needs a pillar, and there is none yet. Add a pillar first.');
    }
  }

  /** Shows what the plan has become, here and wherever else. */
  #follow(): void {
    redrawAfterAssistant();
    // Whoever shows the conversation may have drawn others in their place.
    if (this.element.isConnected) this.#redraw();
  }
}

const drawn = new WeakMap<object, OfferCards>();

/** The cards of what one answer offers. */
export function renderOfferCards(store: PlanStore, group: readonly AssistantProposal[]): HTMLElement {
  const answer = answerOf(group);
  const last = drawn.get(answer);
  const cards = new OfferCards(store, group, last?.element.isConnected ? last : undefined);
  drawn.set(answer, cards);
  return cards.element;
}
