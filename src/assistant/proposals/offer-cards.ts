import './offer-cards.css';
import { takeChangeBack } from '#assistant/changes/change-event.ts';
import type { AssistantMessage } from '#cloud/assistant/chat-answers.ts';
import { RememberedSet } from '#foundation/reads.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { ownState } from '#foundation/ui/parts.ts';
import { showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import { describeProposal } from '#plan/assistant/describe-proposal.ts';
import { addedStep, offerWords } from '#plan/assistant/offer-words.ts';
import type { AssistantProposal } from '#plan/assistant/proposals.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyProposal } from './apply-proposal.ts';
import { takeEventBack } from './event-write.ts';
import { proposalDone } from './made-already.ts';

/** From so many on, the cards of an answer are rows. */
const compactFrom = 6;

/** The answer that offers something. */
type Answer = Pick<AssistantMessage, 'id' | 'created_at'>;

/** What the card of each proposal stands for, also after it was drawn anew. Several can be called the same. */
function recordsOf(group: readonly AssistantProposal[]): ReadonlyMap<AssistantProposal, string> {
  const counts = new Map<string, number>();
  const recordOf = (item: AssistantProposal): string => {
    const what = 'targetId' in item ? item.targetId : item.title;
    const name = [offerWords(item).kind, what, ...('patch' in item ? Object.keys(item.patch) : [])].join(' ');
    const count = (counts.get(name) ?? 0) + 1;
    counts.set(name, count);
    return `offer:${name} ${count}`;
  };
  return new Map(group.map((item) => [item, recordOf(item)]));
}

/** What the person has done about the offers of an answer while they are shown. */
class Answered {
  /** The cards that were left out, by what they stand for. */
  readonly leftOut = new RememberedSet<string>();
  readonly agreed = new Set<AssistantProposal>();
  /** The offers as they stood last, for the next drawing to keep their order. */
  standing: readonly AssistantProposal[] = [];
}

/** The cards of what one answer offers, and what pressing them does. */
class OfferCards {
  readonly #store: PlanStore;
  readonly #answer: Answer;
  readonly #answered: Answered;
  readonly #group: readonly AssistantProposal[];
  readonly #records: ReadonlyMap<AssistantProposal, string>;
  readonly #isCompact: boolean;

  constructor(store: PlanStore, group: readonly AssistantProposal[], answer: Answer, answered: Answered) {
    this.#store = store;
    this.#answer = answer;
    this.#answered = answered;
    this.#group = this.#withAgreed(group);
    this.#records = recordsOf(this.#group);
    this.#isCompact = this.#group.length >= compactFrom;
    answered.standing = this.#group;
  }

  /**
   * What an answer offers by now, with what was agreed to here in its place: once something is deleted or changed, there is
   * no offer to do that any more, and the cards would move under the finger.
   */
  #withAgreed(group: readonly AssistantProposal[]): AssistantProposal[] {
    const { standing, agreed } = this.#answered;
    const rest = [...group];
    const records = recordsOf(group);
    const before = recordsOf(standing);
    const kept = standing.flatMap((item) => {
      const at = rest.findIndex((other) => records.get(other) === before.get(item));
      if (at >= 0) return rest.splice(at, 1);
      return agreed.has(item) && this.#isDone(item, standing) ? item : [];
    });
    return [...kept, ...rest];
  }

  #recordOf(item: AssistantProposal): string {
    return this.#records.get(item) ?? '';
  }

  #isDone(item: AssistantProposal, group = this.#group): boolean {
    return proposalDone(this.#store, item, { at: this.#answer.created_at, group });
  }

  draw(): HTMLElement {
    const shown = this.#group.filter((item) => !this.#answered.leftOut.has(this.#recordOf(item)));
    const open = shown.filter((item) => !this.#isDone(item));
    // What is deleted is said yes to one by one.
    const addable = open.filter(({ type }) => type !== 'delete');
    const hasMany = addable.length > 1;
    return makeDiv(
      this.#isCompact ? 'coach-offers is-compact' : 'coach-offers',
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
        dataset: { record: this.#recordOf(item) },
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
    const leaveOut = () => this.#answered.leftOut.add(this.#recordOf(item));
    if (!this.#isCompact) return [act, makeButton('coach-offer-no', leaveOut, 'No thanks')];
    const no = makeButton('icon-btn', leaveOut, '×');
    no.title = no.ariaLabel = 'Leave this one out';
    return [act, no];
  }

  /** Does what some proposals say, as one step. */
  #apply(items: readonly AssistantProposal[], step: string): void {
    const store = this.#store;
    store.batch(step, () => {
      // One may have been made with another that belongs to it.
      for (const item of items) if (!this.#isDone(item)) applyProposal(store, item, this.#group);
    });
    const done = items.filter((item) => this.#isDone(item));
    for (const item of done) this.#answered.agreed.add(item);
    const [first] = done;
    if (first) {
      const verb = first.type === 'change' ? 'Changed' : offerWords(first).result;
      const what =
        done.length > 1 ? `Added ${plural(done.length, 'suggestion')}` : `${verb} “${first.title}”`;
      // Before anything is drawn, which may tidy the plan up: a press that changed nothing in it has no step for long.
      undoToast(store, what, () => {
        // No undo of the plan reaches the calendars elsewhere.
        for (const item of done) {
          if (item.type === 'event') void takeEventBack(store, item);
          else if (item.type === 'change') void takeChangeBack(store, item);
        }
      });
    } else if (store.data.pillars.length === 0 && items.some(({ type }) => type === 'goal')) {
      showPlainToast('A goal needs a pillar, and there is none yet. Add a pillar first.');
    }
  }
}

/** The cards of what one answer offers. */
export function renderOfferCards(
  store: PlanStore,
  group: readonly AssistantProposal[],
  answer: Answer,
): HTMLElement {
  const answered = ownState('answered', new Answered()).value;
  return new OfferCards(store, group, answer, answered).draw();
}
